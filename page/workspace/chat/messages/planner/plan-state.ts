import type { ChatTask } from '#page/run-engine/chat/index.ts';

/** Whether the agents are still splitting the task, so that there is no plan to confirm yet. */
export function isWritingPlan(task: ChatTask | undefined): boolean {
  if (!task || task.hasWaitConfirm || task.messages.length === 0) return false;
  const isBegun = task.status === 'finished' || task.status === 'running';
  return !isBegun && !task.messages.some(({ step }) => step === 'to_sub_tasks');
}
