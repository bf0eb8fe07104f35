export interface JsonRow {
  /** For example `$.items[2].name`, or `$["a.b"]` for a key that isn't a plain name. */
  path: string;
  /** Values as JSON; absent on a side that lacks the path. */
  before?: string;
  after?: string;
}

/** Compares two JSON texts value by value. Throws when one of them isn't JSON. */
export function compareJson(original: string, modified: string): JsonRow[] {
  const before = leavesOf(original);
  const after = leavesOf(modified);
  const paths = [...new Set([...before.keys(), ...after.keys()])].sort();
  return paths.map((path) => ({ path, before: before.get(path), after: after.get(path) }));
}

function leavesOf(text: string): Map<string, string> {
  const leaves = new Map<string, string>();
  if (text.trim()) addLeaves(leaves, JSON.parse(text, keepDigits), '$');
  return leaves;
}

/** Numbers lose digits when they are large. Whole ones are shown as they are written. */
function keepDigits(_key: string, value: unknown, context?: { source?: string }): unknown {
  if (typeof value !== 'number' || Math.abs(value) <= Number.MAX_SAFE_INTEGER) return value;
  const { source = '' } = context ?? {};
  return /^-?\d+$/.test(source) ? BigInt(source) : value;
}

function addLeaves(leaves: Map<string, string>, value: unknown, path: string): void {
  const entries = typeof value === 'object' && value !== null ? Object.entries(value) : [];
  // An empty list or record is a value, too.
  if (entries.length === 0) {
    leaves.set(path, typeof value === 'bigint' ? String(value) : JSON.stringify(value));
  }
  for (const [key, inner] of entries) {
    addLeaves(leaves, inner, path + (Array.isArray(value) ? `[${key}]` : memberPath(key)));
  }
}

function memberPath(key: string): string {
  return /[.[\]"]|^$/.test(key) ? `[${JSON.stringify(key)}]` : `.${key}`;
}
