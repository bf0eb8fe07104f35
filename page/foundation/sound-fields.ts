import { isRecord } from '#api/json.ts';
/**
 * Of a saved record, the fields whose values are of the same kind as those in `examples`. The others
 * are damaged: the store goes on with its own.
 */
export function soundFields<Examples extends object>(
  saved: unknown,
  examples: Examples,
): Partial<Examples> {
  if (!isRecord(saved)) return {};
  const sound = Object.entries(saved).filter(
    ([name, value]) =>
      Object.hasOwn(examples, name) && kindOf(value) === kindOf(examples[name as keyof Examples]),
  );
  return Object.fromEntries(sound) as Partial<Examples>;
}

function kindOf(value: unknown): string {
  if (value === null) return 'nothing';
  return Array.isArray(value) ? 'list' : typeof value;
}
