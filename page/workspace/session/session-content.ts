/*
 * Decides whether a session or task has been used, whether a session belongs in lists, and which
 * title it gets.
 */
import type { ProjectMeta } from '#page/foundation/spaces/space-records.ts';
import type { Translate } from '#page/foundation/texts/translation.ts';
import type { ChatTask } from '#page/run-engine/chat/index.ts';
import { activeTaskOf, getProjectStore } from '#page/run-engine/projects/index.ts';

/** Whether anything has been said in the session, as far as this page knows. */
export function hasSessionContent(projectId: string): boolean {
  // Looks at the active task alone; without a chat or task the session counts as empty.
  const task = activeTaskOf(getProjectStore().getActiveChatStore(projectId));
  return task !== undefined && hasTaskContent(task);
}

/**
 * One sign is enough: a task without messages counts as soon as its status is no longer "pending".
 */
export function hasTaskContent({ messages, hasMessages, status }: ChatTask): boolean {
  return messages.length > 0 || hasMessages || status !== 'pending';
}

export function sessionTitle(name: string | undefined, t: Translate): string {
  return name && name !== 'new project' ? name : t('layout.new-project');
}

/** Sessions abandoned before their first message aren't listed. */
export function isListedSession({ id, name, metadata }: ProjectMeta): boolean {
  // A history id or a name that isn't blank settles it, even if the session's chat isn't loaded
  // here.
  const historyName = metadata?.historyDisplayName;
  if (metadata?.historyId || (typeof historyName === 'string' && historyName.trim())) return true;
  return (
    !['', 'new project', 'new space'].includes(name.trim().toLowerCase()) || hasSessionContent(id)
  );
}
