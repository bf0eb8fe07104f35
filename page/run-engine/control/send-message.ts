import { generateId } from '#page/foundation/ids.ts';
import { localDelete, localGet, localPost } from '#page/foundation/requests/local-backend.ts';
import { at } from '#page/foundation/requests/paths.ts';
import {
  isNotFound,
  reasonOf,
  requireAccepted,
} from '#page/foundation/requests/service-response.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import type { ChatStore } from '../chat/chat-state.ts';
import { buildProjectContext } from '../chat/start/project-context.ts';
import { settingsOf } from '../chat/start/start-task.ts';
import { findSessionStream, hasTaskStream } from '../chat/stream/task-streams.ts';
import { endUnstartedTask } from '../chat/task/end-task.ts';
import { beginTask } from '../chat/task/recorded-tasks.ts';
import { getTaskRecord } from '../chat/transcript/task-records.ts';
import { runEventIngressRegistry } from '../events/index.ts';
import { parseContinuationClarification } from '../follow-up-requests.ts';
import { inTurn, sendingTo } from '../in-turn.ts';
import { getProjectStore } from '../projects/project-store.ts';
import type { QueuedMessage } from '../projects/project-types.ts';
import { reopenSession } from './end-session.ts';
import { keepWaiting, queueMessage } from './message-queue.ts';
import { isAtWorkElsewhere } from './other-work.ts';
import type { OutgoingMessage } from './outgoing-message.ts';
import { Refusal } from './refusal.ts';
import { findSessionMode } from './session-mode.ts';
import { skipTask } from './stop-task.ts';
import { canContinue, isSessionBusy } from './task-state.ts';

/** Makes the message the session's next task, or queues it while another one is at work. */
export async function sendMessage(message: OutgoingMessage): Promise<'queued' | 'sent'> {
  const { projectId } = message;
  const taskId = generateId();
  const kept = keepWaiting(message, taskId);
  if (!isSessionBusy(projectId)) {
    const isSent = await inTurn(sendingTo(projectId), async () => {
      if (isSessionBusy(projectId) || (await isAtWorkElsewhere(projectId))) return false;
      await beginNextTask(message, taskId);
      return true;
    });
    if (isSent) return 'sent';
  }
  await kept;
  await queueMessage(message, taskId);
  return 'queued';
}

/** Call this in the session's turn, while nothing is at work there. */
export async function beginNextTask(message: OutgoingMessage, taskId: string): Promise<void> {
  const { projectId } = message;
  reopenSession(projectId);
  await ((await canGoOn(projectId)) ? continueSession(message, taskId) : startRun(message, taskId));
}

/**
 * Whether the stream of the session's last task takes the next one. With another model or effort, the agents
 * start afresh, with a summary of what happened before.
 */
async function canGoOn(projectId: string): Promise<boolean> {
  const { tasks, activeTaskId } = chatOf(projectId).getState();
  const shown = tasks[activeTaskId ?? ''];
  const stream = findSessionStream(projectId);
  if (!shown || !stream || !canContinue(shown)) return false;
  if (stream.settings === undefined || stream.settings === settingsOf(projectId)) return true;
  stream.controller.abort();
  await localDelete(at('/chat/{projectId}', { projectId })).catch((error) =>
    console.warn(`The backend keeps the chat of session ${projectId}:`, error),
  );
  return false;
}

/** Opens a stream for the message. */
async function startRun(message: OutgoingMessage, taskId: string): Promise<void> {
  try {
    // Nobody may be watching when an automation's task is refused.
    await sendAsNewTask(message, taskId, { awaitAdmission: message.executionId !== undefined });
  } catch (error) {
    console.error('Failed to start task:', error);
    throw new Refusal(error, translate('layout.failed-to-start-task'));
  }
}

/** Gives the message to the stream that carried the session's last task. */
async function continueSession(message: OutgoingMessage, taskId: string): Promise<void> {
  const announced = announceTask(message, taskId);
  try {
    await announced.saved;
    const project_context = buildProjectContext(message.projectId, taskId);
    await postNextMessage(message, taskId, { project_context });
  } catch (error) {
    // The backend has restarted since, and nothing was begun.
    if (isNotFound(error)) {
      announced.withdraw();
      return startRun(message, taskId);
    }
    const reason = translate('chat.follow-up-start-failed');
    announced.fail(reasonOf(error, translate('chat.error-message', { message: reason })));
    throw new Refusal(error, translate('chat.follow-up-failed'));
  }
}

/**
 * Begins the task of a message that has waited, and resolves once the backend has accepted it. A failure is
 * thrown and leaves nothing behind, so that the same message can be tried again.
 */
