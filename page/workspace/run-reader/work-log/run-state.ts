import {
  type ChatTask,
  type DurableRunStatus,
  isFailure,
  taskElapsedMs,
  toDisplayText,
} from '#page/run-engine/chat/index.ts';

export type RunOutcome = DurableRunStatus | undefined;

export function getTaskRunOutcome({
  messages,
  durableRunStatus,
}: Pick<ChatTask, 'messages' | 'durableRunStatus'>): RunOutcome {
  const hasFailed = messages.some((message) => message.step === 'error' || isFailure(message));
  return hasFailed ? 'failed' : durableRunStatus;
}

export function getRunOutcomeKey(outcome: RunOutcome) {
  switch (outcome) {
    case 'failed':
      return 'chat.failed-after';
    case 'interrupted':
      return 'chat.interrupted-after';
    case 'cancelled':
    case 'stopped':
      return 'chat.stopped-after';
    default:
      return 'chat.worked-for';
  }
}

export function getTaskElapsedMs(
  { status, taskTime, elapsed }: Pick<ChatTask, 'status' | 'taskTime' | 'elapsed'>,
  now = Date.now(),
): number {
  return taskElapsedMs({ elapsed, taskTime: status === 'running' ? taskTime : 0 }, now);
}

/** What a single agent is currently doing, or else what it did last. */
export function getSingleAgentActiveLine({ taskAssigning }: Pick<ChatTask, 'taskAssigning'>) {
  const todos = taskAssigning.find(({ type }) => type === 'single_agent')?.tasks ?? [];
  const running = todos.find(({ status }) => status === 'running')?.content.trim();
  if (running) return running;
  const done = todos.findLast(({ status, content }) => status === 'completed' && content.trim());
  return done?.content.trim() ?? '';
}

/**
 * Changes whenever the work log may look different, but not with every streamed word, because it
 * only considers the last entry of each agent.
 */
export function workLogSignature(task: ChatTask | undefined): string {
  if (!task) return '';
  const agents = task.taskAssigning.map(({ log }) => {
    const last = log.at(-1);
    const { message, toolkit_name, method_name } = last?.data ?? {};
    const length = toDisplayText(message).length;
    return [log.length, last?.step, length, toolkit_name, method_name].join(':');
  });
  const asks = task.messages
    .filter(({ step, role }) => step === 'ask' || role === 'user')
    .map(({ id, step, interaction, interactionResponseTo, content, isExpired }) =>
      [id, step, interaction?.interaction_id, interactionResponseTo, isExpired, content].join(':'),
    );
  return [
    task.status,
    task.durableRunStatus,
    task.taskTime,
    task.elapsed,
    agents.join('>'),
    getSingleAgentActiveLine(task),
    asks.join('>'),
  ].join('|');
}
