import { isEmptyBlankSpace } from '#page/foundation/spaces/placeholders.ts';
import type { Space } from '#page/foundation/spaces/space-records.ts';
import { useSpaceStore } from '#page/foundation/spaces/space-store.ts';

/** Leaves out what the user has archived or never used. The most recently changed come first. */
export function useListedSpaces(): Space[] {
  const spaces = useSpaceStore((state) => state.spaces);
  const projects = useSpaceStore((state) => state.projectsBySpaceId);
  const activeSpaceId = useSpaceStore((state) => state.activeSpaceId);
  return Object.values(spaces)
    .filter(
      (space) =>
        space.id === activeSpaceId ||
        (space.status !== 'archived' && !isEmptyBlankSpace(space, projects)),
    )
    .sort((one, other) => other.updatedAt - one.updatedAt);
}
