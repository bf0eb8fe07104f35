/*
 * Takes a task from the user's message to a stream from the backend. startTask places and records
 * the task, then carryOut waits for the backend, assembles the request and opens the stream. The
 * user can end the task during each wait, so isStillWanted is asked again before the next step
 * with an effect. A failure ends the task with a text, except where the session is busy.
 */
import type { SessionMode } from '#api/backend.ts';
import { inTurn } from '#page/foundation/in-turn.ts';
import { waitForLocalBackend } from '#page/foundation/requests/backend-health.ts';
import { localPost } from '#page/foundation/requests/local-backend.ts';
import { at } from '#page/foundation/requests/paths.ts';
import { reasonOf } from '#page/foundation/requests/service-response.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import {
  trackFeatureUsed,
  trackTaskFailed,
  trackTaskSubmitted,
} from '#page/foundation/usage-events.ts';
import type { TaskStart } from '../chat-state.ts';
import { getProjects } from '../neighbours.ts';
import { isForBusySession } from '../stream/admission-error.ts';
import { openStream, untilAdmitted } from '../stream/open-stream.ts';
import { isStillWanted, prepareStream, type RunStream } from '../stream/run-stream.ts';
import { endUnstartedTask } from '../task/end-task.ts';
import { beginTask, findRecorded, showTask } from '../task/recorded-tasks.ts';
import { changeTaskRecord, getTaskRecord } from '../transcript/task-records.ts';
import { assembleRun } from './run-request.ts';
import { hasMcpTools, ownWorkers } from './run-workers.ts';

const BACKEND_WAIT_MS = 60_000;

/** By task, the sessions where one is on its way to the backend. */
const beginning = new Map<string, string>();

/**
 * Several tasks of one session may be on their way at once; the Set names that session once.
 */
export function sessionsThatBegin(): string[] {
  return [...new Set(beginning.values())];
}

export async function startTask(taskId: string, start: TaskStart): Promise<void> {
  const { projectId, resumeRequestId } = start;
  if (!projectId) throw new Error(translate('chat.no-active-session'));
  // A new run gets a new task; an interrupted one continues in its own.
  const ownTaskId = resumeRequestId || start.preserveTaskId ? taskId : undefined;
  const placed = getProjects().appendInitChatStore(projectId, ownTaskId);
  if (!placed) throw new Error(translate('chat.selected-session-unavailable'));
  const sessionMode = settleSessionMode(projectId, start.sessionMode);
  // Counted before the backend is known to be ready, so starts that fail later are included.
  trackStart(start, sessionMode);
  const run = prepareStream(placed.chatStore, placed.taskId, start, { projectId, sessionMode });
  // The record has to exist before the stream opens, and a failure to write it stops the start
  // here.
  await recordTask(run);
  beginning.set(run.taskId, projectId);
  // Another tab that finds the task on disk waits for this one.
  await inTurn(beginningOf(run.taskId), async () => {
    try {
      await carryOut(run);
    } finally {
      // In `finally`, because a session left in the map after a failure would count as beginning
      // for as long as the page lives.
      beginning.delete(run.taskId);
      // Whether it was begun or refused, a reload needn't repeat it.
      if (resumeRequestId) await changeTaskRecord(run.taskId, { resumeRequestId: undefined });
    }
  });
}

/**
 * The name of the turn in which a task begins. Whoever wants to wait for the task must build it
 * with this function.
 */
export function beginningOf(taskId: string): string {
  return `quelix:begin:${taskId}`;
}

async function carryOut(run: RunStream): Promise<void> {
  const { start, sessionMode } = run;
  const { resumeRequestId } = start;
  const isReady = await waitForLocalBackend(BACKEND_WAIT_MS);
  // The user may have ended the session or the task meanwhile.
  if (!isStillWanted(run)) return;
  // The task ends with a failure text either way, but only a caller that waits for admission gets
  // an error as well.
  if (!isReady) {
    trackTaskFailed({ error_type: 'backend_unavailable', session_mode: sessionMode });
    const text = translate('chat.backend-not-ready');
    endUnstartedTask(run.taskId, { text, isFailure: true });
    if (start.awaitAdmission) throw new Error(text);
    return;
  }

  try {
    const body = await assembleRun(run);
    if (!isStillWanted(run)) return;
    if (resumeRequestId) {
      const resumption = { request_id: resumeRequestId, reason: 'explicit_resume' };
      // The backend must accept the resumption before the stream opens; if it refuses, the catch
      // below ends the task.
      await localPost(at('/runs/{runId}/resume', { runId: run.taskId }), resumption);
      if (!isStillWanted(run)) return;
      takeUpAgain(run);
    }
    const ended = openStream(run, body);
    // Here startTask returns before the backend has admitted the run, so a later rejection needs
    // its own handler and is only logged.
    if (!start.awaitAdmission && !resumeRequestId) {
      ended.catch((error) => console.error(`SSE admission failed for task ${run.taskId}:`, error));
      return;
    }
    await untilAdmitted(run, ended);
  } catch (error) {
    const reason = reasonOf(error, translate('chat.task-admission-failed'));
    const text = translate('chat.error-message', { message: reason });
    // An error for a busy session leaves the task as it is, but the caller still gets the error.
    if (!isForBusySession(error)) endUnstartedTask(run.taskId, { text, isFailure: true });
    throw error;
  }
}

function trackStart({ executionId }: TaskStart, mode: SessionMode): void {
  const workers = ownWorkers();
  trackTaskSubmitted({
    session_mode: mode,
    task_source: executionId ? 'trigger' : 'user',
    agent_count: workers.length,
    has_mcp: hasMcpTools(workers),
  });
  if (mode === 'workforce') trackFeatureUsed('multi_agent', { session_mode: mode });
}

/** Writes down what the user asked for, or that an interrupted task goes on. */
function recordTask({ chat, taskId, start, projectId, sessionMode }: RunStream): Promise<void> {
  const { question = '', attaches = [], executionId, historyId, resumeRequestId } = start;
  const known = resumeRequestId ? getTaskRecord(taskId) : undefined;
  // The order of the spreads matters. The known record replaces the defaults above it, so a
  // resumed task keeps its question, attachments and answers. The fields below it then win, which
  // clears the old stop, notice and pause.
  return beginTask(chat, {
    createdAt: start.createdAt ?? Date.now(),
    question,
    attaches: [...attaches],
    answers: [],
    ...known,
    taskId,
    projectId,
    sessionMode,
    ...(executionId && { executionId }),
    ...(historyId && { historyId }),
    resumeRequestId,
    stoppedAt: undefined,
    notice: undefined,
    pause: undefined,
    // It ends once more, but the session has its name.
    done: known?.done?.filter((deed) => deed !== 'end'),
  });
}

/** The journal will contain this step too. */
function takeUpAgain({ taskId }: RunStream): void {
  // Without a recorded task there is nothing to mark or show, and the stream opens all the same.
  const task = findRecorded(taskId);
  task?.transcript.takeLive('attempt:begun', {});
  if (task) showTask(task);
}

/** A session without a mode adopts that of its first task. */
function settleSessionMode(projectId: string, wanted: SessionMode | undefined): SessionMode {
  // A wanted mode holds for this run only once the session has one: a 'workforce' session asked
  // for 'single-agent' runs so, but stays 'workforce'.
  const { getProjectById, updateProject } = getProjects();
  const settled = getProjectById(projectId)?.mode;
  const mode = wanted ?? settled ?? 'single-agent';
  if (!settled) updateProject(projectId, { mode });
  return mode;
}
