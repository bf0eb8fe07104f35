import type { User } from '#api/user.ts';
import { localDelete, localGet, localPost } from '../requests/local-backend.ts';
import { at } from '../requests/paths.ts';
import { requireAccepted } from '../requests/service-response.ts';

/** Whether this backend can work in folders of the user's choice. */
export function fetchWorkspaceCapabilities() {
  return localGet('/workspace/capabilities');
}

export function fetchWorkspaceCurrent(spaceId: string, user: User) {
  return localGet('/workspace/current', { space_id: spaceId, ...user });
}

/** `path` is the folder's full path. */
export async function bindWorkspaceToSpace(
  spaceId: string,
  user: User,
  path: string,
): Promise<void> {
  const binding = { space_id: spaceId, ...user, path };
  requireAccepted(await localPost('/workspace/bind', binding));
}

/** Gives a blank Space a folder that belongs to the backend. */
export function createScratchWorkspaceForSpace(spaceId: string, user: User) {
  return localPost('/workspace/scratch', { space_id: spaceId, ...user });
}

/** The backend forgets everything about the Space. The files in its folder stay. */
export async function forgetDeletedWorkspace(spaceId: string, user: User): Promise<void> {
  const path = at('/workspace/{spaceId}', { spaceId }, user);
  requireAccepted(await localDelete(path));
}

/** The backend forgets the folders of all other Spaces. */
export function reconcileWorkspaceBindings(user: User, activeSpaceIds: string[]) {
  const body = { ...user, active_space_ids: activeSpaceIds };
  return localPost('/workspace/reconcile', body);
}
