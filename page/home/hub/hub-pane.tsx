/*
 * Puts the toolbar, which stays in place, above a scrolling area with the overview and the Spaces.
 * Search text and view mode are state here: the toolbar changes them and the list reads them. The
 * lastPlace object of the home hub also holds the search text and the scroll position, so that the
 * pane starts from them when it is mounted again.
 */
import { useDeferredValue, useLayoutEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { COLLECTION_BOX_CLASS } from '../collection-box.ts';
import { useHomeHub } from '../home-hub.tsx';
import { ListSkeleton } from '../list-skeleton.tsx';
import { useListedSpaces } from '../use-listed-spaces.ts';
import { HomeHubOverview } from './hub-overview.tsx';
import { HomeHubToolbar } from './hub-toolbar.tsx';
import { SpacesList } from './spaces-list.tsx';
import { type HomeHubViewMode, readHomeHubViewMode, writeHomeHubViewMode } from './view-mode.ts';

/** All Spaces of the user. */
export function HubPane() {
  const { t } = useTranslation();
  const spaces = useListedSpaces();
  const { lastPlace } = useHomeHub();
  const [search, setSearch] = useState(lastPlace.search);
  // Passed uncalled, so the kept mode is read on mount and not at every render.
  const [viewMode, setViewMode] = useState(readHomeHubViewMode);
  // The field never waits for the list.
  const listSearch = useDeferredValue(search);

  // Only once it is rendered does the list know how many columns have room, and so its height.
  const [isLaidOut, setIsLaidOut] = useState(false);
  // State set in a layout effect renders again before the browser paints, so the jump to the kept
  // position isn't seen.
  useLayoutEffect(() => setIsLaidOut(true), []);
  const scroller = useRef<HTMLDivElement>(null);
  // Before the list is laid out this returns without a cleanup, so the 0 of the first render can't
  // replace the kept position.
  useLayoutEffect(() => {
    const element = scroller.current;
    if (!element || !isLaidOut) return;
    element.scrollTop = lastPlace.scrollTop;
    return () => {
      lastPlace.scrollTop = element.scrollTop;
    };
  }, [lastPlace, isLaidOut]);

  // Writes both, because changing lastPlace renders nothing and the state is gone after
  // unmounting.
  function changeSearch(text: string): void {
    setSearch(text);
    lastPlace.search = text;
  }
  function chooseViewMode(mode: HomeHubViewMode): void {
    setViewMode(mode);
    writeHomeHubViewMode(mode);
  }

  return (
    <>
      <HomeHubToolbar
        spaceCount={spaces?.length}
        search={search}
        viewMode={viewMode}
        onSearchChange={changeSearch}
        onViewModeChange={chooseViewMode}
      />
      <div ref={scroller} className="min-h-0 flex-1 overflow-y-scroll [scrollbar-gutter:stable]">
        <div className={COLLECTION_BOX_CLASS}>
          <HomeHubOverview spaceCount={spaces?.length} />
          {spaces ? (
            <SpacesList
              spaces={spaces}
              viewMode={viewMode}
              search={listSearch}
              onClearSearch={() => changeSearch('')}
            />
          ) : (
            <ListSkeleton label={t('layout.spaces')} />
          )}
        </div>
      </div>
    </>
  );
}
