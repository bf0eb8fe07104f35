import { isRecord } from '#api/json.ts';

/** Any value as the user can read it. */
export function toDisplayText(value: unknown): string {
  if (typeof value === 'string') return value;
  if (value === null || value === undefined) return '';
  try {
    return JSON.stringify(value) ?? String(value);
  } catch {
    return String(value);
  }
}

/** What a step says, when nothing else is known of its kind. */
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

/** The cloud takes no more of it. */
export function truncateSummary(summary: string): string {
  return summary.slice(0, HISTORY_SUMMARY_MAX_CHARS);
}
