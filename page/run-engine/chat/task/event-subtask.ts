/*
 * Picks a subtask id for a tool's step from the task's three lists, falling from a known named id
 * to unfinished work and then to the latest started subtask.
 */
import type { ChatTask, Subtask } from './task-types.ts';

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
  // A running subtask in either list beats one that merely isn't completed; within each pass, the
  // single agent's own come first.
  const open =
    own.find(isRunning) ??
    taskRunning.find(isRunning) ??
    own.find(isOpen) ??
    taskRunning.find(isOpen);
  if (open?.id) return open.id;

  const ofAgent = taskRunning.findLast(
    ({ id, agent }) => id && (!agentType || agent?.type === agentType),
  );
  // An unknown named id is returned only when the running list offers none.
  return ofAgent?.id || taskRunning.at(-1)?.id || processTaskId || '';
}
