import { isRecord } from '#api/json.ts';
export type JsonRecord = Readonly<Record<string, unknown>>;

const NOTHING: JsonRecord = {};

/** Empty for anything else, so that its fields can be asked for. */
export function asRecord(value: unknown): JsonRecord {
  return isRecord(value) ? value : NOTHING;
}

/** The first value that isn't blank, as text; else the empty text. */
export function firstText(...values: unknown[]): string {
  for (const value of values) {
    const text = textOf(value);
    if (text) return text;
  }
  return '';
}

/** A text as it is, or a finite number as text; empty for a blank text and anything else. */
export function textOf(value: unknown): string {
  if (typeof value === 'string') return /\S/.test(value) ? value : '';
  return typeof value === 'number' && Number.isFinite(value) ? String(value) : '';
}

/** Whether both are the same JSON but for the order of keys. */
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

/** Equal for what `sameCanonicalJson` holds equal, and seldom for anything else. */
export function fingerprint(value: unknown): number {
  if (typeof value === 'string') return fingerprintOfText(value);
  if (Array.isArray(value)) {
    return value.reduce((sum, item) => (Math.imul(sum, 31) + fingerprint(item)) | 0, 7);
  }
  if (!isRecord(value)) return fingerprintOfText(String(value));
  let sum = 3;
  // Added up, the keys may come in any order.
  for (const key of Object.keys(value)) {
    sum = (sum + Math.imul(fingerprintOfText(key), fingerprint(value[key]) | 1)) | 0;
  }
  return sum;
}

/** Of a long text only the beginning counts: what differs behind it is found by comparing. */
function fingerprintOfText(text: string): number {
  let sum = text.length;
  for (let index = Math.min(text.length, 48) - 1; index >= 0; index--) {
    sum = (Math.imul(sum, 31) + text.charCodeAt(index)) | 0;
  }
  return sum;
}

/**
 * What a value takes of the page's memory, about: two bytes for each character of its JSON. Counted
 * without writing it, as that would cost as much as everything else that is done with an event.
 */
export function jsonBytes(value: unknown): number {
  return jsonLength(value) * 2;
}

function jsonLength(value: unknown): number {
  if (typeof value === 'string') return value.length + 2;
  if (typeof value !== 'object' || value === null) return String(value).length;
  // The brackets, less the comma that the last item doesn't have.
  let length = 1;
  if (Array.isArray(value)) {
    for (const item of value) length += jsonLength(item) + 1;
    return length;
  }
  const record = value as JsonRecord;
  for (const key in record) length += key.length + 4 + jsonLength(record[key]);
  return length;
}
