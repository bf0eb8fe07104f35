/** Statuses of runs, calls and steps, as far as the screens treat them alike. */

const ACTIVE = new Set(['pending', 'running', 'waiting_for_user', 'cancelling']);
const TERMINAL = new Set(['completed', 'failed', 'cancelled', 'interrupted']);
const FAILURES = new Set(['failed', 'timed_out', 'outcome_unknown']);

export function isActiveRunStatus(status: string): boolean {
  return ACTIVE.has(status);
}

/** An interrupted run can still be resumed. */
export function isTerminalRunStatus(status: string): boolean {
  return TERMINAL.has(status);
}

export function isInProgressStatus(status: string | undefined): boolean {
  return status === 'running' || status === 'pending';
}

export function isFailureStatus(status: string | undefined): boolean {
  return status !== undefined && FAILURES.has(status);
}
