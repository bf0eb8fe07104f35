import { localDelete, localPost, localPut } from '#page/foundation/requests/local-backend.ts';
import { at } from '#page/foundation/requests/paths.ts';
import { isNotFound } from '#page/foundation/requests/service-response.ts';
import type { ChatStore } from '../chat/chat-state.ts';
import { isTaskStreamOpen } from '../chat/stream/task-streams.ts';
import type { ChatTask } from '../chat/task/task-types.ts';
import { activeTaskOf } from '../projects/chat-actions.ts';
import { getProjectStore } from '../projects/project-store.ts';
import { findTaskAtWork } from './task-state.ts';
import { tellAgents } from './tell-agents.ts';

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
    await skipTask(projectId, taskId);
  } catch (error) {
    if (isPrepared && isNotFound(error)) return;
    if (!isPrepared) endTask(taskId);
    throw error;
  }
}

/** Ends the session's current task, so that the next message can follow. */
export function skipTask(
  projectId: string,
  taskId = findTaskAtWork(getProjectStore().getActiveChatStore(projectId)),
): Promise<void> {
  return tellAgents({ projectId, taskId }, () =>
    localPost(
      at('/chat/{projectId}/skip-task', { projectId }),
      { project_id: projectId, task_id: taskId },
      undefined,
      { keepalive: true },
    ),
  );
}

/**
 * Whether the task is still on its way to the backend. It is ended on this page first, so that it
 * isn't sent after all.
 */
function isBeingSent(taskId: string, task: ChatTask | undefined): boolean {
  return task?.status === 'pending' && task.isPending && !isTaskStreamOpen(taskId);
}

/**
 * Ends all that works in the session, and what its agents have left running. Fails when the backend can't
 * be told while agents may be at work.
 */
export async function stopSession(projectId: string): Promise<void> {
  const chat = getProjectStore().getActiveChatStore(projectId);
  const taskId = findTaskAtWork(
    chat,
    ({ status, isPending, activeAsk }) =>
      status === 'running' || status === 'pause' || isPending || activeAsk !== '',
  );
  const { tasks, endTask } = chat?.getState() ?? {};
  const isPrepared = taskId && isBeingSent(taskId, tasks?.[taskId]);
  if (isPrepared) endTask?.(taskId);
  try {
    await endWork(projectId, taskId);
  } catch (error) {
    const isIdle = !taskId && activeTaskOf(chat);
    const hasNothingOpen = isNotFound(error) && (!taskId || isPrepared);
    if (!isIdle && !hasNothingOpen) throw error;
  }
  if (taskId && !isPrepared) endTask?.(taskId);
}

/** Ends the given task, or without an id, whatever is at work in the session. */
export function endWork(projectId: string, taskId?: string): Promise<void> {
  return tellAgents({ projectId, taskId }, () =>
    localPut(at('/task/{projectId}/take-control', { projectId }), { action: 'stop' }, undefined, {
      keepalive: true,
    }),
  );
}

/** Ends the session's task even if its agents don't respond. The next message starts afresh. */
export async function forceStop(projectId: string): Promise<void> {
  await localDelete(at('/chat/{projectId}', { projectId }));
  const chat = getProjectStore().getActiveChatStore(projectId);
  const taskId = findTaskAtWork(chat);
  if (taskId) chat?.getState().endTask(taskId);
}
