import { isRecord } from '#api/json.ts';
import { UNFINISHED_RUN_STATUSES } from '../../events/event-types.ts';
import type { ChatMessage, DurableRunStatus } from './task-types.ts';

/** How runs end, both live and in the history. */

export const HISTORY_STATUS_COMPLETED = 2;

/** The final text of a stopped task starts with this. */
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

/** Every finished run leaves an answer, so a cached one without an answer is incomplete. */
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
