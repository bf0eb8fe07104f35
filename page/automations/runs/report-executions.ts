import type { ExecutionChange } from '#api/automations.ts';
import { registerUserCache } from '#page/foundation/account/clear-user-data.ts';
import { cloudPut } from '#page/foundation/requests/cloud.ts';
import { openOutbox } from '#page/foundation/requests/outbox.ts';
import { at } from '#page/foundation/requests/paths.ts';
import { onRunReport, type RunReport } from '#page/run-engine/reports.ts';
import {
  changeTriggerTask,
  findTriggerTask,
  forgetTriggerTasks,
  listTriggerTasks,
} from './trigger-task-store.ts';
import { isUnnamed } from './unnamed-executions.ts';
import { watchUnseenEnds } from './unseen-ends.ts';

const FINAL: ExecutionChange['status'][] = ['completed', 'failed', 'cancelled'];

const unsentChanges = openOutbox<ExecutionChange>(
  'trigger execution',
  async (executionId, change) => {
    await cloudPut(at('/api/v1/execution/{executionId}', { executionId }), change);
  },
);

/** Keeps the cloud informed of the runs that automations started. Call this once when the page starts. */
export function reportExecutionsToCloud(): void {
  onRunReport('executionChanged', reportExecution);
  watchUnseenEnds((executionId, change) => reportExecution({ executionId, change }));
  registerUserCache((userId) => {
    cancelOnSignOut(userId);
    forgetTriggerTasks(userId);
  });
  for (const { executionId, end, isSettled } of listTriggerTasks()) {
    if (end && !isSettled) reportExecution({ executionId, change: end });
  }
}

function cancelOnSignOut(userId: number): void {
  for (const task of listTriggerTasks(userId)) {
    const { executionId, event, chatTaskId, isSettled, isInterrupted } = task;
    // The backend keeps a queued task until the user returns. All others end with the sign-out.
    const isQueued = !event && !chatTaskId;
    if (!isSettled && !isQueued && !isInterrupted)
      updateExecutionStatus(executionId, { status: 'cancelled' });
  }
}

function reportExecution(report: RunReport<'executionChanged'>): void {
  const { executionId, projectId, taskId, change } = report;
  const known = findTriggerTask(executionId);
  const { status, is_resumable: isInterrupted } = change;
  const isEnd = FINAL.includes(status) && !isInterrupted;
  // The first reported end counts, and the first beginning.
  if (known?.isSettled || (!isEnd && taskId && known?.chatTaskId === taskId)) return;
  changeTriggerTask(executionId, {
    ...(projectId && { projectId }),
    ...(taskId && { chatTaskId: taskId }),
    isInterrupted,
    // It may have waited in its session for a long time.
    ...(isEnd ? { end: change, isSettled: true, event: undefined } : { takenAt: Date.now() }),
  });
  updateExecutionStatus(executionId, change);
}

function updateExecutionStatus(executionId: string, change: ExecutionChange): void {
  if (isUnnamed(executionId)) return;
  // The cloud may not have heard of the interruption before.
  void unsentChanges.put(executionId, {
    error_message: undefined,
    is_resumable: undefined,
    ...change,
  });
}
