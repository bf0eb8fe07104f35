/*
 * Shows two JSON texts as a table with one row for each path, the value before beside the value
 * after, and tints the rows where they differ. When a text can't be parsed, a notice with the
 * error's message takes the place of the table. Rows are drawn in portions: an empty element below
 * the table is observed, and each time it is reported as intersecting, the next portion is added.
 */
import { TriangleAlert } from 'lucide-react';
import { useEffect, useMemo, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import { PaneNotice } from '../viewers/pane-notice.tsx';
import { compareJson, type JsonRow } from './json-leaves.ts';
import type { ReviewSides } from './review-file.ts';

/** A file may hold a hundred thousand values; more are drawn as the user gets there. */
const ROWS_AT_ONCE = 300;

export function JsonDiffTable({ original, modified }: ReviewSides) {
  const { t } = useTranslation();
  // The memo matters for identity as well as speed. useRowsInReach compares the array by
  // reference, so a new array on each render would throw its count back to the first portion.
  const { rows, message } = useMemo(() => {
    try {
      return { rows: compareJson(original, modified) };
    } catch (error) {
      return { rows: [], message: (error as Error).message };
    }
  }, [original, modified]);
  const { count, end } = useRowsInReach(rows);
  if (message !== undefined) {
    return (
      <PaneNotice icon={TriangleAlert}>
        <p>{t('layout.review-json-preview-failed', { message })}</p>
      </PaneNotice>
    );
  }
  const headings = [
    { label: t('layout.review-json-path'), width: 'w-[34%]' },
    { label: t('layout.review-before'), width: 'w-[33%]' },
    { label: t('layout.review-after'), width: 'w-[33%]' },
  ];
  return (
    <div className="min-h-0 flex-1 overflow-y-auto">
      <table className="w-full table-fixed border-separate border-spacing-0 text-ds-ink-default-default text-ds-text-meta">
        <thead className="sticky top-0 z-1 bg-ds-neutral-muted-default">
          <tr>
            {headings.map(({ label, width }) => (
              <th key={label} className={`${width} px-3 py-2 text-start font-semibold`}>
                {label}
              </th>
            ))}
          </tr>
        </thead>
        <tbody className="font-mono">
          {rows.slice(0, count).map((row) => (
            <Row key={row.path} {...row} />
          ))}
        </tbody>
      </table>
      <div ref={end} />
    </div>
  );
}

function Row({ path, before, after }: JsonRow) {
  // A side that lacks the path has undefined here, so added and removed values count as changed,
  // too.
  const changed = before !== after;
  return (
    <tr className={changed ? 'bg-ds-bg-warning-subtle-default' : undefined}>
      <td dir="auto" title={path} className="truncate px-3 py-1.5 align-top">
        {path}
      </td>
      <JsonDiffCell value={before} color={changed && 'text-ds-error-text'} />
      <JsonDiffCell value={after} color={changed && 'text-ds-success-text'} />
    </tr>
  );
}

function JsonDiffCell({ value, color }: { value?: string; color: string | false }) {
  return (
    <td
      className={joinClassNames(
        'wrap-anywhere px-3 py-1.5 align-top',
        value === undefined ? 'text-ds-ink-muted-default' : color,
      )}
    >
      {value ?? '—'}
    </td>
  );
}

function useRowsInReach(rows: JsonRow[]) {
  const [reach, setReach] = useState({ rows, count: ROWS_AT_ONCE });
  // A stored count is valid only for the array it was stored with. Another comparison starts at
  // 300 again in the same render, with no effect needed to reset it.
  const count = reach.rows === rows ? reach.count : ROWS_AT_ONCE;
  const end = useRef<HTMLDivElement>(null);
  useEffect(() => {
    // With 700 rows the count goes 300, 600, 900, and then nothing is observed any more.
    if (!end.current || count >= rows.length) return;
    const observer = new IntersectionObserver(
      (changes) =>
        changes.at(-1)?.isIntersecting && setReach({ rows, count: count + ROWS_AT_ONCE }),
      { rootMargin: '800px' },
    );
    observer.observe(end.current);
    return () => observer.disconnect();
  }, [rows, count]);
  return { count, end };
}
