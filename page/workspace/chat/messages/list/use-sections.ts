import { useMemo } from 'react';
import type { ChatStore } from '#page/run-engine/chat/chat-state.ts';
import type { ChatTask } from '#page/run-engine/chat/task/task-types.ts';
import { useProjectStore } from '#page/run-engine/projects/project-store.ts';
import { useThrottledTasks } from './use-throttled.ts';

export interface Section {
  chatId: string;
  chatStore: ChatStore;
  taskId: string;
  task: ChatTask;
}

/** The tasks in which the user asked for something, oldest first. */
export function useSections(projectId: string | null): Section[] {
  const project = useProjectStore(({ projects }) => projects[projectId ?? '']?.chatStores);
  const getAllChatStores = useProjectStore((state) => state.getAllChatStores);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the list of chats is made of the project's.
  const chats = useMemo(
    () => (projectId ? getAllChatStores(projectId) : []),
    [projectId, project, getAllChatStores],
  );
  const tasksOfChats = useThrottledTasks(
    useMemo(() => chats.map(({ chatStore }) => chatStore), [chats]),
  );
  return useMemo(() => {
    const sections = new Map<string, Section>();
    chats.forEach(({ chatId, chatStore }, index) => {
      for (const [taskId, task] of Object.entries(tasksOfChats[index] ?? {})) {
        const isAsked = task.messages.some(({ role, content }) => role === 'user' && content);
        if (isAsked && !sections.has(taskId)) {
          sections.set(taskId, { chatId, chatStore, taskId, task });
        }
      }
    });
    return [...sections.values()];
  }, [chats, tasksOfChats]);
}
