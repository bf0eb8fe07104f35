import { getSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { listPendingFollowUps } from '#page/run-engine/follow-up-requests.ts';
import { getProjectStore } from '#page/run-engine/projects/index.ts';

/** Queues the messages of other devices that an earlier page has left with the backend. */
export async function restoreMessages(): Promise<void> {
  const waiting = await listPendingFollowUps('remote_control');
  const projectIds = [...new Set(waiting.map(({ project_id }) => project_id))];
  const isListed = (projectId: string) => projectId in getProjectStore().projects;
  if (!projectIds.every(isListed)) await syncAllSpaces();
  // The backend also has the messages of the computer's other users, whose sessions aren't listed here.
  for (const projectId of projectIds.filter(isListed)) {
    await getProjectStore().reconcileQueuedMessages(projectId);
  }
}

async function syncAllSpaces(): Promise<void> {
  await getSpaceStore().hydrateFromServer();
  const { spaces, syncProjectsForSpaces } = getSpaceStore();
  await syncProjectsForSpaces(Object.keys(spaces));
}