export async function admitQueuedMessage(projectId: string, queued: QueuedMessage): Promise<void> {
  const { task_id: taskId, content: text, attaches, reviewHandoffIds = [], target } = queued;
  const message: OutgoingMessage = { projectId, text, attaches, reviewHandoffIds, target };
  const { has_lock } = await localGet(at('/chat/{projectId}/status', { projectId }));

  const shownId = chatOf(projectId).getState().activeTaskId ?? '';
  // Without the session's stream, this page wouldn't see the task's steps.
  const isStreamOpen = has_lock && (await canGoOn(projectId));
  if (!isStreamOpen || !(await continueQueued(message, taskId))) {
    await startQueued(message, taskId, shownId);
  }
}

/** Returns false if the backend no longer has the session. */
async function continueQueued(message: OutgoingMessage, taskId: string): Promise<boolean> {
  const announced = announceTask(message, taskId);
  try {
    await announced.saved;
    await postNextMessage(message, taskId);
    return true;
  } catch (error) {
    const clarification = parseContinuationClarification(error);
    // It won't be retried: the chat shows the message, and why it must be rephrased.
    if (clarification) {
      const { message: reason } = clarification;
      announced.fail(translate('chat.control-input-required-message', { message: reason }));
    } else announced.withdraw();
    if (!isNotFound(error)) throw error;
    return false;
  }
}

async function startQueued(message: OutgoingMessage, taskId: string, shownId: string) {
  const chat = chatOf(message.projectId);
  try {
    await sendAsNewTask(message, taskId, { awaitAdmission: true });
    const task = chat.getState().tasks[taskId];
    const hasBegun = task?.status !== 'finished' || task.durableRunStatus !== undefined;
    if (task && !hasBegun) throw new Error(translate('chat.backend-not-ready'));
  } catch (error) {
    // A message that must be rephrased stays in the chat, which already shows why.
    if (!parseContinuationClarification(error)) withdrawTask(message, taskId, shownId);
    throw error;
  }
}

async function sendAsNewTask(
  message: OutgoingMessage,
  taskId: string,
  more: { awaitAdmission?: boolean } = {},
): Promise<void> {
  const { projectId, text: question, attaches, reviewHandoffIds, executionId } = message;
  await chatOf(projectId)
    .getState()
    .startTask(taskId, {
      projectId,
      question,
      attaches,
      sessionMode: findSessionMode(projectId),
      preserveTaskId: true,
      ...more,
      ...(executionId && { executionId }),
      ...(reviewHandoffIds.length > 0 && { reviewHandoffIds }),
    });
}

function chatOf(projectId: string): ChatStore {
  const chat = getProjectStore().getActiveChatStore(projectId);
  if (!chat) throw new Error(translate('chat.selected-session-unavailable'));
  return chat;
}

/** Creates and shows the task with which the open stream will continue. */
function announceTask(message: OutgoingMessage, taskId: string) {
  const { projectId, text, attaches, executionId } = message;
  const chat = chatOf(projectId);
  const shownId = chat.getState().activeTaskId ?? '';
  const saved = beginTask(chat, {
    taskId,
    projectId,
    createdAt: Date.now(),
    question: text,
    attaches: [...attaches],
    sessionMode: findSessionMode(projectId),
    answers: [],
    ...(executionId && { executionId }),
  });
  chat.getState().setNextTaskId(taskId);
  chat.getState().setActiveTaskId(taskId);
  return {
    saved,
    withdraw: () => withdrawTask(message, taskId, shownId),
    fail(text: string) {
      chat.getState().setNextTaskId(null);
      endUnstartedTask(taskId, { text, isFailure: true });
    },
  };
}

/** Undoes the attempt: the message waits again, with its files, in every tab and after a reload. */
function withdrawTask(message: OutgoingMessage, taskId: string, shownId: string): void {
  const chat = chatOf(message.projectId);
  const { activeTaskId, nextTaskId, removeTask, setActiveTaskId, setNextTaskId } = chat.getState();
  removeTask(taskId);
  // An automation's message waits with the backend.
  if (!message.executionId) void keepWaiting(message, taskId);
  if (activeTaskId === taskId) setActiveTaskId(shownId);
  if (nextTaskId === taskId) setNextTaskId(null);
}

async function postNextMessage(
  { projectId, text, attaches, reviewHandoffIds, target }: OutgoingMessage,
  taskId: string,
  more: { project_context?: string } = {},
): Promise<void> {
  const isStopped = () => getTaskRecord(taskId)?.stoppedAt !== undefined;
  try {
    // The id keeps a repeated request from starting a second task.
    const answer = await localPost(at('/chat/{projectId}', { projectId }), {
      question: text,
      task_id: taskId,
      attaches: attaches.map(({ filePath }) => filePath),
      ...more,
      ...(reviewHandoffIds.length > 0 && { review_handoff_ids: reviewHandoffIds }),
      target,
    });
    requireAccepted(answer);
    // The user has stopped the task in the meantime.
    if (isStopped()) await skipTask(projectId);
    // The session's stream may break before it comes to this task.
    runEventIngressRegistry.ensureLocal(projectId, taskId);
  } catch (error) {
    // If the stream has continued with the task, only the answer was lost.
    if (!hasTaskStream(taskId) && !isStopped()) throw error;
  }
}
