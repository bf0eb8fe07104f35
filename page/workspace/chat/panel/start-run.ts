import { localGet, localPost } from '#page/foundation/requests/local-backend.ts';
import { at } from '#page/foundation/requests/paths.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import type { ChatStore } from '#page/run-engine/chat/chat-state.ts';
import { buildProjectContext } from '#page/run-engine/chat/start/project-context.ts';
import { hasSessionStream, hasTaskStream } from '#page/run-engine/chat/stream/task-streams.ts';
import { failureMessage, userMessage } from '#page/run-engine/chat/task/task.ts';
import type { ChatAttachment } from '#page/run-engine/chat/task/task-types.ts';
import { parseContinuationClarification } from '#page/run-engine/follow-ups/follow-ups.ts';
import { getProjectStore } from '#page/run-engine/projects/project-store.ts';
import type { QueuedMessage } from '#page/run-engine/projects/project-types.ts';
import { generateId } from '#page/run-engine/vocabulary.ts';
import { mergeAttachments } from '../composer/index.ts';
import { reasonOf, requireAccepted, tellFailure } from './failures.ts';
import { findSessionMode } from './session-mode.ts';
import { canContinue } from './task-state.ts';

/** What the user said and what goes with it. */
export interface OutgoingMessage {
  projectId: string;
  text: string;
  attaches: ChatAttachment[];
  reviewHandoffIds: string[];
}

/** Opens a stream for the message. Gives whether it went out; the user has been told of a failure. */
export async function startRun(message: OutgoingMessage): Promise<boolean> {
  try {
    await startTask(message);
    return true;
  } catch (error) {
    console.error('Failed to start task:', error);
    tellFailure(error, translate('layout.failed-to-start-task'));
    return false;
  }
}

/** Gives the message to the stream that carried the session's last task. */
export async function continueSession(message: OutgoingMessage): Promise<boolean> {
  const taskId = generateId();
  const announced = announceTask(message, taskId);
  try {
    const project_context = buildProjectContext(message.projectId, taskId);
    await postNextMessage(message, taskId, { project_context });
    return true;
  } catch (error) {
    if (isSessionGone(error)) {
      announced.withdraw();
      return startRun(message);
    }
    const notice = reasonOf(error, '❌ **Error**: Failed to start the follow-up task.');
    announced.fail(notice);
    tellFailure(error, 'Failed to send follow-up.');
    return false;
  }
}

/**
 * Begins the task of a message that has waited. It is admitted when this is done; what fails is thrown
 * and leaves nothing behind, so that the same message can be tried again.
 */
export async function admitQueuedMessage(projectId: string, queued: QueuedMessage): Promise<void> {
  const { task_id: taskId, content: text, attaches, reviewHandoffIds = [] } = queued;
  const message: OutgoingMessage = { projectId, text, attaches, reviewHandoffIds };
  const { has_lock } = await localGet(at('/chat/{projectId}/status', { projectId }));

  const chat = chatOf(projectId);
  const shownId = chat.getState().activeTaskId ?? '';
  const shown = chat.getState().tasks[shownId];
  // Only a page that reads the session's stream would see what comes of it.
  const isStreamOpen =
    has_lock && shown !== undefined && canContinue(shown) && hasSessionStream(projectId);
  if (!isStreamOpen || !(await continueQueued(message, taskId))) {
    await startQueued(message, taskId, shownId);
  }

  // The user may be writing the next message: its files stay in the composer.
  const { tasks, updateTask } = chat.getState();
  const files = tasks[shownId]?.attaches ?? [];
  if (files.length === 0) return;
  updateTask(shownId, { attaches: [] });
  updateTask(taskId, ({ attaches: newer }) => ({ attaches: mergeAttachments(files, newer) }));
}

/** False when the backend has no such session any more. */
async function continueQueued(message: OutgoingMessage, taskId: string): Promise<boolean> {
  const announced = announceTask(message, taskId);
  try {
    await postNextMessage(message, taskId);
    return true;
  } catch (error) {
    const clarification = parseContinuationClarification(error);
    // It won't be tried again: the user finds the words in the chat, and why they need others.
    if (clarification) {
      const { message: reason } = clarification;
      announced.fail(translate('chat.control-input-required-message', { message: reason }));
    } else announced.withdraw();
    if (!isSessionGone(error)) throw error;
    return false;
  }
}

