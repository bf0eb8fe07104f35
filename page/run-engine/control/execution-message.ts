import { ignoreGone, reasonOf } from '#page/foundation/requests/service-response.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { getNotices } from '../chat/neighbours.ts';
import { isForBusySession } from '../chat/stream/admission-error.ts';
import { getTaskRecord, isTaskDeleted, loadTaskRecord } from '../chat/transcript/task-records.ts';
import { fetchProjectRuns } from '../events/index.ts';
import {
  cancelFollowUpRequest,
  invalidateFollowUpCache,
  listProjectFollowUps,
} from '../follow-up-requests.ts';
import { unloadOldTasks } from '../projects/old-tasks.ts';
import { projectStore } from '../projects/project-store.ts';
import type { QueuedMessage } from '../projects/project-types.ts';
import { hideTask } from '../projects/shown-changes.ts';
import { reportRun } from '../reports.ts';

// The backend keeps an automation's task as a waiting message until a page has begun it or the user has
// removed it. All of this happens in the session's turn, so that only one page does it.

/**
 * Begins the automation's task, unless another page has done so or the user has removed it. Fails only while
 * that can't be determined.
 */
export async function carryOutExecution(
  projectId: string,
  queued: QueuedMessage,
  begin: (taskId: string) => Promise<void>,
): Promise<void> {
  if (!(await isStillWaiting(projectId, queued))) return;
  if (!(await isBegun(projectId, queued))) {
    const { executionId = '' } = queued;
    const taskId = executionTaskId(queued);
    const report = (change: { status: 'running' | 'failed'; error_message?: string }) =>
      void reportRun('executionChanged', { executionId, projectId, taskId, change });
    unloadOldTasks(projectId);
    report({ status: 'running' });
    await begin(taskId).catch((error) => {
      if (isForBusySession(error)) {
        hideTask(projectStore, { projectId, taskId });
        throw error;
      }
      const reason = reasonOf(error, translate('layout.unknown-error'));
      report({ status: 'failed', error_message: reason });
      getNotices().error(translate('triggers.background-task-failed'), { description: reason });
    });
  }
  await withdrawExecution(projectId, queued).catch((error) =>
    console.warn(`The backend keeps the message ${queued.task_id}:`, error),
  );
}

/** The same on every page and after a reload, so that the backend begins the task only once. */
export function executionTaskId({ timestamp, executionId = '' }: QueuedMessage): string {
  return `${Math.round(timestamp)}-${executionId.replace(/[^\w-]/g, '-').slice(0, 100)}`;
}

/** Fails while the backend is unreachable. */
async function isStillWaiting(projectId: string, queued: QueuedMessage): Promise<boolean> {
  invalidateFollowUpCache(projectId);
  const waiting = await listProjectFollowUps(projectId);
  return waiting.some(({ request_id }) => request_id === queued.task_id);
}

/**
 * Whether the task has begun, or the user ended it before it could. A page that was closed too early leaves a
 * record of a task that never reached the backend, which must still begin.
 */
export async function isBegun(projectId: string, queued: QueuedMessage): Promise<boolean> {
  const taskId = executionTaskId(queued);
  await loadTaskRecord(projectId, taskId);
  const record = getTaskRecord(taskId);
  if (isTaskDeleted(taskId) || record?.stoppedAt || record?.notice) return true;
  const { runs = [] } = await fetchProjectRuns(projectId);
  return runs.some(({ run_id }) => run_id === taskId);
}

/** If the backend kept it, the next page would load it again. */
export async function withdrawExecution(
  projectId: string,
  { task_id }: QueuedMessage,
): Promise<void> {
  await cancelFollowUpRequest(projectId, task_id).catch(ignoreGone);
}
