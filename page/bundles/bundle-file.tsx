/*
 * Shows a file of a published bundle as a foldable entry with its path, digest and size.
 * BundleFile renders FileText only while the entry is open, so the text isn't requested before
 * someone unfolds it; FileText then shows it in growing portions.
 */
import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { showDirectionMarks } from '#api/hidden-characters.ts';
import type { CatalogRevision } from '#api/workspace-bundles.ts';
import { reasonOf } from '#page/foundation/requests/service-response.ts';
import { formatFileSize } from '#page/foundation/texts/formats.ts';
import { Button } from '#page/kit/components/button.tsx';
import { VerbatimBox, VerbatimText } from '#page/kit/components/verbatim-text.tsx';
import { fetchPublishedText } from './bundle-coordinate.ts';

interface BundleFileProps {
  revision: CatalogRevision;
  file: CatalogRevision['assets'][number];
}

/** A file of a bundle that can be unfolded. Agents may be told what it says, so all of it can be read. */
export function BundleFile({ revision, file }: BundleFileProps) {
  // Follows the toggle event of the details element, which does the folding itself.
  const [isOpen, setIsOpen] = useState(false);
  return (
    <details onToggle={({ currentTarget }) => setIsOpen(currentTarget.open)}>
      <summary className="cursor-pointer rounded-field outline-none focus-visible:ring-2 focus-visible:ring-ds-ring-focus">
        <span className="text-ds-ink-default-default">{file.logical_path}</span>
        <br />
        SHA-256 {file.content_digest} · {formatFileSize(file.size_bytes, '—')}
      </summary>
      {isOpen && <FileText revision={revision} file={file} />}
    </details>
  );
}

/** A page becomes slow with more text than this. */
const SHOWN_AT_ONCE = 100_000;

/**
 * Folding the entry removes this component, so a reopened file starts with the first portion
 * again.
 */
function FileText({ revision, file }: BundleFileProps) {
  const { t } = useTranslation();
  const [shown, setShown] = useState(SHOWN_AT_ONCE);
  const { data, error, refetch } = useQuery({
    queryKey: ['bundle-file', revision.coordinate, file.logical_path, file.content_digest],
    // The digest is part of the key above, so text cached for one content isn't shown for another.
    // A failure isn't retried by itself; the user gets a button for that.
    queryFn: () => fetchPublishedText(revision, file),
    retry: false,
  });
  if (error) {
    return (
      <p role="alert" className="mt-ds-xs text-ds-error-text">
        {reasonOf(error, t('layout.workspace-bundle-file-load-failed'))}{' '}
        <Button size="sm" variant="outline" onClick={() => void refetch()}>
          {t('layout.retry')}
        </Button>
      </p>
    );
  }
  // Compared with undefined because an empty file arrives as an empty string, which isn't loading
  // any more.
  if (data === undefined) return <p role="status">{t('layout.loading-content')}</p>;
  // A text of length 250,000 shows 100,000, then 200,000, then all of it, and the button
  // disappears. The text is cut before direction marks are made visible, so the limit counts the
  // file's own characters.
  return (
    <VerbatimBox dir="auto" className="mt-ds-xs max-h-80 bg-ds-neutral-subtle-default p-ds-8">
      <VerbatimText text={showDirectionMarks(data.slice(0, shown))} />
      {data.length > shown && (
        <Button size="sm" variant="outline" onClick={() => setShown(shown + SHOWN_AT_ONCE)}>
          {t('connectors.show-more')}
        </Button>
      )}
    </VerbatimBox>
  );
}
