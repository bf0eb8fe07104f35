import { inTurn } from '#page/foundation/in-turn.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { deleteUnstartedTask } from '../chat/reporting/run-history.ts';
import {
  deleteTaskRecord,
  getTaskRecord,
  saveTaskRecord,
} from '../chat/transcript/task-records.ts';
import {
  cancelFollowUpRequest,
  createFollowUpRequest,
  type NewFollowUpRequest,
  prioritizeFollowUpRequest,
} from '../follow-up-requests.ts';
import { getProjectStore, projectStore } from '../projects/project-store.ts';
import type { QueuedMessage } from '../projects/project-types.ts';
import { messageOf } from '../projects/queue-actions.ts';
import { hideTask } from '../projects/shown-changes.ts';
import { type RunReport, reportRun } from '../reports.ts';
import { reopenSession } from './end-session.ts';
import { executionTaskId, isBegun, withdrawExecution } from './execution-message.ts';
import { type OutgoingMessage, sendingTo } from './outgoing-message.ts';
import { Refusal, Unsent } from './refusal.ts';
import { skipTask } from './stop-task.ts';
import { discardAttachments } from './stored-attachments.ts';
import { findTaskAtWork } from './task-state.ts';

/**
 * Saves the waiting message in this browser, so that it is also sent after a reload. The backend's
 * own copy has only the paths of its files.
 */
export function keepWaiting(
  { projectId, text: question, attaches }: Pick<OutgoingMessage, 'projectId' | 'text' | 'attaches'>,
  taskId: string,
  createdAt = Date.now(),
): Promise<void> {
  return saveTaskRecord({
    taskId,
    projectId,
    createdAt,
    question,
    attaches: [...attaches],
    answers: [],
    isWaiting: true,
  });
}

/** Shows a message that this page has recorded in the queue, before the backend has it. */
export function showWaiting(
  { projectId, reviewHandoffIds }: OutgoingMessage,
  taskId: string,
  sendNow = false,
): void {
  const record = getTaskRecord(taskId);
  if (!record?.isWaiting) return;
  const message = { ...messageOf(record), reviewHandoffIds, sendNow };
  getProjectStore().addQueuedMessage(projectId, message);
}

/** Queues a message that this page has recorded. The backend gets it too, for pages that are opened later. */
export async function queueMessage(
  message: OutgoingMessage,
  requestId: string,
  {
    source = 'local',
    sourceCommandId,
  }: Pick<NewFollowUpRequest, 'source' | 'sourceCommandId'> = {},
): Promise<void> {
  const { projectId, text: content, attaches, reviewHandoffIds, target } = message;
  const { reconcileQueuedMessages, addQueuedMessage } = getProjectStore();
  try {
    await createFollowUpRequest({
      projectId,
      requestId,
      content,
      attachmentPaths: attaches.map(({ filePath }) => filePath),
      reviewHandoffIds,
      source,
      sourceCommandId,
    });
  } catch (error) {
    // The backend may have it, and only its answer got lost.
    await reconcileQueuedMessages(projectId);
    const queued = findQueued(projectId, requestId);
    // What comes from the backend has a source.
    if (!queued?.source && !queued?.processing) {
      console.error('[FollowUpQueue] Failed to persist message', error);
      if (queued) getProjectStore().removeQueuedMessage(projectId, requestId);
      void deleteTaskRecord(requestId);
      throw new Unsent(error, translate('chat.queue-message-failed'));
    }
  }
  const record = getTaskRecord(requestId);
  if (!record?.isWaiting) {
    // Another tab was quicker, and has sent it.
    cancelFollowUpRequest(projectId, requestId).catch(() => {});
    return;
  }
  if (findQueued(projectId, requestId)) return;
  addQueuedMessage(projectId, { ...messageOf(record), source, reviewHandoffIds, target });
}

