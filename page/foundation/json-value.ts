import { isRecord } from '#api/json.ts';

export type JsonRecord = Readonly<Record<string, unknown>>;

const NOTHING: JsonRecord = {};

/** Returns an empty record for anything else. */
export function asRecord(value: unknown): JsonRecord {
  return isRecord(value) ? value : NOTHING;
}

export function stringOf(value: unknown): string | undefined {
  return typeof value === 'string' ? value : undefined;
}

/** Returns the first value that isn't blank, as a string, or an empty string. */
export function firstText(...values: unknown[]): string {
  for (const value of values) {
    const text = textOf(value);
    if (text) return text;
  }
  return '';
}

/**
 * Returns a string unchanged and a finite number as a string; empty for blank strings and anything
 * else.
 */
export function textOf(value: unknown): string {
  if (typeof value === 'string') return /\S/.test(value) ? value : '';
  return typeof value === 'number' && Number.isFinite(value) ? String(value) : '';
}

/** Whether both are the same JSON, ignoring the order of keys. */
export function isSameJson(a: unknown, b: unknown): boolean {
  if (a === b) return true;
  if (Array.isArray(a) && Array.isArray(b)) {
    return a.length === b.length && a.every((item, index) => isSameJson(item, b[index]));
  }
  if (!isRecord(a) || !isRecord(b)) return false;
  const keys = Object.keys(a);
  return (
    keys.length === Object.keys(b).length &&
    keys.every((key) => Object.hasOwn(b, key) && isSameJson(a[key], b[key]))
  );
}

/**
 * Estimates the memory that a value takes: two bytes for each character of its JSON. Doesn't create the
 * JSON, because that would cost as much as all other processing of an event.
 */
export function jsonBytes(value: unknown): number {
  return jsonLength(value) * 2;
}

function jsonLength(value: unknown): number {
  if (typeof value === 'string') return value.length + 2;
  if (typeof value !== 'object' || value === null) return String(value).length;
  // Two brackets, minus the comma that the last item lacks.
  let length = 1;
  if (Array.isArray(value)) {
    for (const item of value) length += jsonLength(item) + 1;
    return length;
  }
  const record = value as JsonRecord;
  for (const key in record) length += key.length + 4 + jsonLength(record[key]);
  return length;
}
