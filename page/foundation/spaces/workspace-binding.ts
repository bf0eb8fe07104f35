import type { User } from '#api/user.ts';
import { localDelete, localGet, localPost } from '../requests/local-backend.ts';
import { at } from '../requests/paths.ts';
import { requireAccepted } from '../requests/service-response.ts';

export type UserId = number | string | null | undefined;

/** Whether this backend can work in folders of the user's choice. */
export function fetchWorkspaceCapabilities() {
  return localGet('/workspace/capabilities');
}

export function fetchWorkspaceCurrent(spaceId: string, email: string, userId: UserId) {
  return localGet('/workspace/current', { space_id: spaceId, ...userParams(email, userId) });
}

/** `path` is the folder's full path. */
export async function bindWorkspaceToSpace(
  spaceId: string,
  email: string,
  userId: UserId,
  path: string,
): Promise<void> {
  const binding = { space_id: spaceId, ...userParams(email, userId), path };
  requireAccepted(await localPost('/workspace/bind', binding));
}

/** Gives a blank Space a folder that belongs to the backend. */
export function createScratchWorkspaceForSpace(spaceId: string, email: string, userId: UserId) {
  return localPost('/workspace/scratch', { space_id: spaceId, ...userParams(email, userId) });
}

/** The backend forgets everything about the Space. The files in its folder stay. */
export async function forgetDeletedWorkspace(
  spaceId: string,
  email: string,
  userId: UserId,
): Promise<void> {
  const path = at('/workspace/{spaceId}', { spaceId }, userParams(email, userId));
  requireAccepted(await localDelete(path));
}

/** The backend forgets the folders of all other Spaces. */
export function reconcileWorkspaceBindings(
  email: string,
  activeSpaceIds: string[],
  userId: UserId,
) {
  const body = { ...userParams(email, userId), active_space_ids: activeSpaceIds };
  return localPost('/workspace/reconcile', body);
}

function userParams(email: string, userId: UserId): User {
  return { email, user_id: userId ?? undefined };
}
