import type { ChatMessage, ChatTask, SubtaskStatus } from './task-types.ts';

type PhaseFields = Pick<ChatTask, 'messages' | 'status' | 'type'>;

/** What the task expects of the user: to confirm the plan, to wait, or to send the next message. */
export function getTaskPhase(task: PhaseFields): 'confirm' | 'running' | 'finished' | 'input' {
  if (hasUnconfirmedPlan(task)) return 'confirm';
  if (task.status === 'running' || task.status === 'pause') return 'running';
  return task.status === 'finished' && task.type ? 'finished' : 'input';
}

/** A workforce splits its task until the user has confirmed the plan. */
export function getTaskActivityPhase(
  task: PhaseFields & Pick<ChatTask, 'sessionMode' | 'hasWaitConfirm'>,
): 'splitting' | 'running' | 'default' {
  const { messages, sessionMode, status, hasWaitConfirm } = task;
  const phase = getTaskPhase(task);
  const hasPlan = messages.some(({ step }) => step === 'to_sub_tasks');
  const isAtWork = messages.length > 0 && status !== 'finished' && !hasWaitConfirm;
  const isPlanning = sessionMode !== 'single-agent' && isAtWork && !hasPlan;
  if (phase === 'confirm' || isPlanning) return 'splitting';
  return phase === 'running' ? 'running' : 'default';
}

export function hasTaskFailed({ messages }: Pick<ChatTask, 'messages'>): boolean {
  return messages.some(
    (message) => message.role === 'agent' && (message.step === 'failed' || isFailure(message)),
  );
}

export function hasSubtask(
  { taskRunning, taskInfo }: Pick<ChatTask, 'taskRunning' | 'taskInfo'>,
  wanted: SubtaskStatus,
): boolean {
  return [...taskRunning, ...taskInfo].some(({ status }) => status === wanted);
}

/** Recognises messages saved without the mark by their English text. */
export function isFailure({ isFailure: isMarked, content }: ChatMessage): boolean {
  return isMarked || (typeof content === 'string' && content.trim().startsWith('❌ **Error**'));
}

export function hasUnconfirmedPlan({ messages }: Pick<ChatTask, 'messages'>): boolean {
  return messages.some(({ step, isConfirm }) => step === 'to_sub_tasks' && !isConfirm);
}
