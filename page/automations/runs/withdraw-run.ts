/*
 * Cancels automation runs that haven't begun. For a whole trigger, the tasks without a chat or an
 * end are picked from the task list and withdrawn side by side. A single run is withdrawn in one
 * of two ways: its message leaves the project's queue, or the run is reported as cancelled.
 */
import { ignoreGone } from '#page/foundation/requests/service-response.ts';
import { removeQueuedMessage } from '#page/run-engine/control/index.ts';
import { cancelFollowUpRequest } from '#page/run-engine/follow-up-requests.ts';
import { getProjectStore } from '#page/run-engine/projects/index.ts';
import { reportRun } from '#page/run-engine/reports.ts';
import { followUpIdOf, listTriggerTasks, type TriggerTask } from './trigger-task-store.ts';

/** Call this when the automation was deleted. A run that has begun goes on. */
export async function withdrawRunsOf(triggerId: number): Promise<void> {
  const waiting = listTriggerTasks().filter(
    (task) => task.triggerId === triggerId && !task.chatTaskId && !task.end,
  );
  // Each task catches its own error, so one failure is logged and the others are still withdrawn.
  await Promise.all(
    waiting.map((task) =>
      withdrawRun(task).catch((error) =>
        console.error(`Failed to withdraw the execution ${task.executionId}:`, error),
      ),
    ),
  );
}

/** Keeps a run that waits from ever beginning. */
export async function withdrawRun({ executionId, projectId, event }: TriggerTask): Promise<void> {
  const queue = (projectId && getProjectStore().projects[projectId]?.queuedMessages) || [];
  if (projectId && queue.some((one) => one.executionId === executionId)) {
    // Returns here, so a queued run gets neither the cancel request nor the report below.
    return removeQueuedMessage(projectId, followUpIdOf(executionId));
  }
  if (projectId && !event) {
    await cancelFollowUpRequest(projectId, followUpIdOf(executionId)).catch(ignoreGone);
  }
  await reportRun('executionChanged', { executionId, change: { status: 'cancelled' } });
}
