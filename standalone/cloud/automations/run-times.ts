import { Cron } from 'croner';
import type { NewTrigger } from '#api/automations.ts';

export type Schedule = Pick<NewTrigger, 'custom_cron_expression' | 'config'>;

/**
 * Returns the schedule's next run after this time, or null if there is none. Both are in epoch
 * milliseconds.
 */
export function nextRun(
  { custom_cron_expression, config }: Schedule,
  after: number,
): number | null {
  const { date, expirationDate } = (config ?? {}) as { date?: string; expirationDate?: string };
  // The expression for a single run doesn't contain the year.
  const from = date ? Math.max(after, Date.parse(date) - 1) : after;
  const next = parse(custom_cron_expression).nextRun(new Date(from));
  if (!next) return null;
  const day = next.toISOString().slice(0, 10);
  const isOver = (date && day !== date) || (expirationDate && day > expirationDate);
  return isOver ? null : next.getTime();
}

/** Returns what is wrong with the schedule, or null if it is valid. */
export function findFault(schedule: Schedule): string | null {
  try {
    nextRun(schedule, Date.now());
    return null;
  } catch (error) {
    return (error as Error).message;
  }
}

function parse(expression: string | null | undefined): Cron {
  return new Cron(expression ?? '', { timezone: 'UTC', mode: '5-part' });
}
