import { isLocalFolderSpace } from '#page/foundation/spaces/space-kinds.ts';
import type { Space } from '#page/foundation/spaces/space-records.ts';
import { useSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { useActiveChat, useProjectStore } from '#page/run-engine/projects/index.ts';
import type { ListingTarget } from './list-files.ts';

/** Whose files a browser shows. */
export interface FolderPlace {
  space: Space | undefined;
  spaceId: string | undefined;
  projectId: string | null;
  taskId: string | null;
  targets: ListingTarget[];
}

/** Follows the active session, unless a Space is given. */
export function useFolderPlace(givenSpaceId?: string): FolderPlace {
  const activeProjectId = useProjectStore((state) => state.activeProjectId);
  const activeTaskId = useActiveChat((chat) => chat?.activeTaskId ?? null);
  const projectId = givenSpaceId ? null : activeProjectId;
  const taskId = givenSpaceId ? null : activeTaskId;
  const spaceId = useSpaceStore(
    (state) =>
      givenSpaceId ?? state.projectIdIndex[projectId ?? ''] ?? state.activeSpaceId ?? undefined,
  );
  const space = useSpaceStore((state) => state.spaces[spaceId ?? '']);
  const projects = useSpaceStore((state) => state.projectsBySpaceId[spaceId ?? '']);

  return { space, spaceId, projectId, taskId, targets: targets() };

  function targets(): ListingTarget[] {
    if (space && !isLocalFolderSpace(space)) {
      const sessions = Object.values(projects ?? {}).filter(({ status }) => status !== 'archived');
      const listed = sessions.map(({ id, name }) => ({
        id,
        folderName: folderName(name || id),
        isServed: id !== projectId,
      }));
      if (listed.length > 0) return listed;
    }
    const id = projectId ?? taskId ?? (space?.rootPath ? space.id : null);
    return id ? [{ id }] : [];
  }
}

function folderName(name: string): string {
  return name.trim().replace(/[\\/]/g, '-') || 'Session';
}
