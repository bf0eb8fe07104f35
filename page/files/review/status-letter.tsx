/*
 * Draws a file's status as one coloured letter, with the letter, colour and label for each status
 * taken from a shared table.
 */
import { useTranslation } from 'react-i18next';
import type { ReviewFile } from './review-file.ts';

export const STATUSES = {
  added: { letter: 'A', color: 'text-ds-success-text', label: 'layout.review-filter-added-files' },
  modified: {
    letter: 'M',
    color: 'text-ds-warning-text',
    label: 'layout.review-filter-modified-files',
  },
  deleted: {
    letter: 'D',
    color: 'text-ds-error-text',
    label: 'layout.review-filter-deleted-files',
  },
} as const;

export function StatusLetter({ status }: Pick<ReviewFile, 'status'>) {
  const { t } = useTranslation();
  const { letter, color, label } = STATUSES[status];
  // The label is what a screen reader announces in place of the bare letter.
  return (
    <span
      role="img"
      aria-label={t(label)}
      className={`w-3 shrink-0 text-center font-semibold text-ds-text-meta ${color}`}
    >
      {letter}
    </span>
  );
}
