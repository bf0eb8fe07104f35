/*
 * Renders a success card with the handle in a read-only field and a button that copies it. The
 * component keeps only whether copying worked; the handle and the note about concurrent edits come
 * in as props. On mount it scrolls itself into view, so that the result isn't missed below the
 * visible part of the page.
 */
import { CircleCheck } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '#page/kit/components/button.tsx';
import { ReviewCard } from '#page/kit/components/review-card.tsx';
import { copyText } from '#page/kit/copying.ts';

interface PublishedHandleProps {
  handle: string;
  /**
   * Selects the last paragraph: a notice about recovered edits, or else the general note on what
   * was published.
   */
  hasConcurrentEdits: boolean;
}

/** Shows the handle with which others install the version. */
export function PublishedHandle({ handle, hasConcurrentEdits }: PublishedHandleProps) {
  const { t } = useTranslation();
  // Takes the result of copyText, so the label changes only once copying has finished, and a false
  // result keeps the original one.
  const [isCopied, setIsCopied] = useState(false);
  const element = useRef<HTMLDivElement>(null);
  // The empty dependency list limits this to the first appearance. With 'nearest', a card that is
  // already fully visible doesn't move.
  useEffect(() => {
    element.current?.scrollIntoView({ block: 'nearest' });
  }, []);
  return (
    <div ref={element} role="status">
      <ReviewCard
        title={
          <span className="flex items-center gap-ds-8">
            <CircleCheck aria-hidden className="size-icon-md text-ds-success-text" />
            {t('layout.workspace-bundle-save-published')}
          </span>
        }
        description={t('layout.workspace-bundle-save-shareable-handle')}
      >
        <div className="flex flex-wrap items-center gap-ds-8">
          <input
            readOnly
            dir="ltr"
            value={handle}
            aria-label={t('layout.workspace-bundle-save-published-handle-label')}
            onFocus={({ target }) => target.select()}
            className="min-w-0 flex-1 basis-60 rounded-field bg-ds-neutral-subtle-default px-ds-12 py-ds-8 font-mono text-ds-ink-default-default outline-none focus-visible:ring-2 focus-visible:ring-ds-ring-focus"
          />
          <Button
            variant="secondary"
            size="sm"
            onClick={() => void copyText(handle).then(setIsCopied)}
          >
            {t(`layout.workspace-bundle-save-${isCopied ? 'copied' : 'copy-share-handle'}`)}
          </Button>
        </div>
        <p>{t('layout.workspace-bundle-save-share-handle-description')}</p>
        <p>
          {t(
            `layout.workspace-bundle-save-${hasConcurrentEdits ? 'recovered-concurrent-edits' : 'publish-scope-note'}`,
          )}
        </p>
      </ReviewCard>
    </div>
  );
}
