/*
 * Passes a task's new status on to reportRun, together with its execution id and the tokens
 * counted so far; a task that the store doesn't have is skipped.
 */
import type { ExecutionChange } from '#api/cloud.ts';
import { reportRun } from '../reports.ts';
import type { ChatStore } from './chat-state.ts';

/** Does nothing for a task that the user started. */
export async function reportExecutionStatus(
  store: ChatStore,
  projectId: string | undefined,
  taskId: string,
  status: ExecutionChange['status'],
  errorMessage?: string,
): Promise<void> {
  const task = store.getState().tasks[taskId];
  if (!task?.executionId) return;
  const { executionId, tokens } = task;
  await reportRun('executionChanged', { executionId, projectId, status, errorMessage, tokens });
}
