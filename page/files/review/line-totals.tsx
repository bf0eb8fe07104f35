/*
 * Draws counts of added and removed lines as +n and −n, in that order even where text runs right
 * to left.
 */
import type { LineCounts } from '#api/line-counts.ts';
import { formatNumber } from '#page/foundation/texts/formats.ts';

export function LineTotals({ added, removed }: LineCounts) {
  return (
    <span dir="ltr" className="flex shrink-0 gap-1.5 text-ds-text-meta tabular-nums">
      <span className="text-ds-success-text">+{formatNumber(added)}</span>
      <span className="text-ds-error-text">−{formatNumber(removed)}</span>
    </span>
  );
}
