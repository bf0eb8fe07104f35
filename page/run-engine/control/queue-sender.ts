import { authStore, getAuthStore } from '#page/foundation/account/auth-store.ts';
import { GrowingPause } from '#page/foundation/requests/growing-pause.ts';
import { reasonOf } from '#page/foundation/requests/service-response.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import type { ChatStore } from '../chat/chat-state.ts';
import { getNotices } from '../chat/neighbours.ts';
import {
  getTaskRecord,
  isRequestWithdrawn,
  isTaskDeleted,
} from '../chat/transcript/task-records.ts';
import { runProjectionStore } from '../events/index.ts';
import { parseContinuationClarification } from '../follow-up-requests.ts';
import { inTurn, sendingTo } from '../in-turn.ts';
import { getProjectStore, projectStore } from '../projects/project-store.ts';
import type { QueuedMessage } from '../projects/project-types.ts';
import { isSessionEnded } from './end-session.ts';
import { startExecution } from './execution-start.ts';
import { hasModel } from './has-model.ts';
import { findInterruptedRun, refreshRuns } from './interrupted-run.ts';
import { isAtWorkElsewhere } from './other-work.ts';
import { admitQueuedMessage } from './send-message.ts';
import { findTaskAtWork, isSessionBusy, isTaskBusy } from './task-state.ts';

interface FailedTry {
  taskId: string;
  /** "Send now", clicked since then, doesn't wait for the next try. */
  sendNow?: boolean;
  /** What the user was told. */
  reason?: string;
  /** Epoch milliseconds. */
  retryAt: number;
}

/**
 * Sends the session's waiting messages one after the other, whenever nothing else is at work there. Returns a
 * function that stops it.
 */
export function sendQueuedMessages(projectId: string): () => void {
  let refusal: FailedTry | undefined;
  const retryPause = new GrowingPause(1000, 15_000);
  let retryTimer: ReturnType<typeof setTimeout> | undefined;
  let isLookDue = false;
  let isStopped = false;

  /**
   * Waits for the current change to be complete. A session that ends, for example, ends its task
   * first, and no message may start in between.
   */
  function lookSoon(): void {
    if (isLookDue) return;
    isLookDue = true;
    queueMicrotask(() => {
      isLookDue = false;
      if (!isStopped) look();
    });
  }

  function look(): void {
    const next = nextQueued(projectId);
    // After a reload nobody may have opened the session.
    if (next && !getProjectStore().getActiveChatStore(projectId)) {
      const anywhere = { requireActiveSelection: false };
      void getProjectStore().hydrateProjectFromCloudHistory(projectId, anywhere);
    }
    if (!next || !isFree(projectId)) return;
    const isRefused = refusal?.taskId === next.task_id && refusal.sendNow === next.sendNow;
    const wait = refusal && isRefused ? refusal.retryAt - Date.now() : 0;
    clearTimeout(retryTimer);
    if (wait > 0) retryTimer = setTimeout(lookSoon, wait);
    else void send(next);
  }

  async function send(next: QueuedMessage): Promise<void> {
    const { markQueuedMessageAsProcessing } = getProjectStore();
    const { task_id: taskId } = next;
    // The remote control sends messages too, and may have been faster.
    if (!markQueuedMessageAsProcessing(projectId, taskId)) return;
    await inTurn(sendingTo(projectId), () => sendClaimed(next));
  }

  async function sendClaimed(next: QueuedMessage): Promise<void> {
    const { removeQueuedMessage, setQueuedMessageProcessing } = getProjectStore();
    const { task_id: taskId, executionId } = next;
    // Another tab has sent or removed it while this one was waiting for its turn.
    const record = getTaskRecord(taskId);
    if (isTaskDeleted(taskId) || (record && !record.isWaiting)) {
      removeQueuedMessage(projectId, taskId);
      return;
    }
    // Look again at what has happened while this message was waiting for its turn: the last task
    // may have been interrupted, the session may have ended, or the user may have begun another
    // task.
    await refreshRuns(projectId);
    const otherTaskId = findTaskAtWork(getProjectStore().getActiveChatStore(projectId));
    if (otherTaskId || (!executionId && isHeldBack(projectId, next))) {
      setQueuedMessageProcessing(projectId, taskId, false);
      return;
    }
    if (await isAtWorkElsewhere(projectId)) {
      // The other run's task is being loaded. This may fail, so don't rely on its end to send the
      // message.
      tryLater(next);
      return;
    }
    try {
      await (executionId ? startExecution(projectId, next) : admitQueuedMessage(projectId, next));
      refusal = undefined;
      removeQueuedMessage(projectId, taskId);
    } catch (error) {
      console.error('[FollowUpQueue] Failed to admit queued message', error);
      const clarification = parseContinuationClarification(error);
      if (clarification) {
        removeQueuedMessage(projectId, taskId);
        getNotices().error(clarification.message);
        return;
      }
      tryLater(next, reasonOf(error, translate('chat.send-queued-message-failed')));
    }
  }

  function tryLater({ task_id: taskId, sendNow }: QueuedMessage, reason?: string): void {
    const before = refusal?.taskId === taskId ? refusal : undefined;
    // The user is told once for each reason, not for each try.
    if (reason && before?.reason !== reason) getNotices().error(reason);
    if (!before) retryPause.reset();
    refusal = { taskId, sendNow, reason, retryAt: Date.now() + retryPause.next() };
    getProjectStore().setQueuedMessageProcessing(projectId, taskId, false);
  }

  let chat: ChatStore | null = null;
  let stopFollowing = () => {};
  function followChat(): void {
    const shown = getProjectStore().getActiveChatStore(projectId);
    if (shown !== chat) {
      stopFollowing();
      chat = shown;
      stopFollowing = shown?.subscribe(lookSoon) ?? (() => {});
    }
    void getProjectStore().reconcileQueuedMessages(projectId);
    lookSoon();
  }
  followChat();
  const stops = [
    projectStore.subscribe(followChat),
    authStore.subscribe(lookSoon),
    runProjectionStore.subscribeProject(projectId, lookSoon),
  ];
  return () => {
    isStopped = true;
    clearTimeout(retryTimer);
    stopFollowing();
    for (const stop of stops) stop();
  };
}

