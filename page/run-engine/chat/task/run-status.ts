import { isRecord } from '#api/json.ts';
import { UNFINISHED_RUN_STATUSES } from '../../events/event-types.ts';
import type { ChatMessage, DurableRunStatus } from './task-types.ts';

/** What runs and the history both know of a run's end. */

export const HISTORY_STATUS_COMPLETED = 2;

/** How the end text of a stopped task begins. */
export const TASK_STOPPED_SUMMARY = '<summary>Task stopped</summary>';

export const FINISHED_RUN_STATUSES: DurableRunStatus[] = [
  'completed',
  'failed',
  'cancelled',
  'interrupted',
  'stopped',
];

const JOURNAL_RUN_STATUSES: DurableRunStatus[] = [
  ...UNFINISHED_RUN_STATUSES,
  ...FINISHED_RUN_STATUSES,
];

export function parseJournalRunStatus(value: unknown): DurableRunStatus | undefined {
  return JOURNAL_RUN_STATUSES.find((status) => status === value);
}

/** A run that ended said something at its end. */
export function isCachedTaskIncomplete(
  saved: unknown,
  runStatus: DurableRunStatus | undefined,
): boolean {
  const messages = isRecord(saved) ? saved.messages : undefined;
  if (!Array.isArray(messages) || messages.length === 0) return true;
  if (runStatus !== 'completed' && runStatus !== 'failed') return false;
  return !messages.some(
    ({ role, content }: ChatMessage) => role === 'agent' && String(content ?? '').trim() !== '',
  );
}
