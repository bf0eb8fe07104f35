import { useState } from 'react';
import { keepText, readKeptList } from '#page/foundation/kept-text.ts';

const STORAGE_KEY = 'quelix-pinned-projects';

/** The ids of the pinned sessions, and a function that pins or unpins one. */
export function usePinnedSessions(): [ReadonlySet<string>, (projectId: string) => void] {
  const [pinned, setPinned] = useState<ReadonlySet<string>>(
    () => new Set(readKeptList(STORAGE_KEY) as string[]),
  );
  function togglePinned(projectId: string): void {
    const changed = new Set(pinned);
    if (!changed.delete(projectId)) changed.add(projectId);
    setPinned(changed);
    keepText(STORAGE_KEY, JSON.stringify([...changed]));
  }
  return [pinned, togglePinned];
}
