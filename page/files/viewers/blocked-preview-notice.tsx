/*
 * Tells the user why a file isn't previewed and offers other ways to get at it. A `failure` on the
 * file outranks the reason for the block: its text is shown instead, and the sizes and both
 * buttons go away.
 */
import { TriangleAlert } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import type { FilePreviewDescriptor, PreviewBlockReason } from '#bridge/preview-limits.ts';
import { formatFileSize } from '#page/foundation/texts/formats.ts';
import { Button } from '#page/kit/components/button.tsx';
import { isRemoteFile } from '../preview/load-preview.ts';
import type { LoadedFile } from '../preview/loaded-file.ts';
import { PaneNotice } from './pane-notice.tsx';

/**
 * `satisfies` makes a new block reason a type error until it has a text here.
 */
const REASONS = {
  'too-large': 'folder.preview-too-large',
  'metadata-unavailable': 'folder.preview-metadata-unavailable',
  unsupported: 'folder.preview-type-unsupported',
} as const satisfies Record<PreviewBlockReason, string>;

interface Props {
  file: LoadedFile;
  preview: Extract<FilePreviewDescriptor, { kind: 'blocked' }>;
  /**
   * Without a handler its button isn't drawn. Downloading also requires a remote file.
   */
  onOpen?: () => void;
  onDownload?: () => void;
}

export function BlockedPreviewNotice({ file, preview, onOpen, onDownload }: Props) {
  const { t } = useTranslation();
  const unknown = t('layout.file-size-unknown');
  // The limit is a finished phrase of its own, put into the line about the file's size below.
  // `unknown` is the wording handed to the formatter for both sizes.
  const limit = t('folder.preview-limit', { size: formatFileSize(preview.limit, unknown) });
  return (
    <PaneNotice icon={TriangleAlert} title={t('folder.preview-not-loaded')}>
      <p className="max-w-md">{file.failure || t(REASONS[preview.reason])}</p>
      {!file.failure && (
        <p className="text-ds-text-meta">
          {t('folder.preview-file-size', { size: formatFileSize(preview.size, unknown), limit })}
        </p>
      )}
      <div className="mt-2 flex flex-wrap justify-center gap-2">
        {onOpen && !file.failure && (
          <Button variant="secondary" size="sm" onClick={onOpen}>
            {t('folder.open-externally')}
          </Button>
        )}
        {onDownload && isRemoteFile(file) && !file.failure && (
          <Button variant="ghost" size="sm" onClick={onDownload}>
            {t('folder.download')}
          </Button>
        )}
      </div>
    </PaneNotice>
  );
}
