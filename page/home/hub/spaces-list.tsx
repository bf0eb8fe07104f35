/*
 * Turns the Spaces into named, sorted and searched entries and shows them as a grid or a table, or
 * as an empty state when there are none. The view reports the ids it renders, and these drive what
 * is loaded: scratch folders and the sessions of the Spaces on the screen. What arrives in the
 * stores is counted into figures, which flow back into the entries.
 */
import { LayoutGrid } from 'lucide-react';
import { useEffect, useMemo, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useAutomations } from '#page/automations/index.ts';
import { spaceNamer } from '#page/foundation/spaces/space-names.ts';
import type { Space } from '#page/foundation/spaces/space-records.ts';
import { getSpaceStore, useSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { recallScratchFolders } from '#page/foundation/spaces/working-folder.ts';
import { matchesSearch } from '#page/foundation/texts/matches-search.ts';
import { EmptyState } from '#page/kit/components/empty-state.tsx';
import { useHomeHub } from '../home-hub.tsx';
import { type SortValues, sortItems } from '../list-order.ts';
import { countBySpace, NO_FIGURES, type SpaceFigures } from '../space-sessions.ts';
import { useHistory } from '../use-history.ts';
import type { ListedSpace } from './listed-space.ts';
import { SpacesGrid } from './spaces-grid.tsx';
import { SpacesTable } from './spaces-table.tsx';
import type { HomeHubViewMode } from './view-mode.ts';

/**
 * Has a value for each key that the sort menu offers.
 */
const SORT_VALUES: SortValues<ListedSpace> = {
  name: ({ name }) => name,
  created: ({ space }) => space.createdAt,
  updated: ({ space }) => space.updatedAt,
};

interface SpacesListProps {
  spaces: Space[];
  search: string;
  viewMode: HomeHubViewMode;
  onClearSearch: () => void;
}

export function SpacesList({ spaces, search, viewMode, onClearSearch }: SpacesListProps) {
  const { t } = useTranslation();
  const { order, dialogs } = useHomeHub();
  /** Those on the screen, and some around them. */
  const [shownIds, setShownIds] = useState('');
  const figures = useFigures(shownIds);
  useEffect(() => void recallScratchFolders(shownIds.split(' ')), [shownIds]);
  // Figures stay undefined for all Spaces until the history is known. After that, a Space missing
  // from the map holds nothing and gets NO_FIGURES, so it shows zeros and not dashes.
  const sorted = useMemo(() => {
    const nameOf = spaceNamer(t);
    const listed = spaces.map((space) => ({
      figures: figures && (figures.get(space.id) ?? NO_FIGURES),
      space,
      name: nameOf(space.name),
    }));
    return sortItems(listed, order, SORT_VALUES);
  }, [spaces, figures, order, t]);
  // Kept apart from the sorting, so that typing only filters a list that is already in order.
  const found = useMemo(
    () => sorted.filter(({ name }) => matchesSearch(search, name)),
    [sorted, search],
  );

  // Checked before the search result, which is empty here too: without Spaces the user is offered
  // to create one, not to clear the search.
  if (spaces.length === 0) {
    return (
      <EmptyState
        icon={LayoutGrid}
        title={t('layout.spaces-hub-empty-title')}
        actionLabel={t('layout.spaces-new-space')}
        onAction={() => dialogs.createSpace('home_hub')}
      />
    );
  }
  if (found.length === 0) {
    return (
      <EmptyState
        title={t('layout.search-no-results')}
        actionLabel={t('agents.clear-search-tooltip')}
        onAction={onClearSearch}
      />
    );
  }
  // Both views take the same props. The state setter keeps its identity, so the effects that call
  // onShow don't run again because of it.
  const View = viewMode === 'grid' ? SpacesGrid : SpacesTable;
  return <View spaces={found} onShow={setShownIds} />;
}

/** What each Space holds. For the visible ones, fetches the sessions that this computer doesn't know yet. */
function useFigures(shownIds: string): Map<string, SpaceFigures> | undefined {
  const sessions = useHistory();
  const { automations } = useAutomations();
  const projectsBySpaceId = useSpaceStore((state) => state.projectsBySpaceId);
  const projectIdIndex = useSpaceStore((state) => state.projectIdIndex);

  // biome-ignore lint/correctness/useExhaustiveDependencies: a newer history is no reason to ask again.
  useEffect(() => {
    // The dependency is whether there is a history, not which one. This runs when it arrives and
    // whenever other Spaces come into view.
    if (!sessions || !shownIds) return;
    // Read at the moment of asking without subscribing, so a switch of the active Space alone
    // doesn't ask again.
    const { activeSpaceId, syncProjectsForSpaces } = getSpaceStore();
    const ids = shownIds.split(' ');
    // As 1 or 0, this moves the active Space to the front. The sort is stable, so a, b, c with c
    // active become c, a, b.
    const isActive = (id: string) => Number(id === activeSpaceId);
    void syncProjectsForSpaces(
      ids.sort((one, other) => isActive(other) - isActive(one)),
      sessions,
    );
  }, [sessions !== undefined, shownIds]);

  // Counts again when the projects in the store change, also after the effect above has fetched
  // some.
  return useMemo(
    () => sessions && countBySpace({ projectsBySpaceId, projectIdIndex }, sessions, automations),
    [projectsBySpaceId, projectIdIndex, sessions, automations],
  );
}
