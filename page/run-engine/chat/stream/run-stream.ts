import type { SessionMode } from '#api/backend.ts';
import type { HistoryChange, StoredSnapshot } from '#api/cloud.ts';
import { uniqueId } from '#page/foundation/ids.ts';
import { cloudPut } from '#page/foundation/requests/cloud.ts';
import { at } from '#page/foundation/requests/paths.ts';
import type { ChatStore, PlaybackType, TaskChange, TaskStart } from '../chat-state.ts';
import { EMPTY_MODEL, type RunModel } from '../start/run-model.ts';
import { getTaskPhase } from '../task/task-phase.ts';
import type { ChatTask } from '../task/task-types.ts';
import { createDurableReplayState, type DurableReplayState } from './journal-steps.ts';
import { type TaskStream, taskStreams } from './task-streams.ts';

/** A stream of steps and its current task. One stream serves several tasks, one after another. */
export interface RunStream {
  store: ChatStore;
  taskId: string;
  readonly start: TaskStart;
  /** Absent for a run of this page. */
  readonly type?: PlaybackType;
  /** Whether it plays back the journal of this computer's backend. */
  readonly isJournal: boolean;
  readonly projectId?: string;
  readonly sessionMode: SessionMode;

  language: string;
  spaceId?: string;
  model: RunModel;
  /** Id of the cloud's record of the current task. */
  history: Promise<string | undefined>;
  /** Pictures of the agents' browser, for playbacks. */
  snapshots: StoredSnapshot[];

  /** True until the first "confirmed" step, which belongs to the first task. */
  isFirstConfirmDue: boolean;
  cursor: RunCursor;
  seenEvents: DurableReplayState;
  /** Number of journal events that were converted to steps. */
  stepCount: number;
  /** When a playback's first and last steps happened, in epoch milliseconds. */
  firstStepAt?: number;
  lastStepAt?: number;

  /** Its entry in `taskStreams` while a task is running. */
  entry: TaskStream;
  /** When the connection was lost, in epoch milliseconds. */
  lostSince?: number;
  admission: Signal;
  caughtUp: Signal;
  /** Whether a playback has caught up with its run and now follows it. */
  isFollowing: boolean;
}

/** A stream's position in its run. */
export interface RunCursor {
  runId: string;
  /** Identifies this stream within the run. */
  sourceId: string;
  sequence: number;
}

function createRunCursor(runId: string): RunCursor {
  return { runId, sourceId: uniqueId(), sequence: 0 };
}

export function advanceRunCursor(cursor: RunCursor, runId = cursor.runId): RunCursor {
  const current = runId === cursor.runId ? cursor : createRunCursor(runId);
  return { ...current, sequence: current.sequence + 1 };
}

export function openRun(
  store: ChatStore,
  taskId: string,
  start: TaskStart,
  place: Pick<RunStream, 'projectId' | 'sessionMode'>,
): RunStream {
  const { type } = start;
  return {
    ...place,
    store,
    taskId,
    start,
    type,
    isJournal: type === 'replay' && start.replaySource === 'local_durable',
    language: 'en',
    model: EMPTY_MODEL,
    history: Promise.resolve(undefined),
    snapshots: [],
    isFirstConfirmDue: true,
    cursor: createRunCursor(taskId),
    seenEvents: createDurableReplayState(),
    stepCount: 0,
    entry: { controller: new AbortController(), live: !type, store },
    admission: createSignal(),
    caughtUp: createSignal(),
    isFollowing: false,
  };
}

export function taskOf({ store, taskId }: RunStream): ChatTask | undefined {
  return store.getState().tasks[taskId];
}

/** False if the task was ended while it was being started. */
export function isStillWanted(run: RunStream): boolean {
  const task = taskOf(run);
  return task !== undefined && task.status !== 'finished';
}

export function updateTaskOf({ store, taskId }: RunStream, change: TaskChange): void {
  store.getState().updateTask(taskId, change);
}

/** Makes another task the stream's current one. */
export function feedTask(run: RunStream, store: ChatStore, taskId: string): void {
  if (taskStreams.get(run.taskId) === run.entry) taskStreams.delete(run.taskId);
  run.store = store;
  run.taskId = taskId;
  run.cursor = createRunCursor(taskId);
  run.entry.store = store;
  taskStreams.set(taskId, run.entry);
}

export function releaseStream({ taskId, entry }: RunStream): void {
  if (taskStreams.get(taskId) === entry) taskStreams.delete(taskId);
}

/** Whether its steps are happening now, including those of a run started before the page was loaded. */
export function isLive({ type, isFollowing }: RunStream): boolean {
  return !type || isFollowing;
}

/**
 * Marks the task as running, so that the user can pause and stop it. Starting a plan does that too, but not
 * every run has a plan, and resumed runs don't start theirs again.
 */
export function showWork(run: RunStream): void {
  if (!isLive(run)) return;
  updateTaskOf(run, (task) =>
    task.status === 'pending' && getTaskPhase(task) !== 'confirm'
      ? { status: 'running', taskTime: task.taskTime || Date.now() }
      : {},
  );
}

/** Updates the cloud's record in the background. Playbacks are already recorded. */
export function updateHistory(run: RunStream, change: HistoryChange): void {
  if (!isLive(run)) return;
  run.history
    .then((historyId) => {
      if (historyId) return cloudPut(at('/api/v1/chat/history/{historyId}', { historyId }), change);
    })
    .catch((error) => console.error('History update failed:', error));
}

interface Signal {
  promise: Promise<void>;
  resolve(): void;
  reject(error: unknown): void;
}

function createSignal(): Signal {
  let resolve: Signal['resolve'] = () => {};
  let reject: Signal['reject'] = () => {};
  const promise = new Promise<void>((onResolve, onReject) => {
    resolve = onResolve;
    reject = onReject;
  });
  // Avoids an unhandled rejection if nobody waits for it.
  promise.catch(() => {});
  return { promise, resolve, reject };
}
