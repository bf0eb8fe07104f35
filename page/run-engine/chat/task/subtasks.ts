import type { ChatTask, Subtask, SubtaskStatus, TaskAgent } from './task-types.ts';

/** Finds the subtask that a tool's step belongs to: the one that it names, or the most likely one. */
export function resolveEventSubtaskId(
  { taskRunning, taskInfo, taskAssigning }: ChatTask,
  agentType?: string,
  processTaskId?: string,
): string {
  const all = [...taskRunning, ...taskInfo, ...taskAssigning.flatMap(({ tasks }) => tasks)];
  if (processTaskId && all.some(({ id }) => id === processTaskId)) return processTaskId;

  const own = taskAssigning.find(({ type }) => type === 'single_agent')?.tasks ?? [];
  const isRunning = ({ status }: Subtask) => status === 'running';
  const isOpen = ({ status }: Subtask) => status !== 'completed';
  const open =
    own.find(isRunning) ??
    taskRunning.find(isRunning) ??
    own.find(isOpen) ??
    taskRunning.find(isOpen);
  if (open?.id) return open.id;

  const ofAgent = taskRunning.findLast(
    ({ id, agent }) => id && (!agentType || agent?.type === agentType),
  );
  return ofAgent?.id || taskRunning.at(-1)?.id || processTaskId || '';
}

/** Changes the subtask of the first agent that has it. Returns the same list if none does. */
export function changeSubtask(
  agents: TaskAgent[],
  subtaskId: string,
  change: (subtask: Subtask, agent: TaskAgent) => Partial<Subtask>,
): TaskAgent[] {
  const index = subtaskId ? agents.findIndex((agent) => holdsSubtask(agent, subtaskId)) : -1;
  return changeAt(agents, index, (agent) => ({
    tasks: changeById(agent.tasks, subtaskId, (subtask) => change(subtask, agent)),
  }));
}

export function holdsSubtask(agent: TaskAgent, subtaskId: string): boolean {
  return agent.tasks.some(({ id }) => id === subtaskId);
}

/** Returns the same list if no item has that id. */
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

/** Returns the same list if that changes nothing. */
export function changeAt<Item extends object>(
  items: Item[],
  index: number,
  change: (item: Item) => Partial<Item>,
): Item[] {
  const item = items[index];
  if (!item) return items;
  const changed = { ...item, ...change(item) };
  const isSame = (Object.keys(changed) as (keyof Item)[]).every(
    (key) => changed[key] === item[key],
  );
  return isSame ? items : items.with(index, changed);
}

export function hasEnded({ status = '' }: Subtask): boolean {
  return ['completed', 'failed', 'skipped'].includes(status);
}

/** Gives the subtasks that a run left open their final status. */
export function closeSubtasks(subtasks: Subtask[], status: SubtaskStatus): Subtask[] {
  return subtasks.map((subtask) => (hasEnded(subtask) ? subtask : { ...subtask, status }));
}