export function hasWaiting(projectId: string): boolean {
  return unclaimed(projectId).length > 0;
}

/**
 * Returns the message to send next. Those of automations don't wait for decisions of the user, who
 * may be away.
 */
function nextQueued(projectId: string): QueuedMessage | undefined {
  // Nothing is sent until the user has signed in again.
  if (!getAuthStore().token) return undefined;
  const canBegin = hasModel(projectId);
  const queue = unclaimed(projectId).filter(
    (one) => one.executionId || (canBegin && !isHeldBack(projectId, one)),
  );
  return queue.find(({ sendNow }) => sendNow) ?? queue[0];
}

function unclaimed(projectId: string): QueuedMessage[] {
  const queue = getProjectStore().projects[projectId]?.queuedMessages ?? [];
  return queue.filter(({ processing }) => !processing);
}

function isFree(projectId: string): boolean {
  const { getActiveChatStore, historyLoadingProjectIds } = getProjectStore();
  const { tasks = {}, activeTaskId } = getActiveChatStore(projectId)?.getState() ?? {};
  const task = tasks[activeTaskId ?? ''];
  return (
    task !== undefined &&
    !task.activeAsk &&
    !isTaskBusy(task) &&
    !isSessionBusy(projectId) &&
    // While tasks are being loaded, the one at work may still be missing.
    !historyLoadingProjectIds[projectId]
  );
}

/**
 * Whether the message waits until the user has decided how the session continues. A message sent
 * from another device after the interruption is such a decision.
 */
function isHeldBack(projectId: string, queued: QueuedMessage): boolean {
  const { source, timestamp, sendNow } = queued;
  if (isSessionEnded(projectId)) return true;
  const isOwn = source !== 'remote_control';
  // The message builds on a request that the user has taken back to rewrite.
  if (isOwn && !sendNow && isRequestWithdrawn(projectId)) return true;
  const interrupted = findInterruptedRun(projectId);
  if (!interrupted) return false;
  return isOwn || timestamp < Date.parse(interrupted.updatedAt);
}
