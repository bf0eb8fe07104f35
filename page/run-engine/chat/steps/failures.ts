/*
 * Handles the two ways a run can break off. An error finishes the task, closes its subtasks as
 * failed, reports the failure and may delete the backend's chat. A context that is too long only
 * pauses the task and shows a lasting notice. Both upload the task log without waiting for it.
 */
import { localDelete } from '#page/foundation/requests/local-backend.ts';
import { at } from '#page/foundation/requests/paths.ts';
import { i18n, translate } from '#page/foundation/texts/translation.ts';
import { trackTaskFailed } from '#page/foundation/usage-events.ts';
import { taskElapsedMs } from '../../events/index.ts';
import { getNotices } from '../neighbours.ts';
import { reportExecutionStatus } from '../reporting/execution-report.ts';
import { notifyDurableRunStatusChanged } from '../reporting/run-status-event.ts';
import { uploadTaskLog } from '../reporting/task-log-upload.ts';
import { classifyRunError } from '../reporting/usage-categories.ts';
import { taskOf, updateHistory, updateTaskOf } from '../stream/run-stream.ts';
import { closeSubtasks } from '../task/subtasks.ts';
import { failureMessage } from '../task/task.ts';
import type { StepHandlers } from './step-handler.ts';

/** The backend's message when another run of the session is active, whose chat must be kept. */
const BUSY = 'Single Agent is already processing a task.';
/**
 * Shown in the notice when the step doesn't give the limit.
 */
const DEFAULT_MAX_LENGTH = 100_000;
/** The backend may report a failure before it has recorded it. */
const LOOK_AGAIN_MS = 300;

export const failureSteps: StepHandlers<'error' | 'context_too_long'> = {
  async error(run, { message, retryable }, { data }) {
    const { store, taskId, projectId, type } = run;
    // The reason comes from the message field, then from plain text data, and last from a
    // translated general text, so the user sees some reason in each case.
    const given = message || (typeof data === 'string' ? data : '');
    const reason = given || translate('chat.request-processing-error');
    const isBusy = reason === BUSY;
    updateTaskOf(run, (task) => ({
      ...closeSubtasks(task, 'failed'),
      elapsed: taskElapsedMs(task),
      taskTime: 0,
      durableRunStatus: 'failed',
      activeAsk: '',
      askList: [],
      status: 'finished',
      isPending: false,
      messages: [
        ...task.messages,
        failureMessage(translate('chat.error-message', { message: reason })),
      ],
    }));

    const { tokens = 0, sessionMode } = taskOf(run) ?? {};
    // A busy error concerns a second request, so the history record of the session isn't changed
    // for it.
    if (!isBusy && tokens > 0) updateHistory(run, { tokens });
    void uploadTaskLog(taskId, type);
    // Playing back an old failure must not count as a new one.
    if (!type) {
      trackTaskFailed({
        error_type: classifyRunError(reason),
        is_project_busy: isBusy,
        session_mode: sessionMode,
      });
    }
    // Listeners are told at once and again after 300 ms, when the backend has had time to record
    // the failure.
    if (retryable === true && projectId) {
      notifyDurableRunStatusChanged(projectId);
      setTimeout(() => notifyDurableRunStatusChanged(projectId), LOOK_AGAIN_MS);
    }
    await reportExecutionStatus(store, projectId, taskId, 'failed', reason);
    // Playbacks have no chat to delete, and a busy session's chat belongs to the run that is still
    // working.
    if (type || isBusy || !projectId) return;
    // The chat may never have been created, so a failed delete is logged and doesn't reject the
    // handler.
    await localDelete(at('/chat/{projectId}', { projectId })).catch((error) =>
      console.log('Task may not exist on backend:', error),
    );
  },

  context_too_long(run, data) {
    console.error('Context too long:', data);
    const { current_length = 0, max_length = DEFAULT_MAX_LENGTH } = data;
    const notices = getNotices();
    // Clears the notices on screen first, so that repeated steps don't pile up notices that stay
    // until the user closes them.
    notices.dismiss();
    notices.error(
      translate('chat.context-limit-exceeded', {
        currentLength: current_length.toLocaleString(i18n.language),
        maxLength: max_length.toLocaleString(i18n.language),
      }),
      { duration: Number.POSITIVE_INFINITY, closeButton: true },
    );
    updateTaskOf(run, { isContextExceeded: true, status: 'pause' });
    void uploadTaskLog(run.taskId, run.type);
  },
};
