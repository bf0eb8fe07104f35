import { useDeferredValue, useState } from 'react';
import { collectionBoxClass } from '../collection-box.ts';
import { useListedSpaces } from '../use-listed-spaces.ts';
import { HubOverview } from './hub-overview.tsx';
import { HubToolbar } from './hub-toolbar.tsx';
import { SpacesList } from './spaces-list.tsx';
import { readViewMode, type ViewMode, writeViewMode } from './view-mode.ts';

/** All Spaces of the user. */
export function HubPane() {
  const spaces = useListedSpaces();
  const [search, setSearch] = useState('');
  const [viewMode, setViewMode] = useState(readViewMode);
  // The field never waits for the list.
  const listSearch = useDeferredValue(search);

  function chooseViewMode(mode: ViewMode): void {
    setViewMode(mode);
    writeViewMode(mode);
  }

  return (
    <>
      <HubToolbar
        spaceCount={spaces.length}
        {...{ search, viewMode }}
        onSearchChange={setSearch}
        onViewModeChange={chooseViewMode}
      />
      <div className="scrollbar-always-visible min-h-0 flex-1 overflow-y-scroll [scrollbar-gutter:stable]">
        <div className={collectionBoxClass}>
          <HubOverview spaceCount={spaces.length} />
          <SpacesList
            {...{ spaces, viewMode }}
            search={listSearch}
            onClearSearch={() => setSearch('')}
          />
        </div>
      </div>
    </>
  );
}
