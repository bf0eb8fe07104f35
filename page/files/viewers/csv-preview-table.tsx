/*
 * Shows a parsed CSV preview as a table that grows by a step at a time, under a line that sums it
 * up. The rows are all in `preview` already, so showing more loads nothing and only moves the end
 * of the slice. The count is stored together with the preview it belongs to.
 */
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { CsvPreview } from '#bridge/records.ts';
import { formatFileSize, formatNumber } from '#page/foundation/texts/formats.ts';
import { Button } from '#page/kit/components/button.tsx';

/**
 * Both the number of rows at first and the most that one click adds.
 */
const CSV_SHOW_MORE_STEP = 100;

export function CsvPreviewTable({ preview }: { preview: CsvPreview }) {
  const { t } = useTranslation();
  // Keeping the preview beside the count lets a render notice by identity that the count belongs
  // to another table. No effect is needed to reset it, and the new table is never drawn with the
  // old count.
  const [shown, setShown] = useState({ preview, count: CSV_SHOW_MORE_STEP });
  // A new table begins with its first rows.
  const count = shown.preview === preview ? shown.count : CSV_SHOW_MORE_STEP;
  const { columns, rows } = preview;
  // With 250 rows, 150 are hidden at first and the button offers 100; after a click 50 are hidden
  // and it offers 50; after the next it is gone. With 30 rows the value is -70, which hides the
  // button as well.
  const hidden = rows.length - count;
  const next = Math.min(CSV_SHOW_MORE_STEP, hidden);

  // The summary is drawn even where there are no columns, and it counts the rows of the preview,
  // not those shown so far.
  return (
    <div className="flex min-h-0 flex-1 flex-col gap-3 p-4">
      <p className="shrink-0 text-ds-ink-muted-default text-ds-text-meta">
        <Summary preview={preview} />
      </p>
      {columns.length === 0 ? (
        <p className="text-ds-ink-muted-default text-ds-text-base">
          {t('layout.csv-no-previewable-rows')}
        </p>
      ) : (
        <div className="min-h-0 flex-1 overflow-auto rounded-[8px] border border-ds-hairline-default-default">
          <table className="w-max min-w-full border-separate border-spacing-0 text-start text-ds-ink-default-default text-ds-text-base">
            <thead className="sticky top-0 z-1 bg-ds-neutral-muted-default">
              <tr>
                {columns.map((column, index) => (
                  <th
                    // biome-ignore lint/suspicious/noArrayIndexKey: columns may share their name, and never move.
                    key={index}
                    dir="auto"
                    title={column}
                    className="max-w-80 truncate border-ds-hairline-default-default border-b px-3 py-2 font-semibold"
                  >
                    {column}
                  </th>
                ))}
              </tr>
            </thead>
            <tbody>
              {rows.slice(0, count).map((row, index) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: rows never move.
                <tr key={index} className="even:bg-ds-neutral-default-default">
                  {row.map((cell, column) => (
                    // biome-ignore lint/suspicious/noArrayIndexKey: cells never move.
                    <td key={column} title={cell} className="max-w-80 px-3 py-1.5 align-top">
                      <span className="line-clamp-4 wrap-anywhere whitespace-pre-wrap">{cell}</span>
                    </td>
                  ))}
                </tr>
              ))}
            </tbody>
          </table>
          {hidden > 0 && (
            <div className="sticky start-0 flex w-fit p-3">
              <Button
                variant="secondary"
                size="sm"
                onClick={() => setShown({ preview, count: count + next })}
              >
                {t('layout.csv-show-more-rows', { count: next })}
              </Button>
            </div>
          )}
        </div>
      )}
    </div>
  );
}

/**
 * Builds one translated sentence from parts that are translated first, so each language can order
 * them its own way.
 */
function Summary({ preview }: { preview: CsvPreview }) {
  const { t } = useTranslation();
  // `totalBytes` is compared with null, not tested for truth, so a size of 0 is still written out.
  // A part that doesn't apply becomes an empty text.
  const { rows, columns, bytesRead, totalBytes, truncated } = preview;
  const unknown = t('layout.file-size-unknown');
  // i18next picks the plural form by `count`, which has to be a number; `formattedCount` carries
  // the same number as formatted text.
  const counted = (count: number) => ({ count, formattedCount: formatNumber(count) });
  return t('layout.csv-preview-summary', {
    rows: t('layout.csv-row-count', counted(rows.length)),
    columns: t('layout.csv-column-count', counted(columns.length)),
    bytesRead: formatFileSize(bytesRead, unknown),
    totalBytes:
      totalBytes === null
        ? ''
        : t('layout.csv-total-size', { size: formatFileSize(totalBytes, unknown) }),
    truncation: truncated ? t('layout.csv-preview-truncated') : '',
  });
}
