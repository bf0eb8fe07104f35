import type { ExecutionChange } from '#api/automations.ts';
import { registerUserCache } from '#page/foundation/account/clear-user-data.ts';
import { cloudPut } from '#page/foundation/requests/cloud.ts';
import { GrowingPause } from '#page/foundation/requests/growing-pause.ts';
import { at } from '#page/foundation/requests/paths.ts';
import { isNotFound } from '#page/foundation/requests/service-response.ts';
import { inTurn } from '#page/run-engine/in-turn.ts';
import { onRunReport, type RunReport } from '#page/run-engine/reports.ts';
import {
  changeTriggerTask,
  findTriggerTask,
  forgetTriggerTasks,
  listTriggerTasks,
} from './trigger-task-store.ts';
import { watchUnseenEnds } from './unseen-ends.ts';

const FINAL: ExecutionChange['status'][] = ['completed', 'failed', 'cancelled'];

let retryTimer: ReturnType<typeof setTimeout> | undefined;
const retryPause = new GrowingPause(5000, 60_000);

/** Keeps the cloud informed of the runs that automations started. Call this once when the page starts. */
export function reportExecutionsToCloud(): void {
  onRunReport('executionChanged', reportExecution);
  watchUnseenEnds((executionId, change) => reportExecution({ executionId, change }));
  registerUserCache((userId) => {
    reportBeforeSignOut(userId);
    forgetTriggerTasks(userId);
  });
  void deliverEnds();
}

/** Sends what the cloud doesn't know yet, while the user's token is still there. */
function reportBeforeSignOut(userId: number): void {
  for (const { executionId, event, chatTaskId, end, isSettled } of listTriggerTasks(userId)) {
    // The backend keeps a queued task until the user returns. All others end with the sign-out.
    const isQueued = !event && !chatTaskId;
    if (isSettled || (isQueued && !end)) continue;
    void tellCloud(executionId, end ?? { status: 'cancelled' }).catch(() => {});
  }
}

async function reportExecution(report: RunReport<'executionChanged'>): Promise<void> {
  const { executionId, projectId, taskId, change } = report;
  const known = findTriggerTask(executionId);
  if (known?.isSettled) return;
  const place = { ...(projectId && { projectId }), ...(taskId && { chatTaskId: taskId }) };
  if (FINAL.includes(change.status)) {
    // The first reported end counts, and is sent until the cloud has it.
    changeTriggerTask(executionId, { ...place, end: known?.end ?? change });
    await deliverEnds();
    return;
  }
  if (known?.end || (taskId && known?.chatTaskId === taskId)) return;
  // It may have waited in its session for a long time.
  changeTriggerTask(executionId, { ...place, takenAt: Date.now() });
  await tellCloud(executionId, change);
}

/** Never throws: what the cloud doesn't accept now is sent again later. */
function deliverEnds(): Promise<void> {
  clearTimeout(retryTimer);
  return inTurn('quelix:execution-ends', async () => {
    let isComplete = true;
    for (const task of listTriggerTasks()) {
      if (task.end && !task.isSettled)
        isComplete = (await deliverEnd(task.executionId, task.end)) && isComplete;
    }
    if (isComplete) {
      retryPause.reset();
      return;
    }
    clearTimeout(retryTimer);
    retryTimer = setTimeout(deliverEnds, retryPause.next());
  });
}

async function deliverEnd(executionId: string, end: ExecutionChange): Promise<boolean> {
  try {
    await tellCloud(executionId, end);
  } catch (error) {
    // An automation that was deleted meanwhile has no executions.
    if (!isNotFound(error)) return false;
  }
  changeTriggerTask(executionId, { isSettled: true, event: undefined });
  return true;
}

async function tellCloud(executionId: string, change: ExecutionChange): Promise<void> {
  try {
    await cloudPut(at('/api/v1/execution/{executionId}', { executionId }), change);
  } catch (error) {
    console.error('Failed to update trigger execution:', error);
    throw error;
  }
}
