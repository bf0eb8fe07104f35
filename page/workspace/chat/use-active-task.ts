import type { ChatTask, TaskAgent } from '#page/run-engine/chat/index.ts';
import { useActiveChat } from '#page/run-engine/projects/index.ts';

/** Select as little as possible: a streaming answer changes the task many times a second. */
export function useActiveTask<Selected>(
  select: (task: ChatTask | undefined) => Selected,
): Selected {
  return useActiveChat((chat) => select(chat?.tasks[chat.activeTaskId ?? '']));
}

const NO_AGENTS: TaskAgent[] = [];

/** The agents of the active task. */
export function useTaskAgents(): TaskAgent[] {
  return useActiveTask((task) => task?.taskAssigning ?? NO_AGENTS);
}
