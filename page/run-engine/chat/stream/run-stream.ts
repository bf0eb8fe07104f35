import type { SessionMode } from '#api/backend.ts';
import type { ChatStore, TaskStart } from '../chat-state.ts';
import { findRecorded } from '../task/recorded-tasks.ts';
import type { ChatTask } from '../task/task-types.ts';
import { getTaskRecord } from '../transcript/task-records.ts';
import { type TaskStream, taskStreams } from './task-streams.ts';

/** A stream of steps and its current task. One stream serves several tasks, one after another. */
export interface RunStream {
  readonly projectId: string;
  readonly start: TaskStart;
  readonly sessionMode: SessionMode;
  readonly chat: ChatStore;
  taskId: string;
  /** A task that was cut off before, and goes on in this stream. */
  readonly resumedTaskId?: string;

  /** The tasks that it has carried, oldest first. */
  readonly taskIds: Set<string>;
  /** Whether the next "confirmed" step belongs to the current task. */
  isConfirmDue: boolean;
  /** Its entry in `taskStreams` while a task is running. */
  entry: TaskStream;
  /** Called once the backend has taken the task. */
  onAdmitted?: () => void;
}

/** Nothing is sent until `openStream` is called. */
export function prepareStream(
  chat: ChatStore,
  taskId: string,
  start: TaskStart,
  place: Pick<RunStream, 'projectId' | 'sessionMode'>,
): RunStream {
  const run: RunStream = {
    ...place,
    chat,
    taskId,
    start,
    resumedTaskId: start.resumeRequestId && taskId,
    taskIds: new Set([taskId]),
    isConfirmDue: true,
    entry: { controller: new AbortController(), isIdle: () => isAnswered(taskOf(run)) },
  };
  return run;
}

function isAnswered(task: ChatTask | undefined): boolean {
  return task?.status === 'finished' || task?.messages.at(-1)?.step === 'wait_confirm';
}

export function taskOf({ taskId }: RunStream): ChatTask | undefined {
  return findRecorded(taskId)?.transcript.task;
}

/** False if the task was ended while it was being started. */
export function isStillWanted({ taskId }: RunStream): boolean {
  const record = getTaskRecord(taskId);
  return record !== undefined && !record.stoppedAt && !record.notice;
}

/** Makes another task the stream's current one. */
export function feedTask(run: RunStream, taskId: string): void {
  releaseStream(run);
  run.taskId = taskId;
  run.taskIds.add(taskId);
  taskStreams.set(taskId, run.entry);
}

/** A stream that is opened again repeats everything from its beginning. */
export function startOver(run: RunStream): void {
  const [firstId = run.taskId] = run.taskIds;
  for (const taskId of run.taskIds) findRecorded(taskId)?.transcript.restartLive();
  feedTask(run, firstId);
  run.isConfirmDue = true;
}

export function releaseStream({ taskId, entry }: RunStream): void {
  if (taskStreams.get(taskId) === entry) taskStreams.delete(taskId);
}
