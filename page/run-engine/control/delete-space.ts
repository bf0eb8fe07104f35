import { inParallel } from '#page/foundation/requests/in-parallel.ts';
import { RequestError } from '#page/foundation/requests/service-response.ts';
import { getSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { getProjectStore, projectStore } from '../projects/project-store.ts';
import { forgetSpace } from '../projects/shown-changes.ts';
import { reportRun } from '../reports.ts';
import { stopSession } from './stop-task.ts';

/** The browser limits connections to the backend, and other requests need some too. */
const STOPS_AT_ONCE = 4;

/**
 * Stops what works in the Space, then deletes it with its sessions. Fails when agents can't be stopped:
 * nobody could see them any more.
 */
export async function deleteSpace(spaceId: string): Promise<void> {
  const spaces = getSpaceStore();
  // Sessions of a Space that wasn't opened yet may be unknown here.
  await spaces.syncProjectsForSpaces([spaceId]);
  const projectIds = listSessionIds(spaceId);
  await inParallel(projectIds, STOPS_AT_ONCE, stopIfPossible);

  await spaces.deleteSpaceOnServer(spaceId);
  forgetSpace(projectStore, spaceId);
  await reportRun('sessionsDeleted', { projectIds });
}

function listSessionIds(spaceId: string): string[] {
  const listed = Object.keys(getSpaceStore().projectsBySpaceId[spaceId] ?? {});
  const loaded = Object.values(getProjectStore().projects).filter((one) => one.spaceId === spaceId);
  return [...new Set([...listed, ...loaded.map(({ id }) => id)])];
}

async function stopIfPossible(projectId: string): Promise<void> {
  try {
    await stopSession(projectId);
  } catch (error) {
    // An unreachable backend has no agents at work, and neither has one that doesn't know the session.
    if (error instanceof RequestError && error.status !== 404) throw error;
    console.warn(`Could not stop the work of ${projectId}:`, error);
  }
}
