import { taskElapsedMs } from '../../events/index.ts';
import type { ChatStore } from '../chat-state.ts';
import { closeTaskStream, taskStreams } from '../stream/task-streams.ts';
import { cancelAutoConfirm } from './task-registries.ts';
import type { ChatMessage, ChatTask } from './task-types.ts';

/** Ends the task on this page only. Callers tell the backend, if they can reach it. */
export function stopTask(store: ChatStore, taskId: string): void {
  if (taskStreams.has(taskId)) console.log(`Stopping SSE connection for task ${taskId}`);
  closeTaskStream(taskId);
  cancelAutoConfirm(taskId);
  const { tasks, updateTask } = store.getState();
  if (!tasks[taskId]) console.warn(`Task ${taskId} not found when trying to stop it`);
  updateTask(taskId, (task) => ({
    status: 'finished',
    durableRunStatus: 'stopped',
    elapsed: taskElapsedMs(task),
    taskTime: 0,
    autoConfirmDeadline: null,
  }));
}

/** Ends a task whose run never started, so that it doesn't seem to wait for an answer. */
export function stopPending(store: ChatStore, taskId: string): void {
  closeTaskStream(taskId);
  store.getState().updateTask(taskId, (task) => ({
    isPending: false,
    status: 'finished',
    elapsed: taskElapsedMs(task),
    taskTime: 0,
  }));
}

/** Removes the question, and ignores it if it is sent again. */
export function markInteractionResolved(store: ChatStore, taskId: string, id: string): void {
  if (!id) return;
  const isOther = ({ interaction }: ChatMessage) => interaction?.interaction_id !== id;
  store
    .getState()
    .updateTask(taskId, ({ messages, askList, resolvedInteractionIds: resolved }) => ({
      ...(!messages.every(isOther) && { messages: messages.filter(isOther) }),
      ...(!askList.every(isOther) && { askList: askList.filter(isOther) }),
      ...(!resolved.includes(id) && { resolvedInteractionIds: [...resolved, id] }),
    }));
}

export function isInteractionKnown(task: ChatTask, id: string): boolean {
  return (
    task.resolvedInteractionIds.includes(id) ||
    [...task.messages, ...task.askList].some(
      ({ interaction }) => interaction?.interaction_id === id,
    )
  );
}
