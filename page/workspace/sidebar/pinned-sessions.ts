import { useState } from 'react';

const STORAGE_KEY = 'quelix-pinned-projects';

/** The ids of the sessions that stand first, and the way to pin or unpin one. */
export function usePinnedSessions(): [ReadonlySet<string>, (projectId: string) => void] {
  const [pinned, setPinned] = useState(readPinned);
  function togglePinned(projectId: string): void {
    const changed = new Set(pinned);
    if (!changed.delete(projectId)) changed.add(projectId);
    setPinned(changed);
    try {
      localStorage.setItem(STORAGE_KEY, JSON.stringify([...changed]));
    } catch {
      // They stay pinned as long as the page.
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
