/*
 * Opens the event stream of a run, feeds its messages to the task, and settles the task if the
 * backend refuses or never answers. openStream registers the stream and starts carry, which lets
 * keepOpen call connect as often as needed. A caller that has to know whether the task was taken
 * passes the resulting promise to untilAdmitted. Both sides share the run and its entry, whose
 * controller stops everything.
 */
import type { ChatRunRequest } from '#api/backend.ts';
import { localEventStream } from '#page/foundation/requests/event-stream.ts';
import { isLostConnection } from '#page/foundation/requests/repeat-lost-request.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { runEventIngressRegistry } from '../../events/index.ts';
import { reportRun } from '../../reports.ts';
import { reportExecutionStatus } from '../reporting/execution-report.ts';
import { endUnstartedTask } from '../task/end-task.ts';
import { findRecorded } from '../task/recorded-tasks.ts';
import { AdmissionError, isForBusySession, requireEventStream } from './admission-error.ts';
import { keepOpen } from './reopen-lost-stream.ts';
import { type RunStream, releaseStream, startOver, taskOf } from './run-stream.ts';
import { takeMessage } from './stream-intake.ts';
import { closeTaskStream, keepSessionStream, taskStreams } from './task-streams.ts';

/** Returns a promise that settles when the stream ends. */
export function openStream(run: RunStream, body: ChatRunRequest): Promise<void> {
  const { taskId, entry, projectId } = run;
  // A task has one stream at a time, so an earlier one is closed before its place in the map is
  // taken.
  if (taskStreams.has(taskId)) closeTaskStream(taskId);
  taskStreams.set(taskId, entry);
  const ended = carry(run, body);
  keepSessionStream(projectId, entry, ended);
  return ended;
}

/** Waits until the backend has taken the task, and leaves the stream open. */
export async function untilAdmitted(run: RunStream, ended: Promise<void>): Promise<void> {
  const { taskId, entry } = run;
  const { controller } = entry;
  const admitted = new Promise<void>((resolve) => {
    // Has to be set before the stream opens, so this function must be called right after
    // openStream.
    run.onAdmitted = resolve;
  });
  // Once admitted has won the race, an error thrown here has no effect, so a stream that ends
  // normally later isn't a failure.
  const endedFirst = ended.then(() => {
    // It may have been closed on purpose.
    if (!controller.signal.aborted) throw new Error(translate('chat.run-stream-closed'));
  });
  try {
    await Promise.race([admitted, endedFirst]);
  } catch (error) {
    controller.abort();
    releaseStream(run);
    // Waits for carry to clean up before the caller sees the error and perhaps tries again. The
    // error of the stream itself is already in hand.
    await ended.catch(() => {});
    throw error;
  }
  ended.catch((error) => console.error(`SSE stream failed for task ${taskId}:`, error));
}

/** Carries the stream to its end, and ends a task that was refused or got no answer. */
async function carry(run: RunStream, body: ChatRunRequest): Promise<void> {
  const { entry, start, projectId, taskId } = run;
  try {
    const isAnswered = await keepOpen(run, (onOpen) => connect(run, body, onOpen));
    if (!isAnswered) endUnanswered(run, translate('chat.run-no-final-response'));
  } catch (error) {
    // Checked before anything ends the task, because a busy session is a reason to wait and not a
    // refusal.
    if (isForBusySession(error)) {
      // Whoever awaits the admission tries again.
      if (start.awaitAdmission || start.resumeRequestId) throw error;
      const { reviewHandoffIds = [] } = start;
      return await reportRun('taskMustWait', { projectId, taskId, reviewHandoffIds });
    }
    if (isLostConnection(error)) endUnanswered(run, translate('chat.backend-not-ready'));
    // After a restart the backend has no runs. A task that was already answered doesn't need one.
    else if (!taskOf(run)?.hasWaitConfirm) endRefused(run, error);
    const task = findRecorded(run.taskId);
    // A stream that had been opened counts as cancelled, and one that never was counts as failed,
    // with the reason.
    if (task && entry.isOpen) void reportExecutionStatus(task, 'cancelled');
    else if (task) void reportExecutionStatus(task, 'failed', (error as Error).message);
    throw error;
  } finally {
    releaseStream(run);
  }
}

async function connect(run: RunStream, body: ChatRunRequest, onOpen: () => void): Promise<void> {
  const { projectId, taskId, entry } = run;
  await localEventStream({
    url: '/chat',
    body,
    signal: entry.controller.signal,
    async onopen(response) {
      await requireEventStream(response);
      entry.isOpen = true;
      // Comes after the check of the response, so a refusal leaves the task's steps untouched, and
      // before any message is taken, because the stream repeats them from the beginning.
      startOver(run);
      onOpen();
      run.onAdmitted?.();
      runEventIngressRegistry.ensureLocal(projectId, taskId);
    },
    onmessage(message) {
      try {
        takeMessage(run, message);
      } catch (error) {
        console.error(`Failed to handle a message for task ${run.taskId}:`, error);
      }
    },
    onerror(error) {
      // Passed on so that keepOpen decides whether to connect again.
      throw error;
    },
  });
}

function endUnanswered(run: RunStream, text: string): void {
  const task = taskOf(run);
  // A finished task, or one that already has its answer, must not get a failure notice.
  if (task?.status === 'finished' || task?.hasWaitConfirm) return;
  endUnstartedTask(run.taskId, { text, isFailure: true });
}

function endRefused({ taskId }: RunStream, error: unknown): void {
  const refusal = error instanceof AdmissionError ? error : undefined;
  // Blank text counts as missing: a user message of two spaces gives way to the error's own
  // message, and then to the general text.
  const reason = refusal?.userMessage?.trim() || (error as Error)?.message?.trim();
  const message = reason || translate('chat.task-admission-failed');
  const notice = refusal?.needsInput
    ? { text: translate('chat.control-input-required-message', { message }), isFailure: false }
    : { text: translate('chat.error-message', { message }), isFailure: true };
  endUnstartedTask(taskId, notice);
}
