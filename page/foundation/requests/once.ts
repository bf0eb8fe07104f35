/** Shares one running request among all callers with the same key. */
export function once<Answer>(
  running: Map<string, Promise<Answer>>,
  key: string,
  start: () => Promise<Answer>,
): Promise<Answer> {
  const known = running.get(key);
  if (known) return known;
  const run = start().finally(() => running.delete(key));
  running.set(key, run);
  return run;
}
