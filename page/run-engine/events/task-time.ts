/** How long a task has been running in total. */
export function taskElapsedMs(
  { elapsed, taskTime }: { elapsed: number; taskTime: number },
  now = Date.now(),
): number {
  const before = Number.isFinite(elapsed) ? Math.max(0, elapsed) : 0;
  // A taskTime of 0 adds nothing. With 5000 elapsed and a taskTime 2000 ms ago, the result is
  // 7000.
  return taskTime > 0 && Number.isFinite(taskTime) ? before + Math.max(0, now - taskTime) : before;
}

export interface RunTimes {
  totalAttemptElapsedMs?: number | null;
  /** Both in seconds or milliseconds. */
  createdAt?: number | null;
  updatedAt?: number | null;
}

/**
 * Prefers the reported total, even 0, over the span between both times; undefined if neither is
 * usable.
 */
export function runDurationMs(times: RunTimes): number | undefined {
  const { totalAttemptElapsedMs, createdAt, updatedAt } = times;
  if (isDuration(totalAttemptElapsedMs)) return totalAttemptElapsedMs;
  if (!Number.isFinite(createdAt) || !Number.isFinite(updatedAt)) return undefined;
  return Math.max(0, toMilliseconds(Number(updatedAt)) - toMilliseconds(Number(createdAt)));
}

function isDuration(value: unknown): value is number {
  return Number.isFinite(value) && Number(value) >= 0;
}

function toMilliseconds(time: number): number {
  // Smaller numbers count as seconds: 1_700_000_000 is multiplied, 1_700_000_000_000 is kept.
  return time < 100_000_000_000 ? time * 1000 : time;
}
