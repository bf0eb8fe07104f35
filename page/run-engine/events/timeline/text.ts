import { lastPathSegment } from '#page/foundation/file-names.ts';
import { firstText, type JsonRecord, textOf } from '#page/foundation/json-value.ts';

/** Returns the first of these fields that isn't blank, or an empty string. */
export function read(record: JsonRecord, ...keys: string[]): string {
  for (const key of keys) {
    const text = textOf(record[key]);
    if (text) return text;
  }
  return '';
}

/** Like `read`, for the first record in which one of these fields isn't blank. */
export function readIn(records: readonly JsonRecord[], ...keys: string[]): string | undefined {
  for (const record of records) {
    const text = read(record, ...keys);
    if (text) return text;
  }
  return undefined;
}

/**
 * Agents wrap names in `<task>` and lists of them in `<tasks>`. A text with anything else around these tags
 * stays as it is.
 */
export function stripTaskTags(text: string): string {
  const trimmed = text.trim();
  if (!trimmed.startsWith('<')) return text;
  const list = innerOf(trimmed, 'tasks');
  if (list === null) return innerOf(trimmed, 'task')?.trim() ?? text;
  return list
    .trim()
    .replace(/<\/task\s*>\s*<task(?:\s[^>]*)?>/gi, '\n\n')
    .replace(/^<task(?:\s[^>]*)?>/i, '')
    .replace(/<\/task\s*>$/i, '')
    .trim();
}

function innerOf(text: string, name: 'task' | 'tasks'): string | null {
  const opening = new RegExp(`^<${name}(?:\\s[^>]*)?>`, 'i').exec(text);
  const closing = new RegExp(`</${name}\\s*>`, 'i').exec(text);
  const isWhole = opening && closing && closing.index + closing[0].length === text.length;
  return isWhole ? text.slice(opening[0].length, closing.index) : null;
}

/** Turns "context_too_long" into "Context too long". */
export function humanizeEventName(name: string): string {
  return name.replace(/[._-]+/g, ' ').replace(/^\w/, (letter) => letter.toUpperCase());
}

/** Returns an empty string for a path that may lead out of its folder. */
export function sanitizeRelativePath(given: string): string {
  const path = given
    .trim()
    .replaceAll('\\', '/')
    .replace(/^(?:\.\/)+/, '');
  const leadsOut = /^(?:\/|~\/|[a-z]:\/|[a-z][a-z\d+.-]*:\/\/)/i.test(path);
  return leadsOut || path.split('/').includes('..') ? '' : path;
}

/** Returns an empty string for a path without a name at its end, like "a/..". */
export function fileNameIn(path: unknown): string {
  const name = lastPathSegment(firstText(path).trim());
  return name === '.' || name === '..' ? '' : name;
}

/** Accepts only short names made of plain words. */
export function safeSubagentLabel(text: string): string {
  const label = text.trim().replace(/\s+/g, ' ');
  return label.length <= 48 && /^[a-z\d]+(?:[ _.-][a-z\d]+)*$/i.test(label) ? label : '';
}
