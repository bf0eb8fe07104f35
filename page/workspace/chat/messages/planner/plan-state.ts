import type { ChatTask } from '#page/run-engine/chat/index.ts';

/** Whether the agents are still splitting the task, so that there is no plan to confirm yet. */
export function isWritingPlan(task: ChatTask | undefined): boolean {
  if (!task || task.messages.some(({ step }) => step === 'to_sub_tasks')) return false;
  const isBegun = task.status !== 'finished' && task.status !== 'running' && !task.hasWaitConfirm;
  return task.isTakeControl || (isBegun && task.messages.length > 0);
}
