/**
 * A connector's arguments as a list. Some writers give them as text: a JSON list, else parts with
 * commas between them.
 */
export function normalizeConnectorArgs(args: unknown): string[] {
  if (Array.isArray(args)) return args.map(String);
  if (typeof args !== 'string') return [];
  try {
    const list: unknown = JSON.parse(args);
    if (Array.isArray(list)) return list.map(String);
  } catch {
    // Not JSON: parts with commas.
  }
  return args
    .split(',')
    .map((part) => part.trim())
    .filter(Boolean);
}
