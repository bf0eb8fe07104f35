import { localPut } from '#page/foundation/requests/local-backend.ts';
import { at } from '#page/foundation/requests/paths.ts';
import type { ChatStore } from '#page/run-engine/chat/chat-state.ts';
import type { ChatTask } from '#page/run-engine/chat/task/task-types.ts';
import { taskElapsedMs } from '#page/run-engine/events/index.ts';

interface TakeControl {
  chatStore: ChatStore | null;
  action: 'pause' | 'resume';
  projectId: string;
  taskId: string;
}

/**
 * Pauses the agents, so that the user can take over, or lets them go on. The task shows it at once.
 * Gives whether the backend was told.
 */
export async function takeControl(wish: TakeControl): Promise<boolean> {
  const { chatStore, action, projectId, taskId } = wish;
  const task = chatStore?.getState().tasks[taskId];
  if (!chatStore || !task) return false;
  const { updateTask } = chatStore.getState();
  const { status, taskTime, elapsed } = task;
  const now = Date.now();
  const shown: Pick<ChatTask, 'status' | 'taskTime' | 'elapsed'> =
    action === 'pause'
      ? { status: 'pause', taskTime: 0, elapsed: taskElapsedMs(task, now) }
      : { status: 'running', taskTime: now, elapsed };
  updateTask(taskId, shown);
  try {
    await localPut(at('/task/{projectId}/take-control', { projectId }), { action });
    return true;
  } catch (error) {
    console.error(`Failed to ${action} task:`, error);
    updateTask(taskId, (latest) => {
      // It may have ended meanwhile, or somebody else has changed it.
      const isSame =
        latest.status === shown.status &&
        latest.taskTime === shown.taskTime &&
        latest.elapsed === shown.elapsed;
      return isSame ? { status, taskTime, elapsed } : {};
    });
    return false;
  }
}
