import { useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import { isListedSpace } from '#page/foundation/spaces/listed-spaces.ts';
import { spaceNamer } from '#page/foundation/spaces/space-names.ts';
import type { Space } from '#page/foundation/spaces/space-records.ts';
import { useSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { matchesSearch } from '#page/foundation/texts/matches-search.ts';

/** False while they load after a sign-in: otherwise the user is always in one. */
export function useAreSpacesKnown(): boolean {
  return useSpaceStore(({ activeSpaceId }) => activeSpaceId !== null);
}

/**
 * All of the user's Spaces except archived and unused ones, but in any case the one that is shown.
 * Undefined while they aren't known.
 */
export function useListedSpaces(shownId?: string | null): Space[] | undefined {
  const areKnown = useAreSpacesKnown();
  const spaces = useSpaceStore((state) => state.spaces);
  const projects = useSpaceStore((state) => state.projectsBySpaceId);
  return useMemo(
    () =>
      areKnown
        ? Object.values(spaces).filter(
            (space) => space.id === shownId || isListedSpace(space, projects),
          )
        : undefined,
    [areKnown, spaces, projects, shownId],
  );
}

/** Those of the listed Spaces whose names match, the last changed first. */
export function useSpaceSearch(
  search: string,
  shownId: string | null,
): { space: Space; name: string }[] | undefined {
  const { t } = useTranslation();
  const spaces = useListedSpaces(shownId);
  return useMemo(() => {
    const nameOf = spaceNamer(t);
    return spaces
      ?.map((space) => ({ space, name: nameOf(space.name) }))
      .filter(({ name }) => matchesSearch(search, name))
      .sort((one, other) => other.space.updatedAt - one.space.updatedAt);
  }, [spaces, search, t]);
}
