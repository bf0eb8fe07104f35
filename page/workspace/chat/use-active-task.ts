import { createContext, useContext } from 'react';
import type { ChatTask, TaskAgent } from '#page/run-engine/chat/index.ts';
import { useActiveChat } from '#page/run-engine/projects/index.ts';

/** For a screen that stays at a task, though the session has gone on to the next. */
export const HeldTaskId = createContext<string | undefined>(undefined);

/** Select as little as possible: a streaming answer changes the task many times a second. */
export function useActiveTask<Selected>(
  select: (task: ChatTask | undefined) => Selected,
): Selected {
  const heldId = useContext(HeldTaskId);
  return useActiveChat((chat) => select(chat?.tasks[heldId ?? chat.activeTaskId ?? '']));
}

const NO_AGENTS: TaskAgent[] = [];

/** The agents of the active task. */
export function useTaskAgents(): TaskAgent[] {
  return useActiveTask((task) => task?.taskAssigning ?? NO_AGENTS);
}
