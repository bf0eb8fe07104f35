import { isRecord } from '../../events/json-value.ts';
import type { ChatStore } from '../chat-state.ts';
import type { ChatMessage, DurableRunStatus, Subtask } from './task-types.ts';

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
  'pending',
  'running',
  'waiting_for_user',
  ...FINISHED_RUN_STATUSES,
];

export function parseJournalRunStatus(value: unknown): DurableRunStatus | undefined {
  return JOURNAL_RUN_STATUSES.find((status) => status === value);
}

/** A run that is over has no subtask at work. */
export function finalizeSubtaskStatuses(store: ChatStore, taskId: string): void {
  const close = (subtask: Subtask): Subtask =>
    ['completed', 'failed', 'skipped'].includes(subtask.status ?? '')
      ? subtask
      : { ...subtask, status: 'completed' };
  store.getState().updateTask(taskId, ({ taskInfo, taskRunning, taskAssigning }) => ({
    taskInfo: taskInfo.map(close),
    taskRunning: taskRunning.map(close),
    taskAssigning: taskAssigning.map((agent) => ({ ...agent, tasks: agent.tasks.map(close) })),
  }));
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