/** Lets a message wait whose task the backend refused, because another one was a moment earlier. */
export async function queueRefused(refused: RunReport<'taskMustWait'>): Promise<void> {
  const { projectId, taskId, reviewHandoffIds } = refused;
  const record = getTaskRecord(taskId);
  // The user has stopped it meanwhile.
  if (!record || record.stoppedAt) return;
  const { question: text, attaches, createdAt } = record;
  const message = { projectId, text, attaches, reviewHandoffIds };
  hideTask(projectStore, record);
  await keepWaiting(message, taskId, createdAt);
  // It was about to begin, so whatever waited then still waits for it.
  showWaiting(message, taskId, true);
}

export function findQueued(projectId: string, requestId: string) {
  const queue = getProjectStore().projects[projectId]?.queuedMessages;
  return queue?.find(({ task_id }) => task_id === requestId);
}

/** Tasks that were asked to end: asking again would end the one that follows. */
const stoppedTaskIds = new Set<string>();

/** Sends the message before the others, and ends the running task for it. Returns whether there was one. */
export async function sendQueuedNow(projectId: string, requestId: string): Promise<boolean> {
  const chat = getProjectStore().getActiveChatStore(projectId);
  const taskId = findTaskAtWork(chat);
  try {
    await prioritizeFollowUpRequest(projectId, requestId);
    getProjectStore().prioritizeQueuedMessage(projectId, requestId);
    reopenSession(projectId);
    if (!taskId || findTaskAtWork(chat) !== taskId || stoppedTaskIds.has(taskId)) return false;
    stoppedTaskIds.add(taskId);
    await skipTask(projectId).catch((error) => {
      stoppedTaskIds.delete(taskId);
      throw error;
    });
    return true;
  } catch (error) {
    console.error('[FollowUpQueue] Failed to stop active Run', error);
    throw new Refusal(error, translate('chat.send-queued-message-now-failed'));
  }
}

export async function removeQueuedMessage(projectId: string, requestId: string): Promise<void> {
  const { markQueuedMessageAsProcessing, setQueuedMessageProcessing } = getProjectStore();
  const queued = findQueued(projectId, requestId);
  if (!queued) {
    console.error(`Task with id ${requestId} not found in project queue`);
    return;
  }
  // Claims the message, so that no sender takes it meanwhile.
  if (!markQueuedMessageAsProcessing(projectId, requestId)) return;
  try {
    await withdraw(projectId, queued);
    getProjectStore().removeQueuedMessage(projectId, requestId);
  } catch (error) {
    setQueuedMessageProcessing(projectId, requestId, false);
    console.error(`[ChatBox] Failed to cancel task ${requestId}:`, error);
    throw new Refusal(error, translate('chat.unknown-error'));
  }
}

/**
 * For a session that is being deleted. Its queue goes with it: removing hundreds of messages one by one
 * would draw the others each time.
 */
export async function withdrawQueue(projectId: string): Promise<void> {
  const { projects, markQueuedMessageAsProcessing } = getProjectStore();
  const claimed = (projects[projectId]?.queuedMessages ?? []).filter(({ task_id }) =>
    markQueuedMessageAsProcessing(projectId, task_id),
  );
  await Promise.allSettled(claimed.map((queued) => withdraw(projectId, queued)));
}

async function withdraw(projectId: string, queued: QueuedMessage): Promise<void> {
  const { task_id: requestId, executionId, attaches } = queued;
  if (executionId) await cancelExecution(projectId, queued, executionId);
  else await cancelFollowUpRequest(projectId, requestId);
  deleteUnstartedTask(requestId);
  discardAttachments(attaches);
}

/** In the session's turn, because another tab may be about to begin it. */
function cancelExecution(projectId: string, queued: QueuedMessage, executionId: string) {
  return inTurn(sendingTo(projectId), async () => {
    if (await isBegun(projectId, queued)) return;
    // First, because if the backend kept the message, it would come back and run.
    await withdrawExecution(projectId, queued);
    deleteUnstartedTask(executionTaskId(queued));
    await reportRun('executionChanged', {
      executionId,
      projectId,
      change: { status: 'cancelled', error_message: 'Task was removed from queue by user.' },
    });
  });
}
