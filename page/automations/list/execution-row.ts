/*
 * Turns a run of an automation into what its row shows: a tone, a message and a duration. It also
 * sums up several runs as a success rate. All of it is computed from the arguments, apart from the
 * translated and formatted texts.
 */
import type { TriggerExecution } from '#api/automations.ts';
import { formatNumber, formatTimeUnit } from '#page/foundation/texts/formats.ts';
import { translate } from '#page/foundation/texts/translation.ts';

type Status = TriggerExecution['status'];

export type StatusTone = 'success' | 'error' | 'running' | 'pending' | 'cancelled';

/**
 * A missed run looks like a failed one, though it has a message of its own.
 */
const TONES: Record<Status, StatusTone> = {
  completed: 'success',
  failed: 'error',
  running: 'running',
  pending: 'pending',
  cancelled: 'cancelled',
  missed: 'error',
};

const MESSAGES = {
  completed: 'triggers.execution-completed-success',
  failed: 'triggers.execution-failed-message',
  running: 'triggers.execution-in-progress',
  pending: 'triggers.waiting-to-execute',
  cancelled: 'triggers.execution-cancelled',
  missed: 'triggers.execution-missed',
} as const satisfies Record<Status, string>;

export function executionStatusTone(status: Status): StatusTone {
  // A status that the table doesn't know at run time is shown as pending.
  return TONES[status] ?? 'pending';
}

export function executionMessage({ status, error_message }: TriggerExecution): string {
  // The run's own error says more than the general text, which is used if the error is missing or
  // empty.
  if (status === 'failed' && error_message) return error_message;
  return translate(MESSAGES[status] ?? 'triggers.unknown-status');
}

const TENTHS_OF_SECONDS: Intl.NumberFormatOptions = {
  style: 'unit',
  unit: 'second',
  unitDisplay: 'narrow',
  minimumFractionDigits: 1,
  maximumFractionDigits: 1,
};

export function formatExecutionDuration(seconds: number | null | undefined): string {
  // Zero counts as unknown, just like null.
  if (!seconds) return '';
  if (seconds < 1) return formatTimeUnit(Math.round(seconds * 1000), 'millisecond');
  if (seconds < 60) return formatNumber(seconds, TENTHS_OF_SECONDS);
  // Rounding comes before splitting, so 119.7 becomes 120 and "2m 0s"; rounding the rest alone
  // would give "1m 60s".
  const whole = Math.round(seconds);
  const parts = [
    formatTimeUnit(Math.floor(whole / 60), 'minute'),
    formatTimeUnit(whole % 60, 'second'),
  ];
  return parts.join(' ');
}

/** In percent of the completed and failed ones; null if there are none. */
export function successRate(executions: readonly TriggerExecution[]): number | null {
  const count = (status: Status) => executions.filter((one) => one.status === status).length;
  const ended = count('completed') + count('failed');
  return ended === 0 ? null : Math.round((count('completed') / ended) * 100);
}
