import type { ChatRunRequest } from '#api/backend.ts';
import type { RunStatus } from '#api/run-stream.ts';
import { localEventStream } from '#page/foundation/requests/event-stream.ts';
import { isLostConnection } from '#page/foundation/requests/repeat-lost-request.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { fetchProjectRuns, runEventIngressRegistry } from '../../events/index.ts';
import { reportExecutionStatus } from '../reporting/execution-report.ts';
import { endUnstartedTask } from '../task/end-task.ts';
import { findRecorded } from '../task/recorded-tasks.ts';
import { findPlan } from '../transcript/folds/plan.ts';
import { AdmissionError, requireEventStream } from './admission-error.ts';
import { type RunStream, releaseStream, startOver, taskOf } from './run-stream.ts';
import { takeMessage } from './stream-intake.ts';
import { closeTaskStream, keepSessionStream, taskStreams } from './task-streams.ts';

/** A task that hasn't started after this time is given up, because the user has no way to stop it. */
const GIVE_UP_AFTER_MS = 60_000;
const RETRY_MS = 1000;

const WAITING_TO_GO_ON: readonly RunStatus[] = ['interrupted', 'pending'];

/** Returns a promise that settles when the stream ends. */
export function openStream(run: RunStream, body: ChatRunRequest): Promise<void> {
  const { taskId, entry, projectId } = run;
  if (taskStreams.has(taskId)) closeTaskStream(taskId);
  taskStreams.set(taskId, entry);
  const ended = carry(run, body);
  keepSessionStream(projectId, entry, ended);
  return ended;
}

/** Waits for the milestone and leaves the stream open. Rejects if the stream ends first. */
export async function waitForStream(
  run: RunStream,
  ended: Promise<void>,
  milestone: Promise<void>,
  closedFirst: string,
): Promise<void> {
  const { taskId, entry } = run;
  const { controller } = entry;
  const endedFirst = ended.then(() => {
    // It may have been closed on purpose.
    if (!controller.signal.aborted) throw new Error(closedFirst);
  });
  try {
    await Promise.race([milestone, endedFirst]);
  } catch (error) {
    controller.abort();
    releaseStream(run);
    await ended.catch(() => {});
    throw error;
  }
  ended.catch((error) => console.error(`SSE stream failed for task ${taskId}:`, error));
}

/** Keeps the stream open until the backend has ended it, or the rest can be read from the run's journal. */
async function carry(run: RunStream, body: ChatRunRequest): Promise<void> {
  const { entry } = run;
  const { signal } = entry.controller;
  let lostSince: number | undefined;
  try {
    while (!signal.aborted) {
      try {
        // If a run that has already begun were requested again, it might start twice or be refused.
        if (lostSince && (await hasBegun(run))) return followJournal(run);
        await connect(run, body, () => {
          lostSince = undefined;
        });
        if (signal.aborted || isOver(run)) return;
        if (await hasBegun(run)) return followJournal(run);
        endUnanswered(run, translate('chat.run-no-final-response'));
        return;
      } catch (error) {
        if (signal.aborted || isOver(run)) return;
        if (!isLostConnection(error)) throw error;
        lostSince ??= Date.now();
        const isHopeless = Date.now() - lostSince > GIVE_UP_AFTER_MS;
        if (isHopeless && isWaitingForSteps(run)) throw error;
        console.warn(`The stream of task ${run.taskId} was lost:`, error);
      }
      await new Promise((resolve) => setTimeout(resolve, RETRY_MS));
    }
  } catch (error) {
    run.admission.reject(error);
    if (isLostConnection(error)) endUnanswered(run, translate('chat.backend-not-ready'));
    // After a restart the backend has no runs. A task that was already answered doesn't need one.
    else if (!taskOf(run)?.hasWaitConfirm) endRefused(run, error);
    const task = findRecorded(run.taskId);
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
      startOver(run);
      onOpen();
      run.admission.resolve();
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
      throw error;
    },
  });
}

/**
 * Fails only while the backend is unreachable. If it has no list of runs, the run is simply requested again.
 */
async function hasBegun(given: RunStream): Promise<boolean> {
  const { projectId, taskId } = given;
  const { runs } = await fetchProjectRuns(projectId).catch((error) => {
    if (isLostConnection(error)) throw error;
    return { runs: [] };
  });
  const run = Array.isArray(runs) ? runs.find(({ run_id }) => run_id === taskId) : undefined;
  // A resumed run was in the list all along, and continues only once its stream has been requested.
  return run !== undefined && !(isResuming(given) && WAITING_TO_GO_ON.includes(run.status));
}

/** Whether nothing is left to wait for. A removed task must not be requested again either. */
function isOver(run: RunStream): boolean {
  const task = taskOf(run);
  return !task || (task.status === 'finished' && !isResuming(run));
}

/** Until its next attempt begins, the task may look as the last one left it. */
function isResuming({ taskId, resumedTaskId, entry }: RunStream): boolean {
  return taskId === resumedTaskId && !entry.isOpen;
}

function followJournal(run: RunStream): void {
  run.admission.resolve();
  runEventIngressRegistry.ensureLocal(run.projectId, run.taskId, { reconnect: true });
}

/** The user can't stop a task that is neither running nor waiting for them. */
function isWaitingForSteps(run: RunStream): boolean {
  const task = taskOf(run);
  return task?.status === 'pending' && !task.hasWaitConfirm && !findPlan(task);
}

function endUnanswered(run: RunStream, text: string): void {
  const task = taskOf(run);
  if (task?.status === 'finished' || task?.hasWaitConfirm) return;
  endUnstartedTask(run.taskId, { text, isFailure: true });
}

function endRefused({ taskId }: RunStream, error: unknown): void {
  const refusal = error instanceof AdmissionError ? error : undefined;
  const reason = refusal?.userMessage?.trim() || (error as Error)?.message?.trim();
  const message = reason || translate('chat.task-admission-failed');
  const notice = refusal?.needsInput
    ? { text: translate('chat.control-input-required-message', { message }), isFailure: false }
    : { text: translate('chat.error-message', { message }), isFailure: true };
  endUnstartedTask(taskId, notice);
}
