import type { CloudTrigger, TriggerExecution } from '#api/automations.ts';

const HOUR_MS = 3_600_000;
const MOST_ACTIVE = { session: 5, user: 25 };
const DEFAULT_FAILURES = 5;

/** Returns why another automation can't be switched on, or null if it can. */
export function findActivationLimit(
  trigger: CloudTrigger,
  ofUser: readonly CloudTrigger[],
): string | null {
  const active = ofUser.filter(({ id, status }) => status === 'active' && id !== trigger.id);
  const inSession = active.filter(({ project_id }) => project_id === trigger.project_id);
  if (inSession.length < MOST_ACTIVE.session && active.length < MOST_ACTIVE.user) return null;
  return `Maximum number of active triggers reached: ${MOST_ACTIVE.session} per session, ${MOST_ACTIVE.user} per user`;
}

/** Returns which of its limits keeps the automation from running now, or null if none does. */
export function findRunLimit(
  { max_executions_per_hour: perHour, max_executions_per_day: perDay }: CloudTrigger,
  executions: readonly TriggerExecution[],
  now = Date.now(),
): string | null {
  const since = (time: number) =>
    executions.filter(
      // Some may lie in the future, from when the clock was wrong.
      ({ status, created_at }) =>
        status !== 'missed' && Math.abs(now - Date.parse(created_at)) < time,
    ).length;
  if (perHour && since(HOUR_MS) >= perHour) return `It has run ${perHour} times in the last hour`;
  if (perDay && since(24 * HOUR_MS) >= perDay) return `It has run ${perDay} times in the last day`;
  return null;
}

/** Whether the automation has failed so often in a row that it has to be switched off. */
export function hasFailedTooOften(
  { config }: CloudTrigger,
  newestFirst: readonly TriggerExecution[],
): boolean {
  const limit = Number(config?.max_failure_count ?? DEFAULT_FAILURES);
  const ended = newestFirst.filter(({ status }) => status === 'completed' || status === 'failed');
  const inRow = ended.findIndex(({ status }) => status === 'completed');
  return limit > 0 && (inRow < 0 ? ended.length : inRow) >= limit;
}
