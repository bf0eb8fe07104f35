import { once } from '../requests/once.ts';
import { SCRATCH_SOURCE } from './placeholders.ts';
import type { Space } from './space-records.ts';
import { getSpaceStore } from './space-store.ts';
import { createScratchWorkspaceForSpace, fetchWorkspaceCurrent } from './workspace-binding.ts';

interface SpaceOfUser {
  email: string | null;
  userId: number | null;
  space: Space;
}

const scratchBindingRequests = new Map<string, Promise<string | null>>();

/**
 * Returns the folder in which a Space's agents work, or null when there is none. A blank Space gets
 * one from the backend. Never fails.
 */
export async function scratchSpaceWorkspace(user: SpaceOfUser): Promise<string | null> {
  const { email, userId, space } = user;
  if (space.sourceType !== 'blank' || space.rootPath) return space.rootPath;
  if (!email) return null;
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
  const metadata = { localWorkspaceRoot: root, localWorkspaceSource: SCRATCH_SOURCE };
  getSpaceStore().updateSpace(spaceId, { rootPath: root, metadata });
  return root;
}
