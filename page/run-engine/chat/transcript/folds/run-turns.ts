import type { FoundFiles } from '../../files/changed-files.ts';
import type { ChatMessage, ChatTask, DurableRunStatus } from '../../task/task-types.ts';
import type { RunStep, RunTurn } from '../run-step.ts';
import { findPlan, withoutPlan } from './plan.ts';
import { closeTask, withFoundFiles } from './results.ts';
import { endOpenCalls } from './tools.ts';

/** What happens to a run as a whole. */
export const runFolds: {
  [Turn in RunTurn]: (task: ChatTask, data: object, step: RunStep) => Partial<ChatTask>;
} = {
  /** Resumed after an interruption, which makes earlier questions and plans void. */
  'attempt:begun'(task) {
    const kept = findPlan(task)?.isConfirm === false ? withoutPlan(task) : task.messages;
    return {
      status: 'pending',
      isPending: true,
      isTakenUp: true,
      hasWaitConfirm: false,
      durableRunStatus: undefined,
      activeAsk: '',
      askList: [],
      taskAssigning: endOpenCalls(task.taskAssigning),
      messages: kept.filter((message, index) => !isOpenAsk(task, message, kept[index + 1])),
    };
  },

  'attempt:ended'(task, data, { at }) {
    const { status: durableRunStatus } = data as { status: DurableRunStatus };
    // The run has answered, and waits for the user's next message.
    if (task.hasWaitConfirm && durableRunStatus === 'completed') return {};
    if (task.status === 'finished') return { durableRunStatus };
    return { ...closeTask(task, at), durableRunStatus };
  },

  /** Looked up, because the agents didn't list them. */
  'files:found': (task, data) => withFoundFiles(task, data as FoundFiles),
};

function isOpenAsk(
  { resolvedInteractionIds }: ChatTask,
  { step, interaction }: ChatMessage,
  next: ChatMessage | undefined,
): boolean {
  if (step !== 'ask') return false;
  const id = interaction?.interaction_id;
  return id ? !resolvedInteractionIds.includes(id) : next?.role !== 'user';
}
