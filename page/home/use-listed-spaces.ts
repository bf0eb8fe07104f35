import { useMemo } from 'react';
import { isListedSpace } from '#page/foundation/spaces/placeholders.ts';
import type { Space } from '#page/foundation/spaces/space-records.ts';
import { useSpaceStore } from '#page/foundation/spaces/space-store.ts';

/** All of the user's Spaces except archived and unused ones, but in any case the one that is shown. */
export function useListedSpaces(shownId?: string): Space[] {
  const spaces = useSpaceStore((state) => state.spaces);
  const projects = useSpaceStore((state) => state.projectsBySpaceId);
  return useMemo(
    () =>
      Object.values(spaces).filter(
        (space) => space.id === shownId || isListedSpace(space, projects),
      ),
    [spaces, projects, shownId],
  );
}
