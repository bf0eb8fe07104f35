import { Cron } from 'croner';
import type { LocalSchedule, NewTrigger } from './automations.ts';

type Stored = Pick<NewTrigger, 'custom_cron_expression' | 'config' | 'local_schedule'>;

const DAY_MS = 86_400_000;

/**
 * Returns the schedule's next run after this time, or null if there is none. Both are in epoch
 * milliseconds. A time that clocks skip is made up for as soon as they have, and one that they repeat
 * counts once.
 */
export function nextRun(stored: Stored, after: number): number | null {
  const { time_zone, cron_expression, date, expirationDate } = localScheduleOf(stored);
  // The expression for a single run doesn't contain the year. The day begins earlier in the east.
  const from = date ? Math.max(after, Date.parse(date) - DAY_MS) : after;
  const cron = new Cron(cron_expression, { timezone: time_zone, mode: '5-part' });
  const next = cron.nextRun(new Date(from));
  if (!next) return null;
  const day = dayIn(time_zone, next);
  const isOver = (date && day !== date) || (expirationDate && day > expirationDate);
  return isOver ? null : next.getTime();
}

/** In UTC for automations that were stored without their time zone. */
export function localScheduleOf(stored: Stored): LocalSchedule {
  const { custom_cron_expression, config, local_schedule } = stored;
  if (local_schedule) return local_schedule;
  const { date, expirationDate } = (config ?? {}) as { date?: string; expirationDate?: string };
  return { time_zone: 'UTC', cron_expression: custom_cron_expression ?? '', date, expirationDate };
}

/** Returns the date there, as "yyyy-MM-dd". */
export function dayIn(timeZone: string, moment: Date): string {
  return moment.toLocaleDateString('sv', { timeZone });
}
