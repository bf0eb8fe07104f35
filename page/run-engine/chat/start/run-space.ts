import { getAuthStore } from '#page/foundation/account/auth-store.ts';
import { spaceStore } from '#page/foundation/spaces/space-store.ts';
import { scratchSpaceWorkspace } from '#page/foundation/spaces/working-folder.ts';
import { getProjects } from '../neighbours.ts';

/** Returns the run's Space, unless it predates accounts or belongs to another user. */
export function resolveRunSpaceId(projectId: string | undefined): string | undefined {
  const { activeSpaceId, getSpaceById } = spaceStore.getState();
  const project = projectId ? getProjects().getProjectById(projectId) : null;
  const spaceId = project?.spaceId || activeSpaceId;
  if (!spaceId || spaceId.startsWith('legacy_')) return undefined;
  const space = getSpaceById(spaceId);
  if (!space) return undefined;
  const { user_id } = getAuthStore();
  const isForeign = user_id !== null && space.userId && String(space.userId) !== String(user_id);
  return isForeign ? undefined : spaceId;
}

/** The folder in which the agents work, if the Space has one. It may never have been opened here. */
export async function findSpaceFolder(spaceId: string | undefined): Promise<string | undefined> {
  const space = spaceStore.getState().getSpaceById(spaceId);
  const { email, user_id: userId } = getAuthStore();
  return (space && (await scratchSpaceWorkspace({ email, userId, space }))) || undefined;
}
