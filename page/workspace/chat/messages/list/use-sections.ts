/*
 * Turns the tasks of a project's chat into the list of sections to show. It follows the chat's
 * tasks through a throttle and leaves out those without a user message that has content. Without a
 * chat the list is empty.
 */
import { useMemo } from 'react';
import type { ChatStore, ChatTask } from '#page/run-engine/chat/index.ts';
import { useProjectStore } from '#page/run-engine/projects/index.ts';
import { useThrottledTasks } from './use-throttled.ts';

export interface Section {
  chatStore: ChatStore;
  taskId: string;
  task: ChatTask;
}

/** The tasks in which the user asked for something, oldest first. */
export function useSections(projectId: string | null): Section[] {
  const chatStore = useProjectStore(({ projects }) => projects[projectId ?? '']?.chat ?? null);
  const tasks = useThrottledTasks(chatStore);
  return useMemo(() => {
    if (!chatStore) return [];
    const isAsked = ({ messages }: ChatTask) =>
      messages.some(({ role, content }) => role === 'user' && content);
    // The order is that of the record's keys: as inserted, except that ids which look like
    // integers would come first.
    return Object.entries(tasks)
      .filter(([, task]) => isAsked(task))
      .map(([taskId, task]) => ({ chatStore, taskId, task }));
  }, [chatStore, tasks]);
}
