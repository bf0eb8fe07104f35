import type { EventStreamOptions } from '#page/foundation/requests/event-stream.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { runEventIngressRegistry } from '../../events/index.ts';
import { findPlanMessage } from '../task/plan-confirmation.ts';
import { stopPending } from '../task/stop-task.ts';
import { agentMessage, failureMessage } from '../task/task.ts';
import { reportExecutionStatus } from '../trigger-report.ts';
import { AdmissionError, requireEventStream } from './admission-error.ts';
import { type RunStream, releaseStream, taskOf, updateTaskOf } from './run-stream.ts';
import { takeMessage } from './stream-intake.ts';

/** After that a task that never began to run is given back to the user, who can't stop it. */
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
      run.lostSince = undefined;
      run.admission.resolve();
      if (!run.type && run.projectId) {
        runEventIngressRegistry.ensureLocal(run.projectId, run.taskId);
      }
      const { activeTaskId, updateTask } = origin.getState();
      if (activeTaskId) updateTask(activeTaskId, { attaches: [] });
    },

    onmessage(message) {
      // A failure must not leave here: the client would send the whole request once more.
      takeMessage(run, message).catch((error) =>
        console.error(`Failed to handle a message for task ${run.taskId}:`, error),
      );
    },

    onerror(error) {
      console.error('[fetchEventSource] Error:', error);
      const status = taskOf(run)?.status;
      if (status === undefined || status === 'finished') {
        console.log(
          `[fetchEventSource] Task ${run.taskId} already finished, stopping retry to avoid duplicate execution`,
        );
        releaseStream(run);
        throw error;
      }
      if (isLostConnection(error)) {
        run.lostSince ??= Date.now();
        const isHopeless = Date.now() - run.lostSince > GIVE_UP_AFTER_MS;
        if (!isHopeless || !isWaitingForSteps(run)) {
          console.warn('[fetchEventSource] Connection error detected, will retry automatically...');
          return;
        }
      }
      run.admission.reject(error);
      if (isLostConnection(error)) endUnanswered(run, translate('chat.backend-not-ready'));
      // A backend that was started anew knows no run any more; one that has answered needs none.
      else if (!taskOf(run)?.hasWaitConfirm) endRefused(run, error);
      void reportExecutionStatus(run.store, run.projectId, run.taskId, 'cancelled');
      console.error('[fetchEventSource] Fatal error, stopping connection:', error);
      releaseStream(run);
      throw error;
    },

    onclose() {
      console.log('SSE connection closed');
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
  return error instanceof TypeError || LOST_CONNECTION.test((error as Error)?.message ?? '');
}

/** No control stops a task that is neither running nor waiting for the user. */
function isWaitingForSteps(run: RunStream): boolean {
  const task = taskOf(run);
  return task?.status === 'pending' && !task.hasWaitConfirm && !findPlanMessage(task);
}

function endUnanswered({ store, taskId }: RunStream, notice: string): void {
  store.getState().addMessage(taskId, failureMessage(notice));
  stopPending(store, taskId);
}

function endRefused({ store, taskId, type }: RunStream, error: unknown): void {
  const refusal = error instanceof AdmissionError ? error : undefined;
  const reason = refusal?.userMessage?.trim() || (error as Error)?.message?.trim();
  const message = reason || translate('chat.task-admission-failed');
  const notice = refusal?.needsInput
    ? agentMessage(translate('chat.control-input-required-message', { message }))
    : failureMessage(translate('chat.error-message', { message }));
  store.getState().updateTask(taskId, ({ messages }) => {
    const isTold = messages.some(
      ({ role, content }) => role === 'agent' && content === notice.content,
    );
    return isTold ? {} : { messages: [...messages, notice] };
  });
  // A playback may still come from another source.
  if (type) return;
  stopPending(store, taskId);
  // The backend was away meanwhile: only the user can let the run go on.
  if (refusal?.code === 'continuation_resume_required') {
    store.getState().updateTask(taskId, { durableRunStatus: 'interrupted' });
  }
}
