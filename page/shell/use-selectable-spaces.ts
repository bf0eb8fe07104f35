import { isListedSpace } from '#page/foundation/spaces/placeholders.ts';
import type { Space } from '#page/foundation/spaces/space-records.ts';
import { useSpaceStore } from '#page/foundation/spaces/space-store.ts';

/** The active Space and all that the user could switch to, the most recently changed first. */
export function useSelectableSpaces(): Space[] {
  const spaces = useSpaceStore((state) => state.spaces);
  const projects = useSpaceStore((state) => state.projectsBySpaceId);
  const activeSpaceId = useSpaceStore((state) => state.activeSpaceId);
  return Object.values(spaces)
    .filter((space) => space.id === activeSpaceId || isListedSpace(space, projects))
    .sort((one, other) => other.updatedAt - one.updatedAt);
}
