import {
  type ChatTask,
  type DurableRunStatus,
  isFailure,
  type Subtask,
} from '#page/run-engine/chat/index.ts';

export function getTaskRunOutcome({
  messages,
  durableRunStatus,
}: Pick<ChatTask, 'messages' | 'durableRunStatus'>): DurableRunStatus | undefined {
  const hasFailed = messages.some((message) => message.step === 'error' || isFailure(message));
  return hasFailed ? 'failed' : durableRunStatus;
}

/** What a single agent is currently doing, or else what it did last. */
export function getSingleAgentActiveLine({ taskAssigning }: Pick<ChatTask, 'taskAssigning'>) {
  const todos = taskAssigning.find(({ type }) => type === 'single_agent')?.tasks ?? [];
  const running = todos.find(({ status }) => status === 'running')?.content.trim();
  if (running) return running;
  const done = todos.findLast(({ status, content }) => status === 'completed' && content.trim());
  return done?.content.trim() ?? '';
}

/** How an agent's own copy of a subtask stands: "blocked" if it waits for the user, undefined if nobody works on it. */
export function stateOfSubtask({ status, reAssignTo }: Subtask): 'running' | 'blocked' | undefined {
  const isAtWork = (status === 'running' || status === 'blocked') && !reAssignTo;
  return isAtWork ? status : undefined;
}

/** Everything that the work log shows of a task. None of it changes with the words that are being written. */
export function workLogParts(task: ChatTask | undefined): unknown[] {
  if (!task) return [];
  const { status, durableRunStatus, taskTime, elapsed, taskAssigning, messages } = task;
  return [
    ...[status, durableRunStatus, taskTime, elapsed, getSingleAgentActiveLine(task)],
    ...taskAssigning.flatMap(({ log, tasks }) => [log, ...tasks.map(stateOfSubtask)]),
    ...messages.filter(({ step, role }) => step === 'ask' || role === 'user'),
  ];
}
