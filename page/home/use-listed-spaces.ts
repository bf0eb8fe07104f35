import { useMemo } from 'react';
import { isEmptyBlankSpace, type ProjectsBySpaceId } from '#page/foundation/spaces/placeholders.ts';
import type { Space } from '#page/foundation/spaces/space-records.ts';
import { useSpaceStore } from '#page/foundation/spaces/space-store.ts';

/** Leaves out what the user has archived or never used. */
export function isListedSpace(space: Space, projects: ProjectsBySpaceId): boolean {
  return space.status !== 'archived' && !isEmptyBlankSpace(space, projects);
}

export function useListedSpaces(): Space[] {
  const spaces = useSpaceStore((state) => state.spaces);
  const projects = useSpaceStore((state) => state.projectsBySpaceId);
  return useMemo(
    () => Object.values(spaces).filter((space) => isListedSpace(space, projects)),
    [spaces, projects],
  );
}
