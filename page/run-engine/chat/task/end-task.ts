import { taskElapsedMs } from '../../events/index.ts';
import type { ChatStore } from '../chat-state.ts';
import { closeTaskStream, taskStreams } from '../stream/task-streams.ts';
import { cancelAutoConfirm } from './task-registries.ts';

/** Ends the task on this page only. Callers tell the backend, if they can reach it. */
export function endTask(store: ChatStore, taskId: string): void {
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
export function endUnstartedTask(store: ChatStore, taskId: string): void {
  closeTaskStream(taskId);
  store.getState().updateTask(taskId, (task) => ({
    isPending: false,
    status: 'finished',
    elapsed: taskElapsedMs(task),
    taskTime: 0,
  }));
}
