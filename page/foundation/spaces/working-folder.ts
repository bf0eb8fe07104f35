import { useEffect } from 'react';
import { inParallel } from '#api/in-parallel.ts';
import type { User } from '#api/user.ts';
import { currentUser } from '../account/current-user.ts';
import { queryClient } from '../query-client.ts';
import { REQUESTS_AT_ONCE } from '../requests/connection.ts';
import { once } from '../requests/once.ts';
import { hasScratchFolder, SCRATCH_SOURCE } from './space-kinds.ts';
import type { Space } from './space-records.ts';
import { getSpaceStore } from './space-store.ts';
import {
  bindWorkspaceToSpace,
  createScratchWorkspaceForSpace,
  fetchWorkspaceCurrent,
} from './workspace-binding.ts';

const bindingRequests = new Map<string, Promise<string | null>>();
/** Spaces whose folder the backend has named since the page was loaded. It may have lost older ones. */
const confirmed = new Set<string>();

/**
 * Returns the folder in which a Space's agents work, or null when there is none, and makes sure that the
 * backend knows it. A blank Space gets one from the backend. Never fails.
 */
export async function scratchSpaceWorkspace(
  spaceId: string | null | undefined,
): Promise<string | null> {
  const space = getSpaceStore().getSpaceById(spaceId);
  if (!space) return null;
  const user = currentUser();
  const { rootPath } = space;
  const key = `${user?.email}|${user?.user_id ?? ''}|${space.id}`;
  const isKnown = rootPath && confirmed.has(`${key}|${rootPath}`);
  if (isKnown || !user || (!rootPath && space.sourceType !== 'blank')) return rootPath;
  return once(bindingRequests, key, async () => {
    try {
      const root = await bindFolder(user, space);
      if (root) confirmed.add(`${key}|${root}`);
      return root;
    } catch (error) {
      console.warn(`[scratchSpaceWorkspace] Failed to bind Space ${space.id}:`, error);
      return rootPath;
    }
  });
}

async function bindFolder(user: User, space: Space): Promise<string | null> {
  const { id, rootPath } = space;
  const current = await fetchWorkspaceCurrent(id, user).catch(() => null);
  if (rootPath && !hasScratchFolder(space)) {
    // It was opened on another computer until now.
    if (!current?.bound) await bindWorkspaceToSpace(id, user, rootPath);
    return rootPath;
  }
  const { workspace_root: root } = current?.bound
    ? current
    : await createScratchWorkspaceForSpace(id, user);
  if (root) rememberScratchFolder(id, root);
  return root;
}

function rememberScratchFolder(spaceId: string, root: string): void {
  const { getSpaceById, upsertSpaces } = getSpaceStore();
  const space = getSpaceById(spaceId);
  if (!space || root === space.rootPath) return;
  const metadata = { localWorkspaceRoot: root, localWorkspaceSource: SCRATCH_SOURCE };
  // The user hasn't changed it, so it keeps its place among the others.
  upsertSpaces([{ ...space, rootPath: root, metadata: { ...space.metadata, ...metadata } }]);
}

/** Finds the folders that blank Spaces already have here, which the page forgets when the user signs out. */
export async function recallScratchFolders(spaceIds: string[]): Promise<void> {
  const user = currentUser();
  const isUnknown = (id: string) => {
    const space = getSpaceStore().getSpaceById(id);
    return space?.sourceType === 'blank' && !space.rootPath;
  };
  if (!user) return;
  await inParallel(spaceIds.filter(isUnknown), REQUESTS_AT_ONCE, async (id) => {
    const asked = queryClient.fetchQuery({
      queryKey: ['space-folder', id],
      queryFn: () => fetchWorkspaceCurrent(id, user),
      staleTime: Number.POSITIVE_INFINITY,
    });
    const current = await asked.catch(() => null);
    if (current?.workspace_root) rememberScratchFolder(id, current.workspace_root);
  });
}

/** Makes sure that a Space that is shown has a folder for its agents. */
export function useWorkingFolder(space: Space | undefined): void {
  useEffect(() => {
    if (space) void scratchSpaceWorkspace(space.id);
  }, [space]);
}
