/*
 * Turns an automation's waiting message into a running task and then withdraws the message from
 * the backend. The checks come first, and an error from them reaches the caller with the message
 * left in place. Failures while beginning are reported and shown here instead.
 */
import { reasonOf } from '#page/foundation/requests/service-response.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { getNotices } from '../chat/neighbours.ts';
import { getTaskRecord } from '../chat/transcript/task-records.ts';
import { unloadOldTasks } from '../projects/old-tasks.ts';
import type { QueuedMessage } from '../projects/project-types.ts';
import { reportRun } from '../reports.ts';
import {
  executionTaskId,
  isBegun,
  isStillWaiting,
  withdrawExecution,
} from './execution-message.ts';
import { beginNextTask } from './send-message.ts';

/**
 * Starts an automation's task, unless another page has done so or the user has removed it. Fails only while
 * that can't be determined.
 */
export async function startExecution(projectId: string, queued: QueuedMessage): Promise<void> {
  if (!(await isStillWaiting(projectId, queued))) return;
  // A task that has already begun skips this step, but its message is still withdrawn.
  if (!(await isBegun(projectId, queued))) await begin(projectId, queued);
  await withdrawExecution(projectId, queued).catch((error) =>
    console.warn(`The backend keeps the message ${queued.task_id}:`, error),
  );
}

async function begin(projectId: string, queued: QueuedMessage): Promise<void> {
  const { executionId = '', content: text, attaches } = queued;
  const taskId = executionTaskId(queued);
  // Catches its own errors, so a lost report neither stops the task nor needs awaiting.
  const report = (change: { status: 'running' | 'failed'; error_message?: string }) =>
    reportRun('executionChanged', { executionId, projectId, taskId, change }).catch((error) =>
      console.error(`Failed to report that an automation is ${change.status}:`, error),
    );

  unloadOldTasks(projectId);
  void report({ status: 'running' });
  try {
    const message = { projectId, text, attaches, reviewHandoffIds: [], executionId };
    await beginNextTask(message, taskId);
    // beginNextTask can return normally and leave a failure in the task's record; throwing it
    // sends both kinds through the same catch.
    const notice = getTaskRecord(taskId)?.notice;
    if (notice?.isFailure) throw new Error(notice.text);
  } catch (error) {
    // The error isn't thrown on, so startExecution goes on to withdraw the message of a failed
    // task too.
    const reason = reasonOf(error, translate('layout.unknown-error'));
    void report({ status: 'failed', error_message: reason });
    getNotices().error(translate('triggers.background-task-failed'), { description: reason });
  }
}
