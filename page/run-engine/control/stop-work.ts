import { localGet, localPost, localPut } from '#page/foundation/requests/local-backend.ts';
import { at } from '#page/foundation/requests/paths.ts';
import type { ChatStore } from '../chat/chat-state.ts';
import type { ChatTask } from '../chat/task/task-types.ts';
import { taskElapsedMs } from '../events/index.ts';
import { activeTaskOf } from '../projects/nav-lead-sync.ts';
import { getProjectStore } from '../projects/project-store.ts';

/** A task of the session that the user looks at. */
export interface ShownTask {
  projectId: string;
  taskId: string;
  chat: ChatStore;
}

/**
 * Ends the task; the session takes the next message. When the backend can't be told, the task ends on
 * this page only, and the returned promise is rejected.
 */
export async function stopTask({ projectId, taskId, chat }: ShownTask): Promise<void> {
  const { endTask, updateTask } = chat.getState();
  try {
    const path = at('/chat/{projectId}/skip-task', { projectId });
    await localPost(path, { project_id: projectId });
  } catch (error) {
    endTask(taskId);
    throw error;
  } finally {
    updateTask(taskId, { isPending: false });
  }
}

/** Ends all that works in the session. Fails when the backend can't be told, and then the agents go on. */
export async function stopSession(projectId: string): Promise<void> {
  const chat = getProjectStore().getActiveChatStore(projectId);
  const task = activeTaskOf(chat);
  const isAtWork = task
    ? task.status === 'running' || task.status === 'pause' || task.isPending
    : await isBackendAtWork(projectId);
  if (!isAtWork) return;
  await localPut(at('/task/{projectId}/take-control', { projectId }), { action: 'stop' });
  const { activeTaskId, endTask, updateTask } = chat?.getState() ?? {};
  if (!task || !activeTaskId) return;
  endTask?.(activeTaskId);
  updateTask?.(activeTaskId, { isPending: false });
}

/** Its run may have been started before this page was loaded. */
async function isBackendAtWork(projectId: string): Promise<boolean> {
  const { has_lock, status } = await localGet(at('/chat/{projectId}/status', { projectId }));
  return has_lock && status !== 'done';
}

/** The agents wait, and the user may take over. The task shows it at once. */
export function pauseTask(shown: ShownTask): Promise<void> {
  return control(shown, 'pause', (task, now) => ({
    status: 'pause',
    taskTime: 0,
    elapsed: taskElapsedMs(task, now),
  }));
}

/** Lets the agents go on. */
export function continueTask(shown: ShownTask): Promise<void> {
  return control(shown, 'resume', ({ elapsed }, now) => ({
    status: 'running',
    taskTime: now,
    elapsed,
  }));
}

type Progress = Pick<ChatTask, 'status' | 'taskTime' | 'elapsed'>;

async function control(
  { projectId, taskId, chat }: ShownTask,
  action: 'pause' | 'resume',
  progressOf: (task: ChatTask, now: number) => Progress,
): Promise<void> {
  const { tasks, updateTask } = chat.getState();
  const task = tasks[taskId];
  if (!task) throw new Error(`There is no task ${taskId} to ${action}`);
  const { status, taskTime, elapsed } = task;
  const shown = progressOf(task, Date.now());
  updateTask(taskId, shown);
  try {
    await localPut(at('/task/{projectId}/take-control', { projectId }), { action });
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
    throw error;
  }
}
