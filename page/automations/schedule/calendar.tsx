/*
 * Shows one month as a table of day buttons and passes on the day that is clicked. A single state,
 * the focused day, decides which month is drawn and which button the Tab key reaches. The arrow
 * keys and the month buttons both change it through `goTo`, which holds it at `min` or later. Only
 * the arrow keys also pull the browser's focus along, by way of a ref that the effect reads.
 */
import { ChevronLeft, ChevronRight } from 'lucide-react';
import { type KeyboardEvent, useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { languageOfTexts } from '#page/foundation/texts/translation.ts';
import { Button } from '#page/kit/components/button.tsx';
import { IconButton } from '#page/kit/components/icon-button.tsx';
import { readingShift } from '#page/kit/motion.ts';
import { shiftDay, shiftMonth, weeksOf } from './month.ts';

interface CalendarProps {
  /** "yyyy-MM-dd", like `min`; empty for none. */
  value: string;
  min: string;
  onChoose: (date: string) => void;
}

/** Call this when the calendar is opened. */
export function focusDay(calendar: HTMLElement): void {
  // One day button at most has the tabIndex 0. The month buttons can be reached with Tab too, but
  // they aren't in a `td`.
  calendar.querySelector<HTMLElement>('td [tabindex="0"]')?.focus();
}

/** The days of one month, to choose from with the mouse or the arrow keys. */
export function Calendar({ value, min, onChoose }: CalendarProps) {
  const { t } = useTranslation();
  /** The day that takes the keyboard's focus; its month is shown. */
  const [day, setDay] = useState(value || min);
  const grid = useRef<HTMLTableElement>(null);
  // Set by an arrow key and cleared by a month button, so that the focus stays on the month button
  // while the user pages on.
  const isInGrid = useRef(false);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the focus follows the day.
  useEffect(() => {
    if (isInGrid.current && grid.current) focusDay(grid.current);
  }, [day]);

  const weeks = weeksOf(day);
  // A text with only a date is read as midnight in UTC, so it must be written in UTC too. In a
  // zone behind UTC the day before would appear.
  const write = (date: string, options: Intl.DateTimeFormatOptions) =>
    new Date(date).toLocaleDateString(languageOfTexts(), { ...options, timeZone: 'UTC' });
  // Texts in this format sort like their dates. With `min` at "2026-12-10", a month back from
  // "2026-12-25" would be "2026-11-25" and ends at "2026-12-10".
  const goTo = (date: string) => setDay(date < min ? min : date);
  function turn(months: number): void {
    isInGrid.current = false;
    goTo(shiftMonth(day, months));
  }
  function move(event: KeyboardEvent): void {
    const steps: Record<string, number> = {
      ArrowRight: readingShift(1),
      ArrowLeft: readingShift(-1),
      ArrowDown: 7,
      ArrowUp: -7,
    };
    // Other keys have no entry and keep their usual effect, such as Tab.
    const days = steps[event.key];
    if (!days) return;
    event.preventDefault();
    // Must come before the day changes, since the effect that follows reads it.
    isInGrid.current = true;
    goTo(shiftDay(day, days));
  }

  return (
    <div className="flex flex-col gap-1 p-2">
      <div className="flex items-center justify-between gap-2">
        <IconButton label={t('triggers.previous-month')} onClick={() => turn(-1)}>
          <ChevronLeft aria-hidden className="rtl:-scale-x-100" />
        </IconButton>
        <span aria-live="polite" className="font-semibold text-ds-text-base">
          {write(day, { month: 'long', year: 'numeric' })}
        </span>
        <IconButton label={t('triggers.next-month')} onClick={() => turn(1)}>
          <ChevronRight aria-hidden className="rtl:-scale-x-100" />
        </IconButton>
      </div>
      <table ref={grid} className="text-center text-ds-text-meta">
        <thead className="text-ds-ink-muted-default">
          <tr>
            {weeks[0]?.map((date) => (
              <th key={date} scope="col" className="px-1 py-1 font-medium">
                {write(date, { weekday: 'short' })}
              </th>
            ))}
          </tr>
        </thead>
        <tbody onKeyDown={move}>
          {weeks.map((week) => (
            <tr key={week[0]}>
              {week.map((date) => (
                <td key={date}>
                  <Button
                    type="button"
                    variant={date === value ? 'primary' : 'ghost'}
                    size="xs"
                    buttonContent="icon-only"
                    tabIndex={date === day ? 0 : -1}
                    aria-label={write(date, { dateStyle: 'full' })}
                    aria-pressed={date === value}
                    disabled={date < min}
                    className={date.slice(0, 7) === day.slice(0, 7) ? undefined : 'opacity-50'}
                    onClick={() => onChoose(date)}
                  >
                    {Number(date.slice(8))}
                  </Button>
                </td>
              ))}
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  );
}
