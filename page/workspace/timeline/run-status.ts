/**
 * Tells whether a run is unfinished; unlisted statuses count as inactive.
 */
const ACTIVE = new Set(['pending', 'running', 'waiting_for_user', 'cancelling']);

export function isActiveRunStatus(status: string): boolean {
  return ACTIVE.has(status);
}
