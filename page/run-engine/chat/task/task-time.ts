/** How long a task has been running in total. */
export function taskElapsedMs(
  { elapsed, taskTime }: { elapsed: number; taskTime: number },
  now = Date.now(),
): number {
  const before = Number.isFinite(elapsed) ? Math.max(0, elapsed) : 0;
  return taskTime > 0 && Number.isFinite(taskTime) ? before + Math.max(0, now - taskTime) : before;
}
