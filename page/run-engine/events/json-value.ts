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
export function sameCanonicalJson(a: unknown, b: unknown): boolean {
  if (a === b) return true;
  if (Array.isArray(a) && Array.isArray(b)) {
    return a.length === b.length && a.every((item, index) => sameCanonicalJson(item, b[index]));
  }
  if (!isRecord(a) || !isRecord(b)) return false;
  const keys = Object.keys(a);
  return (
    keys.length === Object.keys(b).length &&
    keys.every((key) => Object.hasOwn(b, key) && sameCanonicalJson(a[key], b[key]))
  );
}

/** A hash that is equal for values that `sameCanonicalJson` considers equal. */
export function fingerprint(value: unknown): number {
  if (typeof value === 'string') return fingerprintOfText(value);
  if (Array.isArray(value)) {
    return value.reduce((sum, item) => (Math.imul(sum, 31) + fingerprint(item)) | 0, 7);
  }
  if (!isRecord(value)) return fingerprintOfText(String(value));
  let sum = 3;
  // Adding makes the order of keys irrelevant.
  for (const key of Object.keys(value)) {
    sum = (sum + Math.imul(fingerprintOfText(key), fingerprint(value[key]) | 1)) | 0;
  }
  return sum;
}

/** Hashes only the start of a long string, because equal hashes are compared in full anyway. */
function fingerprintOfText(text: string): number {
  let sum = text.length;
  for (let index = Math.min(text.length, 48) - 1; index >= 0; index--) {
    sum = (Math.imul(sum, 31) + text.charCodeAt(index)) | 0;
  }
  return sum;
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
