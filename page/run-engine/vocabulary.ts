import type * as task from './chat/task/task-types.ts';

export const SessionMode = {
  WORKFORCE: 'workforce',
  SINGLE_AGENT: 'single-agent',
} as const satisfies Record<string, task.SessionMode>;
export type SessionMode = task.SessionMode;

export const ThinkingEffort = {
  LOW: 'low',
  MEDIUM: 'medium',
  HIGH: 'high',
  XHIGH: 'xhigh',
  MAX: 'max',
} as const;
export type ThinkingEffort = (typeof ThinkingEffort)[keyof typeof ThinkingEffort];

/** The first value that says something; the empty text when none does. */
export function firstText(...values: unknown[]): string {
  for (const value of values) {
    const text = textOf(value);
    if (text) return text;
  }
  return '';
}

/** A text that isn't blank, as it stands, or a finite number; else the empty text. */
export function textOf(value: unknown): string {
  if (typeof value === 'string') return /\S/.test(value) ? value : '';
  return typeof value === 'number' && Number.isFinite(value) ? String(value) : '';
}
