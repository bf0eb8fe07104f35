import type { SessionMode } from '#api/backend.ts';
import type { ChatTask } from '../chat/task/task-types.ts';
import { activeTaskOf } from '../projects/chat-actions.ts';
import { getProjectStore } from '../projects/project-store.ts';

/** The mode that a task runs in, as far as its contents show it. */
export function resolveSessionMode<Fallback extends SessionMode | null = 'workforce'>(
  task: ChatTask | null | undefined,
  fallback: Fallback = 'workforce' as Fallback,
): SessionMode | Fallback {
  if (!task) return fallback;
  const { sessionMode, taskAssigning, messages, taskInfo, taskRunning } = task;
  if (sessionMode) return sessionMode;
  if (taskAssigning.some(({ type }) => type === 'single_agent')) return 'single-agent';
  const hasTeam =
    taskAssigning.some(({ type }) => type) ||
    messages.some(({ step }) => step === 'to_sub_tasks') ||
    taskInfo.length > 0 ||
    taskRunning.length > 0;
  return hasTeam ? 'workforce' : fallback;
}

/** The mode chosen for the session, or else the one that its shown task runs in. */
export function findSessionMode(projectId: string): SessionMode {
  const { getProjectById, getActiveChatStore } = getProjectStore();
  const recorded = getProjectById(projectId)?.mode;
  if (recorded) return recorded;
  return resolveSessionMode(activeTaskOf(getActiveChatStore(projectId)), 'single-agent');
}
