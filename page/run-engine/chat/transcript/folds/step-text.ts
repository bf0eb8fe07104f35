/*
 * Turns the loosely typed data of a run's steps into plain strings, with an empty string where no
 * text is found.
 */
import { isRecord } from '#api/json.ts';

/** Converts any value to text for the user. */
export function toDisplayText(value: unknown): string {
  if (typeof value === 'string') return value;
  if (value === null || value === undefined) return '';
  try {
    // `JSON.stringify` gives undefined for a function and throws on a cycle or a BigInt; `String`
    // takes over in both cases.
    return JSON.stringify(value) ?? String(value);
  } catch {
    return String(value);
  }
}

/** The text of a step of any kind. */
export function stepDisplayText(data: unknown): string {
  return firstFieldOf(data, ['content', 'notice', 'answer', 'question']);
}

export function endStepText(data: unknown): string {
  return firstFieldOf(data, ['message', 'content', 'result', 'summary']);
}

function firstFieldOf(data: unknown, fields: string[]): string {
  if (typeof data === 'string') return data;
  if (!isRecord(data)) return '';
  const texts = fields.map((field) => data[field]);
  // The order of `fields` decides, and an empty `content` gives way to `notice`.
  return texts.find((text): text is string => typeof text === 'string' && text !== '') ?? '';
}
