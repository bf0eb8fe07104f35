import type { SessionMode } from '#api/backend.ts';
import { FINISHED_RUN_STATUSES } from '../chat/task/run-status.ts';
import { newTask, userMessage } from '../chat/task/task.ts';
import type {
  ChatAttachment,
  ChatTask,
  DurableRunStatus,
  Subtask,
} from '../chat/task/task-types.ts';

/**
 * What this page knows of a task and no service tells: what the user sent, attached, answered, saved
 * and paused. It is written before anything is sent.
 */
export interface TaskRecord {
  taskId: string;
  projectId: string;
  /** Epoch milliseconds. */
  createdAt: number;
  question: string;
  attaches: ChatAttachment[];
  sessionMode?: SessionMode;
  /** Of the automation that the task serves. */
  executionId?: string;
  /** The cloud's record of the task; absent until the cloud has taken it. */
  historyId?: string;
  answers: { interactionId: string; text: string; at: number }[];
  /** The plan as the user saved it, and since when it runs. */
  plan?: { subtasks: Subtask[]; startedAt?: number };
  isPaused?: boolean;
  /** Ended by the user. */
  stoppedAt?: number;
  /** What the page itself had to say, such as why the task didn't begin. */
  notice?: { text: string; isFailure: boolean };
}

/** The task before anything was heard of its run. */
export function taskOfRecord(record: TaskRecord): ChatTask {
  const { taskId, question, attaches, createdAt, sessionMode, executionId } = record;
  const asked = userMessage(question, { id: `${taskId}/question`, attaches });
  return {
    ...newTask(),
    createdAt,
    sessionMode,
    isPending: true,
    hasMessages: true,
    messages: question || attaches.length > 0 ? [asked] : [],
    ...(executionId && { executionId, source: 'trigger' }),
  };
}

/**
 * The task as the user finds it: what its steps made of it, and what only the page or the run list
 * knows.
 */
export function presentTask(
  task: ChatTask,
  { isPaused, stoppedAt, notice, taskId }: TaskRecord,
  runStatus: DurableRunStatus | undefined,
): ChatTask {
  const messages = notice
    ? [
        ...task.messages,
        {
          id: `${taskId}/notice`,
          role: 'agent' as const,
          content: notice.text,
          isFailure: notice.isFailure,
        },
      ]
    : task.messages;
  if (task.status === 'finished') {
    return { ...task, messages, durableRunStatus: task.durableRunStatus ?? runStatus };
  }
  const ended = stoppedAt
    ? 'stopped'
    : FINISHED_RUN_STATUSES.find((status) => status === runStatus);
  if (ended || notice) {
    return {
      ...task,
      messages,
      status: 'finished',
      isPending: false,
      activeAsk: '',
      askList: [],
      taskTime: 0,
      durableRunStatus: ended ?? runStatus,
    };
  }
  const isAtWork = task.status === 'running';
  return {
    ...task,
    messages,
    durableRunStatus: runStatus,
    ...(isPaused && isAtWork && { status: 'pause', taskTime: 0 }),
  };
}
