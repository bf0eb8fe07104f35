import { authStore, getAuthStore } from '#page/foundation/account/auth-store.ts';
import { GrowingPause } from '#page/foundation/requests/growing-pause.ts';
import { listPendingFollowUps } from '../follow-up-requests.ts';
import { getProjectStore, projectStore } from '../projects/project-store.ts';
import { onRunReport } from '../reports.ts';
import { queueRefused } from './message-queue.ts';
import { sendQueuedMessages } from './queue-sender.ts';

/** Messages from other devices enter the queue through the remote control. */
const OWN_SOURCES = ['local', 'scheduled'] as const;

/** Sends the waiting messages of every session, whichever one is shown. Call once when the page starts. */
export function startSending(): void {
  const senders = new Map<string, () => void>();
  const updateSenders = () => {
    const { projects, activeProjectId } = getProjectStore();
    const isNeeded = (projectId: string) =>
      projectId === activeProjectId || (projects[projectId]?.queuedMessages.length ?? 0) > 0;
    for (const [projectId, stop] of senders) {
      if (isNeeded(projectId)) continue;
      stop();
      senders.delete(projectId);
    }
    for (const projectId of Object.keys(projects)) {
      if (!isNeeded(projectId) || senders.has(projectId)) continue;
      // A sender changes the store as soon as it begins, which calls this function again. The
      // placeholder keeps that call from starting a second one.
      senders.set(projectId, () => {});
      senders.set(projectId, sendQueuedMessages(projectId));
    }
  };
  onRunReport('taskMustWait', queueRefused);
  projectStore.subscribe(updateSenders);
  updateSenders();

  let stopFinding = findWaiting();
  authStore.subscribe(({ token }, before) => {
    if (token === before.token) return;
    stopFinding();
    stopFinding = findWaiting();
  });
}

/**
 * Looks for messages in sessions that the signed-in user hasn't opened yet. Returns a function that stops
 * it.
 */
function findWaiting(): () => void {
  let isStopped = getAuthStore().token === null;
  let stopFollowing = () => {};

  async function find(): Promise<void> {
    const retryPause = new GrowingPause(1000, 15_000);
    while (!isStopped) {
      // The backend may still be starting.
      const listings = await Promise.all(OWN_SOURCES.map(listPendingFollowUps)).catch(() => null);
      if (isStopped) return;
      if (listings) {
        stopFollowing = reconcileOnceListed(listings.flat().map(({ project_id }) => project_id));
        return;
      }
      await retryPause.wait();
    }
  }
  void find();
  return () => {
    isStopped = true;
    stopFollowing();
  };
}

/** Loads the messages of each session as soon as the cloud has listed it. Returns a function that stops it. */
function reconcileOnceListed(projectIds: string[]): () => void {
  const missing = new Set(projectIds);
  const look = () => {
    for (const id of missing) {
      if (!getProjectStore().projects[id]) continue;
      missing.delete(id);
      void getProjectStore().reconcileQueuedMessages(id);
    }
    if (missing.size === 0) stop();
  };
  const stop = projectStore.subscribe(look);
  look();
  return stop;
}
