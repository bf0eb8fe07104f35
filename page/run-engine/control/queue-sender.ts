import { authStore, getAuthStore } from '#page/foundation/account/auth-store.ts';
import { inTurn } from '#page/foundation/in-turn.ts';
import { GrowingPause } from '#page/foundation/requests/growing-pause.ts';
import { localGet } from '#page/foundation/requests/local-backend.ts';
import { at } from '#page/foundation/requests/paths.ts';
import { untilAnswered } from '#page/foundation/requests/repeat-lost-request.ts';
import { isDeleted, reasonOf } from '#page/foundation/requests/service-response.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import type { ChatStore } from '../chat/chat-state.ts';
import { getNotices } from '../chat/neighbours.ts';
import { isForBusySession } from '../chat/stream/admission-error.ts';
import { closeSessionStream } from '../chat/stream/task-streams.ts';
import {
  getTaskRecord,
  isRequestWithdrawn,
  isTaskDeleted,
} from '../chat/transcript/task-records.ts';
import { runProjectionStore } from '../events/index.ts';
import { parseContinuationClarification } from '../follow-up-requests.ts';
import { activeTaskOf } from '../projects/chat-actions.ts';
import { getProjectStore, projectStore } from '../projects/project-store.ts';
import type { QueuedMessage } from '../projects/project-types.ts';
import { hideTask } from '../projects/shown-changes.ts';
import { isSessionEnded } from './end-session.ts';
import { carryOutExecution } from './execution-message.ts';
import { hasModel } from './has-model.ts';
import { findInterruptedRun, refreshRuns } from './interrupted-run.ts';
import { keepWaiting } from './message-queue.ts';
import { isAtWorkElsewhere } from './other-work.ts';
import { sendingTo } from './outgoing-message.ts';
import { Refusal } from './refusal.ts';
import { beginNextTask } from './send-message.ts';
import { isSessionBusy } from './task-state.ts';

interface FailedTry {
  /** "Send now", clicked since then, doesn't wait for the next try. */
  sendNow?: boolean;
  /** What the user was told. */
  reason?: string;
  /** The message itself was refused, and not because of anything that concerns the others too. */
  isUnfit: boolean;
  pause: GrowingPause;
  /** Epoch milliseconds. */
  retryAt: number;
}

/** The statuses of answers to requests that are wrong in themselves. */
const UNFIT = [400, 413, 422];

/**
 * Sends the session's waiting messages one after the other, whenever nothing else is at work there. Returns a
 * function that stops it.
 */
