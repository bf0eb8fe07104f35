import type { ChatMessage, ChatTask } from './task-types.ts';

type PhaseFields = Pick<ChatTask, 'messages' | 'status' | 'type'>;

/** What the task expects of the user: to confirm the plan, to wait, or to send the next message. */
export function getTaskPhase(task: PhaseFields): 'confirm' | 'running' | 'finished' | 'input' {
  if (hasUnconfirmedPlan(task)) return 'confirm';
  if (task.status === 'running' || task.status === 'pause') return 'running';
  return task.status === 'finished' && task.type ? 'finished' : 'input';
}

/** Whether a workforce is still planning. */
export function isTaskSplitting(
  task: PhaseFields & Pick<ChatTask, 'sessionMode' | 'hasWaitConfirm'>,
): boolean {
  if (task.sessionMode === 'single-agent') return false;
  if (task.messages.some(({ step }) => step === 'to_sub_tasks')) return hasUnconfirmedPlan(task);
  return task.status !== 'finished' && !task.hasWaitConfirm && task.messages.length > 0;
}

export function getTaskActivityPhase(
  task: Parameters<typeof isTaskSplitting>[0],
): 'splitting' | 'running' | 'default' {
  if (isTaskSplitting(task)) return 'splitting';
  const phase = getTaskPhase(task);
  if (phase === 'running') return 'running';
  return phase === 'confirm' ? 'splitting' : 'default';
}

export function hasTaskFailed({ messages }: Pick<ChatTask, 'messages'>): boolean {
  return messages.some(
    (message) => message.role === 'agent' && (message.step === 'failed' || isFailure(message)),
  );
}

/** Recognises messages saved without the mark by their English text. */
export function isFailure({ isFailure: isMarked, content }: ChatMessage): boolean {
  return isMarked || (typeof content === 'string' && content.trim().startsWith('❌ **Error**'));
}

export function hasUnconfirmedPlan({ messages }: Pick<ChatTask, 'messages'>): boolean {
  return messages.some(({ step, isConfirm }) => step === 'to_sub_tasks' && !isConfirm);
}
