import { generateId } from '#page/foundation/ids.ts';
import { inTurn } from '#page/foundation/in-turn.ts';
import { localDelete, localPost } from '#page/foundation/requests/local-backend.ts';
import { at } from '#page/foundation/requests/paths.ts';
import {
  isNotFound,
  reasonOf,
  requireAccepted,
} from '#page/foundation/requests/service-response.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import type { ChatStore, TaskStart } from '../chat/chat-state.ts';
import { haveSettingsChanged } from '../chat/start/gather-settings.ts';
import { buildProjectContext } from '../chat/start/project-context.ts';
import { startTask } from '../chat/start/start-task.ts';
import { findSessionStream, hasTaskStream, type TaskStream } from '../chat/stream/task-streams.ts';
import { endUnstartedTask } from '../chat/task/end-task.ts';
import { beginTask } from '../chat/task/recorded-tasks.ts';
import type { TaskRecord } from '../chat/transcript/task-record.ts';
import { getTaskRecord } from '../chat/transcript/task-records.ts';
import { runEventIngressRegistry } from '../events/index.ts';
import { parseContinuationClarification } from '../follow-up-requests.ts';
import { activeTaskOf } from '../projects/chat-actions.ts';
import { getProjectStore } from '../projects/project-store.ts';
import { reopenSession } from './end-session.ts';
import { keepWaiting, queueMessage, showWaiting } from './message-queue.ts';
import { type OutgoingMessage, sendingTo } from './outgoing-message.ts';
import { Refusal } from './refusal.ts';
import { findSessionMode } from './session-mode.ts';
import { skipTask } from './stop-task.ts';
import { canContinue, isSessionBusy } from './task-state.ts';

/** Makes the message the session's next task, or queues it while another one is at work. */
export async function sendMessage(
  message: OutgoingMessage,
  taskId = generateId(),
): Promise<'queued' | 'sent'> {
  const { projectId } = message;
  const kept = keepWaiting(message, taskId);
  if (!isSessionBusy(projectId) && (await beginInTurn(message, taskId))) return 'sent';
  // Whoever has written it sees it at once, however long the backend takes.
  showWaiting(message, taskId);
  await kept;
  await queueMessage(message, taskId);
  return 'queued';
}

/** Returns false if another task begins first, for example in another tab. */
async function beginInTurn(message: OutgoingMessage, taskId: string): Promise<boolean> {
  const { projectId } = message;
  let isWaiting = true;
  let stopLooking = () => {};
  const overtaken = new Promise<false>((resolve) => {
    const look = () => {
      if (!isWaiting || !isSessionBusy(projectId)) return;
      isWaiting = false;
      resolve(false);
    };
    stopLooking = getProjectStore().getActiveChatStore(projectId)?.subscribe(look) ?? (() => {});
  });
  const begun = inTurn(sendingTo(projectId), async () => {
    // A run that this page doesn't know of makes the backend refuse, and the message waits after all.
    if (!isWaiting || isSessionBusy(projectId)) return false;
    isWaiting = false;
    await beginNextTask(message, taskId);
    return true;
  });
  return Promise.race([begun, overtaken]).finally(stopLooking);
}

/**
 * Begins the message's task: in the stream of the session's last task if it is still open, or else in a new one.
 * Call this in the session's turn, while nothing is at work there. A failure is shown in the task, and thrown.
 */
export async function beginNextTask(
  message: OutgoingMessage,
  taskId: string,
  more: Pick<TaskStart, 'awaitAdmission'> = {},
): Promise<void> {
  const { projectId, text: question, attaches, reviewHandoffIds, executionId } = message;
  reopenSession(projectId);
  const chat = getProjectStore().getActiveChatStore(projectId);
  const last = activeTaskOf(chat);
  const stream = last && canContinue(last) ? findSessionStream(projectId) : null;
  if (chat && stream && (await goOn(chat, stream, message, taskId))) return;
  await startTask(taskId, {
    projectId,
    question,
    attaches,
    sessionMode: findSessionMode(projectId),
    preserveTaskId: true,
    settingsBefore: stream?.settings,
    ...more,
    ...(executionId && { executionId }),
    ...(reviewHandoffIds.length > 0 && { reviewHandoffIds }),
  });
}

/**
 * Returns false if the task needs a stream of its own, because the user has changed the settings or the backend has
 * restarted. The agents remember the session all the same.
 */
async function goOn(
  chat: ChatStore,
  stream: TaskStream,
  message: OutgoingMessage,
  taskId: string,
): Promise<boolean> {
  const { projectId, text: question, attaches, reviewHandoffIds, executionId, target } = message;
  const saved = beginTask(chat, {
    taskId,
    projectId,
    createdAt: Date.now(),
    question,
    attaches: [...attaches],
    sessionMode: findSessionMode(projectId),
    answers: [],
    ...(executionId && { executionId }),
  });
  const { setActiveTaskId, setNextTaskId } = chat.getState();
  setNextTaskId(taskId);
  setActiveTaskId(taskId);
  const isStopped = () => getTaskRecord(taskId)?.stoppedAt !== undefined;
  // Read while the task is saved, because the message waits for both.
  const changing = stream.settings && haveSettingsChanged(projectId, stream.settings);
  try {
    await saved;
    if (await changing) {
      if (isStopped()) return true;
      setNextTaskId(null);
      await endStream(projectId, stream);
      return false;
    }
    // The id keeps a repeated request from starting a second task.
    const answer = await localPost(at('/chat/{projectId}', { projectId }), {
      question,
      task_id: taskId,
      attaches: attaches.map(({ filePath }) => filePath),
      project_context: buildProjectContext(projectId, taskId),
      ...(reviewHandoffIds.length > 0 && { review_handoff_ids: reviewHandoffIds }),
      target,
    });
    requireAccepted(answer);
    // The user has stopped the task in the meantime.
    if (isStopped()) await skipTask(projectId);
    // The session's stream may break before it comes to this task.
    runEventIngressRegistry.ensureLocal(projectId, taskId);
    return true;
  } catch (error) {
    // If the stream has continued with the task, only the answer was lost.
    if (hasTaskStream(taskId) || isStopped()) return true;
    setNextTaskId(null);
    if (isNotFound(error)) return false;
    endUnstartedTask(taskId, explain(error));
    throw new Refusal(error, translate('chat.follow-up-failed'));
  }
}

async function endStream(projectId: string, { controller }: TaskStream): Promise<void> {
  controller.abort();
  await localDelete(at('/chat/{projectId}', { projectId })).catch((error) =>
    console.warn(`The backend keeps the chat of session ${projectId}:`, error),
  );
}

function explain(error: unknown): NonNullable<TaskRecord['notice']> {
  const clarification = parseContinuationClarification(error);
  const message =
    clarification?.message ?? reasonOf(error, translate('chat.follow-up-start-failed'));
  return clarification
    ? { text: translate('chat.control-input-required-message', { message }), isFailure: false }
    : { text: translate('chat.error-message', { message }), isFailure: true };
}