export function sendQueuedMessages(projectId: string): () => void {
  const failures = new Map<string, FailedTry>();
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
    const ready = findReady(projectId);
    if (ready.length === 0) return;
    // After a reload nobody may have opened the session.
    if (!getProjectStore().getActiveChatStore(projectId)) {
      const anywhere = { requireActiveSelection: false };
      void getProjectStore().hydrateProjectFromCloudHistory(projectId, anywhere);
    }
    if (!isFree(projectId)) return;
    clearTimeout(retryTimer);
    let wait = Number.POSITIVE_INFINITY;
    for (const next of ready) {
      const failure = failures.get(next.task_id);
      const isDue = !failure || failure.retryAt <= Date.now();
      if (isDue || (next.sendNow && !failure.sendNow)) return void send(next);
      wait = Math.min(wait, failure.retryAt - Date.now());
      // Those behind it keep their place, as they would fail too.
      if (!failure.isUnfit) break;
    }
    retryTimer = setTimeout(lookSoon, wait);
  }

  async function send(next: QueuedMessage): Promise<void> {
    getProjectStore().setQueuedMessageProcessing(projectId, next.task_id, true);
    await inTurn(sendingTo(projectId), () => sendClaimed(next));
  }

  async function sendClaimed(next: QueuedMessage): Promise<void> {
    const { removeQueuedMessage, setQueuedMessageProcessing } = getProjectStore();
    const { task_id: id } = next;
    // Another tab has sent or removed it while this one was waiting for its turn.
    const record = getTaskRecord(id);
    if (isTaskDeleted(id) || (record && !record.isWaiting)) {
      removeQueuedMessage(projectId, id);
      return;
    }
    // Look again at what has happened meanwhile: the last task may have been interrupted, the session may
    // have ended, or the user may have begun another task.
    const [isElsewhere] = await Promise.all([isAtWorkElsewhere(projectId), refreshRuns(projectId)]);
    if (isStopped) return;
    // The other run's task is being loaded. This may fail, so don't rely on its end to send the message.
    if (isElsewhere) return tryLater(next);
    if (isSessionBusy(projectId, id) || isHeldBack(projectId, next)) {
      setQueuedMessageProcessing(projectId, id, false);
      return;
    }
    const shownId = chat?.getState().activeTaskId ?? null;
    try {
      await begin(projectId, next);
    } catch (error) {
      // The user has signed out or deleted the session.
      if (isStopped) return;
      const cause = error instanceof Refusal ? error.cause : error;
      console.error('[FollowUpQueue] Failed to admit queued message', cause);
      const clarification = parseContinuationClarification(cause);
      const reason = reasonOf(cause, translate('chat.send-queued-message-failed'));
      if (!clarification && !isDeleted(cause)) {
        if (!next.executionId) takeBack(projectId, next);
        chat?.getState().setActiveTaskId(shownId);
        if (isForBusySession(cause)) return tryLater(next);
        const isUnfit = UNFIT.includes((cause as { status?: number }).status ?? 0);
        return tryLater(next, reason, isUnfit);
      }
      // The chat shows the message, and why it must be rephrased or sent in another session.
      getNotices().error(clarification?.message ?? reason);
    }
    failures.delete(id);
    removeQueuedMessage(projectId, id);
  }

  function tryLater(
    { task_id: taskId, sendNow }: QueuedMessage,
    reason?: string,
    isUnfit = false,
  ): void {
    const before = failures.get(taskId);
    // The user is told once for each reason, not for each try.
    if (reason && before?.reason !== reason) getNotices().error(reason);
    const pause = before?.pause ?? new GrowingPause(1000, 15_000);
    const retryAt = Date.now() + pause.next();
    failures.set(taskId, { sendNow, reason, isUnfit, pause, retryAt });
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

/** Fails if the message must be tried again or rephrased. */
async function begin(projectId: string, queued: QueuedMessage): Promise<void> {
  const { task_id: id, content: text, attaches, reviewHandoffIds = [], target } = queued;
  const { executionId } = queued;
  const message = { projectId, text, attaches, reviewHandoffIds, target, executionId };
  const beginAs = (taskId: string) => beginNextTask(message, taskId, { awaitAdmission: true });
  if (executionId) return carryOutExecution(projectId, queued, beginAs);
  // While the backend is away, the message must not seem to begin with every try.
  const { has_lock } = await untilAnswered(() =>
    localGet(at('/chat/{projectId}/status', { projectId })),
  );
  if (!has_lock) closeSessionStream(projectId);
  await beginAs(id);
}

/** The message waits again, with its files, in every tab and after a reload. */
function takeBack(projectId: string, queued: QueuedMessage): void {
  const { task_id: taskId, content: text, attaches, timestamp } = queued;
  hideTask(projectStore, { projectId, taskId });
  void keepWaiting({ projectId, text, attaches }, taskId, timestamp);
}

/** Returns the messages that may be sent, in their order. */
function findReady(projectId: string): QueuedMessage[] {
  // Nothing is sent until the user has signed in again.
  if (!getAuthStore().token) return [];
  const canBegin = hasModel(projectId);
  const all = getProjectStore().projects[projectId]?.queuedMessages ?? [];
  const ready = all.filter(
    (one) => !one.processing && (one.executionId || canBegin) && !isHeldBack(projectId, one),
  );
  const rank = ({ sendNow }: QueuedMessage) => (sendNow ? 0 : 1);
  return ready.sort((a, b) => rank(a) - rank(b));
}

function isFree(projectId: string): boolean {
  const { getActiveChatStore, historyLoadingProjectIds } = getProjectStore();
  const shown = activeTaskOf(getActiveChatStore(projectId));
  // While tasks are being loaded, the one at work may still be missing.
  if (!shown || shown.activeAsk || historyLoadingProjectIds[projectId]) return false;
  return !isSessionBusy(projectId);
}

/**
 * Whether the message waits until the user has decided how the session continues. A message sent
 * from another device after the interruption is such a decision, also for those that came from there before.
 * Automations don't wait for the user, who may be away.
 */
function isHeldBack(projectId: string, queued: QueuedMessage): boolean {
  const { source, sendNow, executionId } = queued;
  if (executionId) return false;
  if (isSessionEnded(projectId)) return true;
  const isOwn = source !== 'remote_control';
  // The message builds on a request that the user has taken back to rewrite.
  if (isOwn && !sendNow && isRequestWithdrawn(projectId)) return true;
  const interrupted = findInterruptedRun(projectId);
  if (!interrupted) return false;
  return isOwn || !hasDeviceSpokenSince(projectId, Date.parse(interrupted.updatedAt));
}

function hasDeviceSpokenSince(projectId: string, time: number): boolean {
  const queue = getProjectStore().projects[projectId]?.queuedMessages ?? [];
  return queue.some(({ source, timestamp }) => source === 'remote_control' && timestamp >= time);
}
