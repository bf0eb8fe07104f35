import { useEffect } from 'react';
import { useAuthStore } from '../account/auth-store.ts';
import { once } from '../requests/once.ts';
import { hasScratchFolder, SCRATCH_SOURCE } from './placeholders.ts';
import type { Space } from './space-records.ts';
import { getSpaceStore } from './space-store.ts';
import { createScratchWorkspaceForSpace, fetchWorkspaceCurrent } from './workspace-binding.ts';

interface SpaceOfUser {
  email: string | null;
  userId: number | null;
  space: Space;
}

const scratchBindingRequests = new Map<string, Promise<string | null>>();
/** Folders that the backend has named since the page was loaded. It may have lost older ones. */
const confirmed = new Set<string>();

/**
 * Returns the folder in which a Space's agents work, or null when there is none. A blank Space gets
 * one from the backend. Never fails.
 */
export async function scratchSpaceWorkspace(user: SpaceOfUser): Promise<string | null> {
  const { email, userId, space } = user;
  const { rootPath } = space;
  const isKnown = rootPath && (!hasScratchFolder(space) || confirmed.has(rootPath));
  if (space.sourceType !== 'blank' || isKnown || !email) return rootPath;
  const key = `${email}|${userId ?? ''}|${space.id}`;
  return once(scratchBindingRequests, key, () =>
    bindScratchFolder(email, userId, space.id).catch((error) => {
      console.warn(`[scratchSpaceWorkspace] Failed to bind scratch Space ${space.id}:`, error);
      return null;
    }),
  );
}

async function bindScratchFolder(
  email: string,
  userId: number | null,
  spaceId: string,
): Promise<string | null> {
  const current = await fetchWorkspaceCurrent(spaceId, email, userId).catch(() => null);
  const { workspace_root: root } = current?.bound
    ? current
    : await createScratchWorkspaceForSpace(spaceId, email, userId);
  if (!root) return null;
  confirmed.add(root);
  const { getSpaceById, upsertSpaces } = getSpaceStore();
  const space = getSpaceById(spaceId);
  if (!space || root === space.rootPath) return root;
  const metadata = { localWorkspaceRoot: root, localWorkspaceSource: SCRATCH_SOURCE };
  // The user hasn't changed it, so it keeps its place among the others.
  upsertSpaces([{ ...space, rootPath: root, metadata: { ...space.metadata, ...metadata } }]);
  return root;
}

/** Creates a folder for a Space that has none, so that its agents have somewhere to work. */
export function useWorkingFolder(space: Space | undefined): void {
  const email = useAuthStore((state) => state.email);
  const userId = useAuthStore((state) => state.user_id);
  useEffect(() => {
    if (space) void scratchSpaceWorkspace({ email, userId, space });
  }, [space, email, userId]);
}