async function startQueued(message: OutgoingMessage, taskId: string, shownId: string) {
  const chat = chatOf(message.projectId);
  try {
    await startTask(message, taskId);
    const task = chat.getState().tasks[taskId];
    const hasBegun = task?.status !== 'finished' || task.durableRunStatus !== undefined;
    if (task && !hasBegun) throw new Error(translate('chat.backend-not-ready'));
  } catch (error) {
    // As above; the run itself has said why.
    if (!parseContinuationClarification(error)) withdrawTask(chat, taskId, shownId);
    throw error;
  }
}

/** Under a given id it is over only when the backend has admitted the run. */
async function startTask(message: OutgoingMessage, taskId?: string): Promise<void> {
  const { projectId, text: question, attaches, reviewHandoffIds } = message;
  const sessionMode = findSessionMode(projectId) ?? 'single-agent';
  const { getProjectById, updateProject } = getProjectStore();
  // The first task settles how the session works.
  if (!getProjectById(projectId)?.mode) updateProject(projectId, { mode: sessionMode });
  await chatOf(projectId)
    .getState()
    .startTask(taskId ?? '', {
      projectId,
      question,
      attaches,
      sessionMode,
      ...(taskId && { preserveTaskId: true, awaitAdmission: true }),
      ...(reviewHandoffIds.length > 0 && { reviewHandoffIds }),
    });
}

function chatOf(projectId: string): ChatStore {
  const chat = getProjectStore().getActiveChatStore(projectId);
  if (!chat) throw new Error(translate('chat.selected-session-unavailable'));
  return chat;
}

/** Makes the task that the open stream shall go on with, and shows it. */
function announceTask({ projectId, text, attaches }: OutgoingMessage, taskId: string) {
  const sessionMode = findSessionMode(projectId) ?? 'single-agent';
  const chat = chatOf(projectId);
  const shownId = chat.getState().activeTaskId ?? '';
  const { create, setNextTaskId, setNextExecutionId, updateTask } = chat.getState();
  setNextExecutionId(shownId, undefined);
  setNextTaskId(taskId);
  create(taskId);
  updateTask(taskId, {
    sessionMode,
    isPending: true,
    hasMessages: true,
    messages: [userMessage(text, { attaches: [...attaches] })],
  });
  return {
    withdraw: () => withdrawTask(chat, taskId, shownId),
    fail(notice: string) {
      setNextTaskId(null);
      updateTask(taskId, ({ messages }) => ({
        isPending: false,
        status: 'finished',
        messages: [...messages, failureMessage(notice)],
      }));
    },
  };
}

/** As if it had never been tried. */
function withdrawTask(chat: ChatStore, taskId: string, shownId: string): void {
  const { activeTaskId, nextTaskId, removeTask, setActiveTaskId, setNextTaskId } = chat.getState();
  removeTask(taskId);
  if (activeTaskId === taskId) setActiveTaskId(shownId);
  if (nextTaskId === taskId) setNextTaskId(null);
}

async function postNextMessage(
  { projectId, text, attaches, reviewHandoffIds }: OutgoingMessage,
  taskId: string,
  more: { project_context?: string } = {},
): Promise<void> {
  try {
    const answer = await localPost(at('/chat/{projectId}', { projectId }), {
      question: text,
      task_id: taskId,
      attaches: attaches.map(({ filePath }) => filePath),
      ...more,
      ...(reviewHandoffIds.length > 0 && { review_handoff_ids: reviewHandoffIds }),
    });
    requireAccepted(answer);
  } catch (error) {
    // Only the answer got lost when the stream has gone on to the task.
    if (!hasTaskStream([taskId])) throw error;
  }
}

/** As after a restart of the backend: nothing was begun. */
function isSessionGone(error: unknown): boolean {
  return (error as { status?: number }).status === 404;
}
