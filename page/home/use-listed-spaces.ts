import { useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import { isListedSpace } from '#page/foundation/spaces/listed-spaces.ts';
import { spaceNamer } from '#page/foundation/spaces/space-names.ts';
import type { Space } from '#page/foundation/spaces/space-records.ts';
import { useSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { matchesSearch } from '#page/foundation/texts/matches-search.ts';

/** All of the user's Spaces except archived and unused ones, but in any case the one that is shown. */
export function useListedSpaces(shownId?: string | null): Space[] {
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

/** Those of the listed Spaces whose names match, the last changed first. */
export function useSpaceSearch(
  search: string,
  shownId: string | null,
): { space: Space; name: string }[] {
  const { t } = useTranslation();
  const spaces = useListedSpaces(shownId);
  return useMemo(() => {
    const nameOf = spaceNamer(t);
    return spaces
      .map((space) => ({ space, name: nameOf(space.name) }))
      .filter(({ name }) => matchesSearch(search, name))
      .sort((one, other) => other.space.updatedAt - one.space.updatedAt);
  }, [spaces, search, t]);
}
