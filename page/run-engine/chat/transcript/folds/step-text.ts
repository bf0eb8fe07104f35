import { isRecord } from '#api/json.ts';

/** Converts any value to text for the user. */
export function toDisplayText(value: unknown): string {
  if (typeof value === 'string') return value;
  if (value === null || value === undefined) return '';
  try {
    return JSON.stringify(value) ?? String(value);
  } catch {
    return String(value);
  }
}

/** The text of a step of any kind. */
export function stepDisplayText(data: unknown): string {
  return saidBy(data, ['content', 'notice', 'answer', 'question']);
}

export function endStepText(data: unknown): string {
  return saidBy(data, ['message', 'content', 'result', 'summary']);
}

function saidBy(data: unknown, fields: string[]): string {
  if (typeof data === 'string') return data;
  if (!isRecord(data)) return '';
  const texts = fields.map((field) => data[field]);
  return texts.find((text): text is string => typeof text === 'string' && text !== '') ?? '';
}

const HISTORY_SUMMARY_MAX_CHARS = 1024;

/** Respects the cloud's limit. */
export function truncateSummary(summary: string): string {
  return summary.slice(0, HISTORY_SUMMARY_MAX_CHARS);
}
