import { isRecord } from '#api/json.ts';

/**
 * Returns the fields of a saved record whose values have the same type as those in `examples`. The
 * others are damaged, and the store keeps its own values for them.
 */
export function validFields<Examples extends object>(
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
