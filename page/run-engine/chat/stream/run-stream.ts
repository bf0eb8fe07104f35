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

/** A stream of steps, and the task that it feeds now: one stream carries one task after the other. */
export interface RunStream {
  store: ChatStore;
  taskId: string;
  /** How it was started. */
  readonly start: TaskStart;
  /** Absent for a run of this page. */
  readonly type?: PlaybackType;
  /** It plays back the journal of this computer's backend. */
  readonly isJournal: boolean;
  readonly projectId?: string;
  readonly sessionMode: SessionMode;

  language: string;
  spaceId?: string;
  model: RunModel;
  /** The cloud's record of the task that it feeds now. */
  history: Promise<string | undefined>;
  /** What the agents' browser showed, for playbacks. */
  snapshots: StoredSnapshot[];

  /** Until its first "confirmed", which is about the task that it began with. */
  isFirstConfirmDue: boolean;
  cursor: RunCursor;
  seenEvents: DurableReplayState;
  /** Journal events that became steps. */
  stepCount: number;
  /** Epoch milliseconds of a playback's steps. */
  firstStepAt?: number;
  lastStepAt?: number;

  /** How to end it; it stands among `taskStreams` while its task is on. */
  entry: TaskStream;
  /** Since when the backend hasn't answered. */
  lostSince?: number;
  admission: Signal;
  caughtUp: Signal;
  /** A playback that has caught up with its run, and goes on with it. */
  isFollowing: boolean;
}

/** Where a stream is in its run. */
export interface RunCursor {
  runId: string;
  /** Of this stream within this run. */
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

/** Whether nobody has ended the task while its start was waiting for something. */
export function isStillWanted(run: RunStream): boolean {
  const task = taskOf(run);
  return task !== undefined && task.status !== 'finished';
}

export function updateTaskOf({ store, taskId }: RunStream, change: TaskChange): void {
  store.getState().updateTask(taskId, change);
}

/** From now on the steps go to another task, which can end the stream as the first one could. */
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

/** Whether its steps happen now: also those of a run that was begun before the page was loaded. */
export function isLive({ type, isFollowing }: RunStream): boolean {
  return !type || isFollowing;
}

/**
 * An agent is at work: the user can pause and stop it. A plan's start says so by itself, but not every
 * run has a plan, and one that is taken up again doesn't start it anew.
 */
export function showWork(run: RunStream): void {
  if (!isLive(run)) return;
  updateTaskOf(run, (task) =>
    task.status === 'pending' && getTaskPhase(task) !== 'confirm'
      ? { status: 'running', taskTime: task.taskTime || Date.now() }
      : {},
  );
}

/** Nobody waits for the cloud's record; what is over is in it already. */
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
  // Not every start waits for it.
  promise.catch(() => {});
  return { promise, resolve, reject };
}
