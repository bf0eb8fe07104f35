/*
 * Supplies the callbacks with which an event stream client drives a run, live or played back.
 * Opening settles the admission, messages go to the intake, and an error either lets the client
 * try again by returning or stops it by throwing. The time of the first loss is kept on the run,
 * so that it spans several attempts. Whichever way the stream ends, the run gives up its place
 * among the open streams.
 */
import type { EventStreamOptions } from '#page/foundation/requests/event-stream.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { runEventIngressRegistry } from '../../events/index.ts';
import { reportExecutionStatus } from '../reporting/execution-report.ts';
import { endUnstartedTask } from '../task/end-task.ts';
import { findPlanMessage } from '../task/plan-confirmation.ts';
import { agentMessage, failureMessage } from '../task/task.ts';
import { AdmissionError, requireEventStream } from './admission-error.ts';
import { type RunStream, releaseStream, taskOf, updateTaskOf } from './run-stream.ts';
import { takeMessage } from './stream-intake.ts';

/** A task that hasn't started after this time is given up, because the user has no way to stop it. */
const GIVE_UP_AFTER_MS = 60_000;

const LOST_CONNECTION =
  /Failed to fetch|ECONNREFUSED|NetworkError|ERR_NETWORK_CHANGED|ERR_INTERNET_DISCONNECTED/;

type Handlers = Required<Pick<EventStreamOptions, 'onopen' | 'onmessage' | 'onerror' | 'onclose'>>;

export function streamHandlers(run: RunStream): Handlers {
  const origin = run.store;

  return {
    async onopen(response) {
      console.log('open');
      await requireEventStream(response);
      // Each outage is timed by itself. Without this, a loss at 0 seconds that was repaired at 5
      // would make another at 70 seconds look hopeless at once.
      run.lostSince = undefined;
      run.admission.resolve();
      if (!run.type && run.projectId) {
        runEventIngressRegistry.ensureLocal(run.projectId, run.taskId);
      }
      const { activeTaskId, updateTask } = origin.getState();
      // Done after the response was accepted, so a refused request leaves the attachments in
      // place.
      if (activeTaskId) updateTask(activeTaskId, { attaches: [] });
    },

    onmessage(message) {
      // An exception would make the client repeat the whole request.
      takeMessage(run, message).catch((error) =>
        console.error(`Failed to handle a message for task ${run.taskId}:`, error),
      );
    },

    onerror(error) {
      console.error('[fetchEventSource] Error:', error);
      const status = taskOf(run)?.status;
      // An undefined status means that the task was removed. Neither case may be requested again.
      if (status === undefined || status === 'finished') {
        console.log(
          `[fetchEventSource] Task ${run.taskId} already finished, stopping retry to avoid duplicate execution`,
        );
        releaseStream(run);
        throw error;
      }
      if (isLostConnection(error)) {
        // Set by the first failure and kept by the following ones, so the limit counts from the
        // start of the outage and not from the latest attempt.
        run.lostSince ??= Date.now();
        const isHopeless = Date.now() - run.lostSince > GIVE_UP_AFTER_MS;
        // A task that is running or waiting for the user is retried even after 60 seconds.
        // Returning without throwing is what makes the client connect again.
        if (!isHopeless || !isWaitingForSteps(run)) {
          console.warn('[fetchEventSource] Connection error detected, will retry automatically...');
          return;
        }
      }
      run.admission.reject(error);
      if (isLostConnection(error)) endUnanswered(run, translate('chat.backend-not-ready'));
      // After a restart the backend has no runs. A task that was already answered doesn't need one.
      else if (!taskOf(run)?.hasWaitConfirm) endRefused(run, error);
      void reportExecutionStatus(run.store, run.projectId, run.taskId, 'cancelled');
      console.error('[fetchEventSource] Fatal error, stopping connection:', error);
      releaseStream(run);
      throw error;
    },

    onclose() {
      console.log('SSE connection closed');
      // A run with a type is finished once its stream closes. Otherwise a task is ended here just
      // when it is still waiting for its first steps, and one that is already running keeps its
      // status.
      if (run.type) {
        updateTaskOf(run, { isPending: false, status: 'finished' });
      } else if (isWaitingForSteps(run)) {
        endUnanswered(run, translate('chat.run-no-final-response'));
      }
      releaseStream(run);
    },
  };
}

function isLostConnection(error: unknown): boolean {
  // Some network failures arrive as plain errors, so the text is checked too: "connect
  // ECONNREFUSED" counts as lost. A thrown value without a message is tested as an empty string.
  return error instanceof TypeError || LOST_CONNECTION.test((error as Error)?.message ?? '');
}

/** The user can't stop a task that is neither running nor waiting for them. */
function isWaitingForSteps(run: RunStream): boolean {
  const task = taskOf(run);
  // For a removed task the status is undefined, so the answer is false and nothing is written to
  // it.
  return task?.status === 'pending' && !task.hasWaitConfirm && !findPlanMessage(task);
}

function endUnanswered({ store, taskId }: RunStream, notice: string): void {
  store.getState().addMessage(taskId, failureMessage(notice));
  endUnstartedTask(store, taskId);
}

function endRefused({ store, taskId, type }: RunStream, error: unknown): void {
  const refusal = error instanceof AdmissionError ? error : undefined;
  const reason = refusal?.userMessage?.trim() || (error as Error)?.message?.trim();
  const message = reason || translate('chat.task-admission-failed');
  // Codes that begin with "continuation_" ask the user for something, so their text is shown as an
  // ordinary agent message and not as a failure.
  const notice = refusal?.needsInput
    ? agentMessage(translate('chat.control-input-required-message', { message }))
    : failureMessage(translate('chat.error-message', { message }));
  store.getState().updateTask(taskId, ({ messages }) => {
    // The same refusal may arrive again after another attempt, and its notice should appear once.
    const isShown = messages.some(
      ({ role, content }) => role === 'agent' && content === notice.content,
    );
    return isShown ? {} : { messages: [...messages, notice] };
  });
  // A playback can still fall back to another source.
  if (type) return;
  endUnstartedTask(store, taskId);
  // The backend was interrupted, and only the user can resume the run.
  if (refusal?.code === 'continuation_resume_required') {
    store.getState().updateTask(taskId, { durableRunStatus: 'interrupted' });
  }
}
