import { inParallel } from '#api/in-parallel.ts';
import { REQUESTS_AT_ONCE } from '#page/foundation/requests/connection.ts';
import { isNotFound, RequestError } from '#page/foundation/requests/service-response.ts';
import { getSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { proxyFetchSpaceProjects } from '#page/foundation/spaces/spaces-api.ts';
import { getProjectStore, projectStore } from '../projects/project-store.ts';
import { forgetSpace } from '../projects/shown-changes.ts';
import { reportRun } from '../reports.ts';
import { stopSession } from './stop-task.ts';

/**
 * Stops what works in the Space, then deletes it with its sessions. Fails when agents can't be stopped:
 * nobody could see them any more.
 */
export async function deleteSpace(spaceId: string): Promise<void> {
  const projectIds = await listSessionIds(spaceId);
  await inParallel(projectIds, REQUESTS_AT_ONCE, stopIfPossible);

  await getSpaceStore().deleteSpaceOnServer(spaceId);
  forgetSpace(projectStore, spaceId);
  await reportRun('sessionsDeleted', { projectIds });
}

/** Asks the cloud, because this page may not know the sessions of a Space that wasn't opened yet. */
async function listSessionIds(spaceId: string): Promise<string[]> {
  const listed = await proxyFetchSpaceProjects(spaceId).catch((error) => {
    // Another computer may have deleted the Space.
    if (isNotFound(error)) return [];
    throw error;
  });
  const active = listed.filter(({ status }) => status !== 'archived');
  const loaded = Object.values(getProjectStore().projects).filter((one) => one.spaceId === spaceId);
  return [...new Set([...active, ...loaded].map(({ id }) => id))];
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
