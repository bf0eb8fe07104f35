import { useState } from 'react';

const STORAGE_KEY = 'quelix-pinned-projects';

/** The ids of the pinned sessions, and a function that pins or unpins one. */
export function usePinnedSessions(): [ReadonlySet<string>, (projectId: string) => void] {
  const [pinned, setPinned] = useState(readPinned);
  function togglePinned(projectId: string): void {
    const changed = new Set(pinned);
    if (!changed.delete(projectId)) changed.add(projectId);
    setPinned(changed);
    try {
      localStorage.setItem(STORAGE_KEY, JSON.stringify([...changed]));
    } catch {
      // They stay pinned until the page is closed.
    }
  }
  return [pinned, togglePinned];
}

function readPinned(): ReadonlySet<string> {
  try {
    const ids = JSON.parse(localStorage.getItem(STORAGE_KEY) ?? '[]');
    return new Set(Array.isArray(ids) ? ids : []);
  } catch {
    return new Set();
  }
}
