import type { Subtask, SubtaskStatus, TaskAgent } from './task-types.ts';

type SubtaskChange = (subtask: Subtask, agent: TaskAgent) => Partial<Subtask>;

/** Changes the copy of the first agent that holds the subtask; the same list when none does. */
export function changeSubtask(
  agents: TaskAgent[],
  subtaskId: string,
  change: SubtaskChange,
): TaskAgent[] {
  const index = subtaskId ? agents.findIndex((agent) => holdsSubtask(agent, subtaskId)) : -1;
  return changeAt(agents, index, (agent) => ({
    tasks: changeById(agent.tasks, subtaskId, (subtask) => change(subtask, agent)),
  }));
}

export function holdsSubtask(agent: TaskAgent, subtaskId: string): boolean {
  return agent.tasks.some(({ id }) => id === subtaskId);
}

/** The same list when nothing has that id. */
export function changeById<Item extends { id: string }>(
  items: Item[],
  id: string,
  change: (item: Item) => Partial<Item>,
): Item[] {
  return changeAt(
    items,
    items.findIndex((item) => item.id === id),
    change,
  );
}

export function changeAt<Item extends object>(
  items: Item[],
  index: number,
  change: (item: Item) => Partial<Item>,
): Item[] {
  const item = items[index];
  return item ? items.with(index, { ...item, ...change(item) }) : items;
}

/** Gives every subtask that a run left open its last status. */
export function closeSubtasks(
  { taskRunning, taskAssigning }: { taskRunning: Subtask[]; taskAssigning: TaskAgent[] },
  status: SubtaskStatus,
) {
  const close = (subtask: Subtask): Subtask =>
    subtask.status === 'completed' || subtask.status === 'failed'
      ? subtask
      : { ...subtask, status };
  return {
    taskRunning: taskRunning.map(close),
    taskAssigning: taskAssigning.map((agent) => ({ ...agent, tasks: agent.tasks.map(close) })),
  };
}
