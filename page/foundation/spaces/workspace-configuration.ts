import type { User } from '#api/user.ts';
import { localGet } from '../requests/local-backend.ts';
import { at } from '../requests/paths.ts';

/** The Space's profile as last changed here, published or not. */
export function fetchWorkspaceConfiguration(
  spaceId: string,
  user: User,
  name?: string,
  options?: { signal?: AbortSignal },
) {
  const path = at('/spaces/{spaceId}/workspace-configuration', { spaceId });
  return localGet(path, { ...user, ...(name && { name }) }, undefined, options);
}
