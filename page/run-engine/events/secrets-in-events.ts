/*
 * Copies a value recursively, hiding what sits under secret-looking keys and capping depth, text
 * length and collection sizes, without changing the input.
 */
import { isRecord } from '#api/json.ts';

const SECRET_KEY = /authorization|cookie|password|secret|token|api[_-]?key/i;
const MAX_DEPTH = 6;
const MAX_TEXT = 4096;
const MAX_ITEMS = 100;
const MAX_ENTRIES = 200;

/** Removes secrets from an event and shortens long values, for listeners outside of the engine. */
export function redactRunPayload(value: unknown, depth = 0): unknown {
  // Checked before the type, so even a number six levels down becomes the marker. This also ends
  // the recursion on cyclic values.
  if (depth >= MAX_DEPTH) return '[TRUNCATED]';
  if (typeof value === 'string') {
    return value.length > MAX_TEXT ? `${value.slice(0, MAX_TEXT)}…` : value;
  }
  if (Array.isArray(value)) {
    return value.slice(0, MAX_ITEMS).map((item) => redactRunPayload(item, depth + 1));
  }
  if (!isRecord(value)) return value;
  const entries = Object.entries(value).slice(0, MAX_ENTRIES);
  return Object.fromEntries(
    entries.map(([key, item]) => [
      key,
      SECRET_KEY.test(key) ? '[REDACTED]' : redactRunPayload(item, depth + 1),
    ]),
  );
}
