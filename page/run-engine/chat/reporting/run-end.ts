/*
 * Winds up a task when its run has ended or failed: history, usage events, automation report,
 * output files and log. afterEnd and afterFailure both claim the task's 'end' before this work, so
 * the one that gets the claim does it and the other returns. Both send the log through
 * uploadTaskLog, which handles its own failures.
 */
import { getAuthStore } from '#page/foundation/account/auth-store.ts';
import { getHost } from '#page/foundation/host.tsx';
import { cloudPost, getCloudBaseUrl } from '#page/foundation/requests/cloud.ts';
import { localDelete } from '#page/foundation/requests/local-backend.ts';
import { at } from '#page/foundation/requests/paths.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import {
  trackTaskCompleted,
  trackTaskFailed,
  trackTaskStopped,
} from '#page/foundation/usage-events.ts';
import { notifyDurableRunStatusChanged } from '../../reports.ts';
import { findOutputFiles } from '../files/output-files.ts';
import { uploadFilesOfTask } from '../files/task-uploads.ts';
import { getProjects } from '../neighbours.ts';
import { hasMcpTools, ownWorkers } from '../start/run-workers.ts';
import {
  HISTORY_STATUS_COMPLETED,
  HISTORY_STATUS_ONGOING,
  isStoppedSummary,
} from '../task/history-status.ts';
import type { RecordedTask } from '../task/recorded-tasks.ts';
import { hasSubtask, hasTaskFailed } from '../task/task-phase.ts';
import type { ChatTask } from '../task/task-types.ts';
import { endStepText } from '../transcript/folds/step-text.ts';
import { claimForTask } from '../transcript/task-records.ts';
import { reportExecutionStatus } from './execution-report.ts';
import { saveSummary, updateHistory } from './run-history.ts';
import { classifyRunError, classifyTaskCategory } from './usage-categories.ts';

/** The backend's message when another run of the session is active, whose chat must be kept. */
const BUSY = 'Single Agent is already processing a task.';
/** The backend may report a failure before it has recorded it. */
const LOOK_AGAIN_MS = 300;

export async function afterEnd(task: RecordedTask, data: unknown): Promise<void> {
  const { taskId, projectId } = task;
  const ended = task.transcript.task;
  // The search starts before the claim but is awaited after recordEnd, so it doesn't hold up the
  // history. The report and the uploads wait for it.
  const files = findOutputFiles(task);
  if (!(await claimForTask(taskId, 'end'))) return;
  const text = endStepText(data);
  recordEnd(task, ended, text);
  await files;
  await reportExecutionStatus(task, isStoppedSummary(text) ? 'cancelled' : 'completed');
  await uploadFilesOfTask(taskId, projectId, ended);
  await uploadTaskLog(taskId);
}

export async function afterFailure(
  task: RecordedTask,
  message: string,
  isRetryable: boolean,
): Promise<void> {
  const { taskId, projectId } = task;
  const { tokens, sessionMode } = task.transcript.task;
  // Comes before the claim, so screens refresh even if the task's end has been claimed already.
  if (isRetryable) {
    notifyDurableRunStatusChanged(projectId);
    setTimeout(() => notifyDurableRunStatusChanged(projectId), LOOK_AGAIN_MS);
  }
  if (!(await claimForTask(taskId, 'end'))) return;
  const reason = message || translate('chat.request-processing-error');
  const isBusy = reason === BUSY;
  // The update carries the tokens alone, so a failed task keeps the status that its history record
  // has.
  if (!isBusy && tokens > 0) updateHistory(taskId, { tokens });
  void uploadTaskLog(taskId);
  trackTaskFailed({
    error_type: classifyRunError(reason),
    is_project_busy: isBusy,
    session_mode: sessionMode,
  });
  // Not awaited, like the log: a report that takes long, or never settles, must not hold back the
  // deletion below.
  void reportExecutionStatus(task, 'failed', reason);
  if (isBusy) return;
  // This ends whatever the session is doing, so it must not wait until the next task has begun.
  await localDelete(at('/chat/{projectId}', { projectId })).catch((error) =>
    console.log('Task may not exist on backend:', error),
  );
}

/**
 * Gives a stopped task the status 'ongoing' and any other 'completed'. Failed subtasks don't
 * change that status; they are told in ended_with_failure beside it. The text of the end, if there
 * is one, replaces the summary from the plan.
 */
function recordEnd(recorded: RecordedTask, task: ChatTask, text: string): void {
  const { projectId, taskId } = recorded;
  const isStopped = isStoppedSummary(text);
  const hasFailure = hasTaskFailed(task) || hasSubtask(task, 'failed');
  saveSummary(recorded, {
    ...(text && { summary: text }),
    status: isStopped ? HISTORY_STATUS_ONGOING : HISTORY_STATUS_COMPLETED,
    ...(hasFailure && { ended_with_failure: true }),
  });

  const projectName = getProjects().getProjectById(projectId)?.name ?? '';
  // The duration counts from the task's creation, so it includes the time in which a plan waited
  // for the user. It is rounded: 90,400 ms become 90 seconds.
  const outcome = {
    session_mode: task.sessionMode,
    agent_count: task.taskAssigning.length,
    has_mcp: hasMcpTools(ownWorkers()),
    duration_seconds: Math.round((Date.now() - task.createdAt) / 1000),
    tokens: task.tokens,
    task_category: classifyTaskCategory(`${projectName} ${task.summaryTask}`),
  };
  if (isStopped) trackTaskStopped({ stop_reason: 'user_requested', ...outcome });
  else trackTaskCompleted(outcome);

  const { snapshotsTemp = [] } = recorded.chat.getState().tasks[taskId] ?? {};
  // The snapshots are sent independently, so one that fails is logged and the others still go out.
  for (const snapshot of snapshotsTemp) {
    cloudPost('/api/v1/chat/snapshots', snapshot).catch((error) =>
      console.error('Failed to keep a browser snapshot:', error),
    );
  }
}

/** Sends the log of the user's own run to the cloud. Failures are only logged. */
export async function uploadTaskLog(taskId: string): Promise<void> {
  // Reading the host and the account happens inside the try as well, so callers may leave the
  // promise unawaited. Outside the desktop app, or without an account, it returns quietly.
  try {
    const { desktopApi } = getHost();
    const { email, token } = getAuthStore();
    if (!desktopApi || !email || !token) return;
    await desktopApi.uploadLog(email, taskId, getCloudBaseUrl(), token);
  } catch (error) {
    console.error('Failed to upload log:', error);
  }
}
