import { localDelete, localGet, localPut } from '#page/foundation/requests/local-backend.ts';
import { at } from '#page/foundation/requests/paths.ts';
import { isNotFound } from '#page/foundation/requests/service-response.ts';
import type { ChatStore } from '../chat/chat-state.ts';
import { isTaskStreamOpen } from '../chat/stream/task-streams.ts';
import type { ChatTask } from '../chat/task/task-types.ts';
import { activeTaskOf } from '../projects/project-chats.ts';
import { getProjectStore } from '../projects/project-store.ts';
import type { TaskRecord } from '../transcript/task-record.ts';
import { changeTaskRecord, getTaskRecord } from '../transcript/task-records.ts';
import { skipTask } from './skip-task.ts';
import { findTaskAtWork } from './task-state.ts';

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
  const { tasks, endTask } = chat.getState();
  const isPrepared = isBeingSent(taskId, tasks[taskId]);
  if (isPrepared) endTask(taskId);
  try {
    await skipTask(projectId);
  } catch (error) {
    if (isPrepared && isNotFound(error)) return;
    if (!isPrepared) endTask(taskId);
    throw error;
  }
}

/** Such a task must not reach the backend any more, which may not know it yet. */
function isBeingSent(taskId: string, task: ChatTask | undefined): boolean {
  return task?.status === 'pending' && task.isPending && !isTaskStreamOpen(taskId);
}

/** Ends all that works in the session. Fails when the backend can't be told, and then the agents go on. */
export async function stopSession(projectId: string): Promise<void> {
  const chat = getProjectStore().getActiveChatStore(projectId);
  const taskId = findTaskAtWork(
    chat,
    ({ status, isPending }) => status === 'running' || status === 'pause' || isPending,
  );
  const isAtWork = taskId || (!activeTaskOf(chat) && (await isBackendAtWork(projectId)));
  if (!isAtWork) return;
  const { tasks, endTask } = chat?.getState() ?? {};
  const isPrepared = taskId && isBeingSent(taskId, tasks?.[taskId]);
  if (isPrepared) endTask?.(taskId);
  try {
    await localPut(at('/task/{projectId}/take-control', { projectId }), { action: 'stop' });
  } catch (error) {
    if (!isPrepared || !isNotFound(error)) throw error;
  }
  if (taskId && !isPrepared) endTask?.(taskId);
}

/** Ends the session's task even if its agents don't respond. The next message starts afresh. */
export async function forceStop(projectId: string): Promise<void> {
  await localDelete(at('/chat/{projectId}', { projectId }));
  const chat = getProjectStore().getActiveChatStore(projectId);
  const taskId = findTaskAtWork(chat);
  if (taskId) chat?.getState().endTask(taskId);
}

/** Its run may have been started before this page was loaded. */
async function isBackendAtWork(projectId: string): Promise<boolean> {
  const { has_lock, status } = await localGet(at('/chat/{projectId}/status', { projectId }));
  return has_lock && status !== 'done';
}

/** The agents wait, and the user may take over. The task shows it at once. */
export function pauseTask(shown: ShownTask): Promise<void> {
  return control(shown, 'pause', (pause, now) => ({ since: now, ...pause }));
}

/** Lets the agents go on. */
export function continueTask(shown: ShownTask): Promise<void> {
  return control(shown, 'resume', ({ total, since }, now) => ({
    total: total + (since === undefined ? 0 : now - since),
  }));
}

type Pause = NonNullable<TaskRecord['pause']>;

async function control(
  { projectId, taskId }: Pick<ShownTask, 'projectId' | 'taskId'>,
  action: 'pause' | 'resume',
  change: (pause: Pause, now: number) => Pause,
): Promise<void> {
  const record = getTaskRecord(taskId);
  if (!record) throw new Error(`There is no task ${taskId} to ${action}`);
  const { pause: before } = record;
  const pause = change(before ?? { total: 0 }, Date.now());
  void changeTaskRecord(taskId, { pause });
  try {
    await localPut(at('/task/{projectId}/take-control', { projectId }), { action });
  } catch (error) {
    console.error(`Failed to ${action} task:`, error);
    // Unless somebody else has changed it meanwhile.
    if (getTaskRecord(taskId)?.pause === pause) void changeTaskRecord(taskId, { pause: before });
    throw error;
  }
}
