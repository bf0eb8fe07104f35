import type { RunSettings } from '../start/run-settings.ts';

/** An open stream that adds steps to a task. */
export interface TaskStream {
  controller: AbortController;
  /** The backend has answered: it knows the task. */
  isOpen?: boolean;
  /** Whether it only waits for the session's next message. */
  isIdle(): boolean;
  /** No agents are at work. */
  isPlayback?: boolean;
  /** Its tasks use them, whatever the user changes meanwhile. */
  settings?: RunSettings;
}

/** Chromium opens at most 256 connections, for all tabs and services together. */
const MAX_SESSION_STREAMS = 60;

/** Keyed by task id. Each task has at most one. */
export const taskStreams = new Map<string, TaskStream>();

/** Keyed by session, because a stream stays open after a task and continues with the next one. */
const sessionStreams = new Map<string, TaskStream>();

export function keepSessionStream(
  projectId: string,
  stream: TaskStream,
  ended: Promise<void>,
): void {
  // Moves the session to the end of the map, so that the oldest come first.
  sessionStreams.delete(projectId);
  sessionStreams.set(projectId, stream);
  closeIdleStreams();
  const forget = () => {
    if (sessionStreams.get(projectId) === stream) sessionStreams.delete(projectId);
  };
  ended.then(forget, forget);
}

/** The next message of such a session opens a stream again. */
function closeIdleStreams(): void {
  for (const [projectId, stream] of sessionStreams) {
    if (sessionStreams.size <= MAX_SESSION_STREAMS) return;
    if (stream.isIdle()) closeSessionStream(projectId);
  }
}

/** Null if this page wouldn't receive the steps of the session's next task. */
export function findSessionStream(projectId: string): TaskStream | null {
  return sessionStreams.get(projectId) ?? null;
}

/** Closes the stream that stays open between the session's tasks. */
export function closeSessionStream(projectId: string): void {
  const stream = sessionStreams.get(projectId);
  sessionStreams.delete(projectId);
  stream?.controller.abort();
}

export function hasTaskStream(taskId: string): boolean {
  return taskStreams.has(taskId);
}

/** False while its first message may still be on the way. */
export function isTaskStreamOpen(taskId: string): boolean {
  return taskStreams.get(taskId)?.isOpen === true;
}

export function closeTaskStream(taskId: string): void {
  const stream = taskStreams.get(taskId);
  taskStreams.delete(taskId);
  stream?.controller.abort();
}
