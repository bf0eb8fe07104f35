import type { ChatStore } from '../chat/chat-state.ts';
import { hasTaskFailed, hasUnconfirmedPlan } from '../chat/task/task-phase.ts';
import type { ChatMessage, ChatTask } from '../chat/task/task-types.ts';
import { runProjectionStore } from '../events/index.ts';
import { getProjectStore } from '../projects/project-store.ts';

/** Whether it keeps the agents, or the user, from going on with another message. */
export function isTaskBusy(task: ChatTask | undefined): boolean {
  // Even if its plan was never confirmed.
  if (!task || task.status === 'finished') return false;
  const { status, messages, hasWaitConfirm } = task;
  if (status === 'running' || status === 'pause') return true;
  return hasUnconfirmedPlan(task) || (messages.length > 0 && !hasWaitConfirm);
}

/**
 * Whether anything of the session is at work, also behind the task that is shown. A playback isn't. A waiting
 * message whose turn has come gives its id, so that it doesn't count itself.
 */
export function isSessionBusy(projectId: string, askingId?: string): boolean {
  const { projects, historyLoadingProjectIds, getActiveChatStore } = getProjectStore();
  const queue = projects[projectId]?.queuedMessages ?? [];
  if (queue.some(({ processing, task_id }) => processing && task_id !== askingId)) return true;
  // While the history is loading, the task of a run may still be missing.
  const isAtWork = () =>
    runProjectionStore.getLatestRun(projectId, ({ status }) => status === 'running') !== null;
  if (historyLoadingProjectIds[projectId] && isAtWork()) return true;
  return findTaskAtWork(getActiveChatStore(projectId)) !== undefined;
}

/** Returns the id of the session's busy task, which needn't be the one that the user looks at. */
export function findTaskAtWork(
  chat: ChatStore | null,
  isAtWork: (task: ChatTask) => boolean = isTaskBusy,
): string | undefined {
  const tasks = Object.entries(chat?.getState().tasks ?? {});
  return tasks.find(([, task]) => isAtWork(task) && !task.type)?.[0];
}

/** The question that the task shows, and whose answer it is waiting for. */
export function findOpenAsk({ activeAsk, messages }: ChatTask): ChatMessage | undefined {
  return activeAsk ? messages.findLast(({ step }) => step === 'ask') : undefined;
}

/** Whether the stream that carried the task still takes the next one. */
export function canContinue(task: ChatTask): boolean {
  const { type, status, messages, hasWaitConfirm } = task;
  if (type || hasTaskFailed(task)) return false;
  const has = (...steps: ChatMessage['step'][]) =>
    messages.some(({ step }) => steps.includes(step));
  return status === 'finished'
    ? has('end', 'wait_confirm')
    : hasWaitConfirm && has('wait_confirm', 'to_sub_tasks');
}
