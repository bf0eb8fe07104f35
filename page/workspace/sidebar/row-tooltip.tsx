/*
 * Shows one tooltip for a whole list. The hook finds the row from pointer events that bubble up to
 * the list, and RowTooltip lays an invisible item over that row as the anchor. The list must mark
 * its rows with data-title and be positioned, since the row's offsets are measured from it.
 */
import { type SyntheticEvent, useEffect, useRef, useState } from 'react';
import { Tooltip, TooltipContent, TooltipTrigger } from '#page/kit/components/tooltip.tsx';

const DELAY_MS = 600;

/** One tooltip for a whole list, showing the full title of the row under the pointer. */
export function useRowTooltip() {
  const [row, setRow] = useState<HTMLElement | null>(null);
  const timer = useRef(0);
  useEffect(() => () => clearTimeout(timer.current), []);

  function point({ target }: SyntheticEvent): void {
    clearTimeout(timer.current);
    const next = (target as Element).closest<HTMLElement>('li[data-title]');
    // Moving within the row that is already shown changes nothing. While a row is still waiting, a
    // move between its parts starts the delay again.
    if (next === row) return;
    setRow(null);
    // The timer hands the row to setRow. Off the rows it is null, which leaves the tooltip hidden.
    timer.current = window.setTimeout(setRow, DELAY_MS, next);
  }
  function leave(): void {
    clearTimeout(timer.current);
    setRow(null);
  }
  // Also hidden on press, because a menu may open there.
  return { row, handlers: { onPointerOver: point, onPointerLeave: leave, onPointerDown: leave } };
}

export function RowTooltip({ row }: { row: HTMLElement }) {
  return (
    <Tooltip open>
      <TooltipTrigger asChild>
        <li
          aria-hidden
          className="pointer-events-none absolute inset-x-0"
          style={{ top: row.offsetTop, height: row.offsetHeight }}
        />
      </TooltipTrigger>
      <TooltipContent side="right" align="start" className="max-w-[160px] whitespace-normal">
        {row.dataset.title}
      </TooltipContent>
    </Tooltip>
  );
}
