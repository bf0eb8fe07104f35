import type { SessionMode } from '#api/backend.ts';
import type { HistoryChange } from '#api/cloud.ts';
import { agentMessage, newTask, userMessage } from '../task/task.ts';
import { hasUnconfirmedPlan } from '../task/task-phase.ts';
import type { ChatAttachment, ChatTask, Subtask } from '../task/task-types.ts';
import { closeTask } from './folds/results.ts';

/**
 * What this page knows about a task and no service does: what the user sent, attached, answered, saved and
 * paused. It is written before anything is sent.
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
  /** What the cloud hadn't taken yet when an earlier version of the page was closed. */
  unsaved?: { change?: HistoryChange };
  answers: Answer[];
  /** The user wants it to go on after it was cut off, and the backend hasn't begun. */
  resumeRequestId?: string;
  plan?: SavedPlan;
  /** Edits of the plan that the backend doesn't have yet. */
  planDraft?: Pick<SavedPlan, 'id' | 'subtasks'> & { isBeingSaved?: boolean };
  /** What the user has filled into an agent's form. */
  formDraft?: { interactionId: string; values: Record<string, string> };
  pause?: Pause;
  /** Ended by the user, in epoch milliseconds. */
  stoppedAt?: number;
  /** What the page itself had to say, such as why the task didn't begin. */
  notice?: { text: string; isFailure: boolean };
  /** What must happen once, whichever tab comes first. */
  done?: string[];
  /** It waits until the task before it has ended. */
  isWaiting?: boolean;
  /** The user has dropped its plan, to write the request anew. */
  isWithdrawn?: boolean;
  /** Somebody else's task: there is nothing to confirm. */
  isPlayback?: boolean;
}

interface Answer {
  /** The message that asked. */
  askId: string;
  /** Empty for a decision. */
  text: string;
  at: number;
  /** The backend hasn't taken it yet. */
  isUnsent?: boolean;
}

/** A plan as the user left it. */
interface SavedPlan {
  /** The message that brought it. */
  id: string;
  subtasks: Subtask[];
  /** Since when it is carried out, in epoch milliseconds. */
  startedAt?: number;
  /** The backend knows that. */
  isSent?: boolean;
}

interface Pause {
  /** Epoch milliseconds; absent while the agents work. */
  since?: number;
  /** How long earlier pauses were, in milliseconds. */
  total: number;
}

/** The task before the first step of its run. */
export function taskOfRecord(record: TaskRecord): ChatTask {
  const { taskId, question, attaches, createdAt, sessionMode, executionId, isPlayback } = record;
  const asked = userMessage(question, { id: `${taskId}/question`, attaches });
  return {
    ...newTask(isPlayback ? 'share' : undefined),
    createdAt,
    sessionMode,
    isPending: true,
    hasMessages: true,
    messages: question || attaches.length > 0 ? [asked] : [],
    ...(executionId && { executionId, source: 'trigger' }),
  };
}

/** The task as the user finds it: what its steps made of it, and what only the page knows. */
export function presentTask(task: ChatTask, record: TaskRecord): ChatTask {
  const { stoppedAt, notice, taskId, resumeRequestId } = record;
  const shown = withPause(task, record.pause);
  if (notice) {
    const { text, isFailure } = notice;
    const id = `${taskId}/notice`;
    const message = agentMessage(text, { id, ...(isFailure && { isFailure }) });
    shown.messages = [...task.messages, message];
  }
  // Until the backend takes it up again, the next message must wait all the same.
  if (resumeRequestId && task.durableRunStatus === 'interrupted') {
    return { ...shown, status: 'pending', isPending: true };
  }
  if (task.status === 'finished' || !(notice || stoppedAt)) return shown;
  return {
    ...shown,
    ...closeTask(shown, stoppedAt ?? shown.taskTime),
    ...(stoppedAt && { durableRunStatus: 'stopped' }),
  };
}

/** While the user has the task, its clock stands still. */
function withPause(task: ChatTask, pause: Pause | undefined): ChatTask {
  const { status, elapsed, taskTime } = task;
  if (!pause) return { ...task };
  const { since, total } = pause;
  // The agents may not have taken a step yet.
  const isBeginning =
    status === 'pending' &&
    since !== undefined &&
    !task.hasWaitConfirm &&
    !hasUnconfirmedPlan(task);
  if (status !== 'running' && !isBeginning) {
    return { ...task, elapsed: Math.max(0, elapsed - total) };
  }
  if (since === undefined) return { ...task, taskTime: taskTime + total };
  const worked = taskTime ? Math.max(0, elapsed + since - taskTime - total) : elapsed;
  return { ...task, status: 'pause', isPending: false, taskTime: 0, elapsed: worked };
}
