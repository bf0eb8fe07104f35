import { isRecord } from '#api/json.ts';

interface Merged<Value> {
  value: Value;
  /** Both sides have changed the same value, and the result has ours. */
  hasConflict: boolean;
}

/** Three-way merge: `base` is the last value that both sides had. */
export function mergeChanges<Value>(base: Value, ours: Value, theirs: Value): Merged<Value> {
  let hasConflict = false;

  function merge(before: unknown, mine: unknown, other: unknown): unknown {
    if (isSame(mine, other) || isSame(other, before)) return mine;
    if (isSame(mine, before)) return other;
    const sides = [before, mine, other];
    const areLists = sides.every(Array.isArray);
    if (!areLists && !sides.every(isRecord)) {
      hasConflict = true;
      return mine;
    }
    const entries = { before: entriesOf(before), mine: entriesOf(mine), other: entriesOf(other) };
    const keys = new Set([...entries.mine.keys(), ...entries.other.keys()]);
    const merged = [...keys].flatMap((key) => {
      const value = merge(entries.before.get(key), entries.mine.get(key), entries.other.get(key));
      return value === undefined ? [] : [[key, value] as const];
    });
    return areLists ? merged.map(([, value]) => value) : Object.fromEntries(merged);
  }
  return { value: merge(base, ours, theirs) as Value, hasConflict };
}

function isSame(one: unknown, other: unknown): boolean {
  return one === other || JSON.stringify(one) === JSON.stringify(other);
}

/** Entries of a list are matched by name, because the other side may have moved them. */
function entriesOf(value: unknown): Map<string, unknown> {
  if (!Array.isArray(value)) return new Map(Object.entries(Object(value)));
  const entries = new Map<string, unknown>();
  for (const item of value) {
    const name = isRecord(item) ? (item.id ?? item.name ?? item.ref) : item;
    let key = JSON.stringify(name) ?? '';
    while (entries.has(key)) key += ' again';
    entries.set(key, item);
  }
  return entries;
}
