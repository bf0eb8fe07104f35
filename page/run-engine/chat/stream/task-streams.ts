import type { ChatStore } from '../chat-state.ts';

/** An open stream that feeds a task. */
export interface TaskStream {
  controller: AbortController;
  /** Whether it is a run of this page and no playback. */
  live: boolean;
  /** The store that it feeds now. */
  store: ChatStore;
}

/** By the id of the task that they feed; one for each. */
export const taskStreams = new Map<string, TaskStream>();

/** By session: the stream stays open when a task has ended, and carries the next one. */
const sessionStreams = new Map<string, TaskStream>();

export function keepSessionStream(
  projectId: string,
  stream: TaskStream,
  ended: Promise<void>,
): void {
  sessionStreams.set(projectId, stream);
  const forget = () => {
    if (sessionStreams.get(projectId) === stream) sessionStreams.delete(projectId);
  };
  ended.then(forget, forget);
}

/** Whether this page would see what comes of the session's next task. */
export function hasSessionStream(projectId: string): boolean {
  return sessionStreams.has(projectId);
}

export function hasTaskStream(taskIds: string[]): boolean {
  return taskIds.some((id) => taskStreams.has(id));
}

export function liveTaskIds(): string[] {
  return [...taskStreams].filter(([, { live }]) => live).map(([id]) => id);
}

/** No further step reaches the task. */
export function closeTaskStream(taskId: string): void {
  const stream = taskStreams.get(taskId);
  taskStreams.delete(taskId);
  stream?.controller.abort();
}
