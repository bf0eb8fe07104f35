/*
 * Picks the Space for a run: the project's own, or else the active one.
 */
import { getAuthStore } from '#page/foundation/account/auth-store.ts';
import { spaceStore } from '#page/foundation/spaces/space-store.ts';
import { getProjects } from '../neighbours.ts';

/** Returns the run's Space, unless it predates accounts or belongs to another user. */
export function resolveRunSpaceId(projectId: string): string | undefined {
  const { activeSpaceId, getSpaceById } = spaceStore.getState();
  const spaceId = getProjects().getProjectById(projectId)?.spaceId || activeSpaceId;
  if (!spaceId || spaceId.startsWith('legacy_')) return undefined;
  const space = getSpaceById(spaceId);
  if (!space) return undefined;
  const { user_id } = getAuthStore();
  // Ids are compared as strings, so 7 and '7' are the same user. Without an owner or a signed-in
  // user, the Space isn't foreign.
  const isForeign = user_id !== null && space.userId && String(space.userId) !== String(user_id);
  return isForeign ? undefined : spaceId;
}
