/*
 * Keeps the pinned ids both in React state and in storage. A toggle writes to both, and changes
 * made in other tabs are read back from storage.
 */
import { useEffect, useState } from 'react';
import { keepText, readKeptList } from '#page/foundation/kept-text.ts';

const STORAGE_KEY = 'quelix-pinned-projects';

/** The ids of the pinned sessions, and a function that pins or unpins one. */
export function usePinnedSessions(): [ReadonlySet<string>, (projectId: string) => void] {
  const [pinned, setPinned] = useState<ReadonlySet<string>>(readPinned);
  useEffect(() => {
    // The browser doesn't send this event to the page that made the change, so togglePinned sets
    // the state itself.
    const followOtherTabs = ({ key }: StorageEvent) => {
      if (key === STORAGE_KEY) setPinned(readPinned());
    };
    window.addEventListener('storage', followOtherTabs);
    return () => window.removeEventListener('storage', followOtherTabs);
  }, []);

  function togglePinned(projectId: string): void {
    const changed = new Set(pinned);
    // Returns false if the id wasn't in the set, which then means to pin it.
    if (!changed.delete(projectId)) changed.add(projectId);
    setPinned(changed);
    keepText(STORAGE_KEY, JSON.stringify([...changed]));
  }
  return [pinned, togglePinned];
}

function readPinned(): Set<string> {
  return new Set(readKeptList(STORAGE_KEY) as string[]);
}
