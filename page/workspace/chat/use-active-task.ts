import type { ChatTask } from '#page/run-engine/chat/task/task-types.ts';
import { useActiveChat } from '#page/run-engine/projects/project-store.ts';

/** Select as little as possible: a streaming answer changes the task many times a second. */
export function useActiveTask<Selected>(
  select: (task: ChatTask | undefined) => Selected,
): Selected {
  return useActiveChat((chat) => select(chat?.tasks[chat.activeTaskId ?? '']));
}
