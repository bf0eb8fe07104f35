/*
 * Compares the bytes read with the size of the whole text, and draws a line about it when they
 * differ.
 */
import { useTranslation } from 'react-i18next';
import type { FilePreviewDescriptor } from '#bridge/preview-limits.ts';
import { formatFileSize } from '#page/foundation/texts/formats.ts';

/** Says that only the beginning of a text is shown. */
export function TruncatedPreviewBanner({ preview }: { preview?: FilePreviewDescriptor }) {
  const { t } = useTranslation();
  if (preview?.kind !== 'truncated-text') return null;
  const { bytesRead, totalBytes } = preview;
  // A null total means that the size is unknown. It differs from any number read, so the line is
  // still shown, with the part about the total left empty.
  if (totalBytes === bytesRead) return null;
  const unknown = t('layout.file-size-unknown');
  return (
    <p className="shrink-0 border-ds-hairline-subtle-default border-b px-3 py-2 text-ds-ink-muted-default text-ds-text-meta">
      {t('folder.truncated-preview-summary', {
        bytesRead: formatFileSize(bytesRead, unknown),
        totalBytes:
          totalBytes === null
            ? ''
            : t('folder.preview-total-size', { size: formatFileSize(totalBytes, unknown) }),
      })}
    </p>
  );
}
