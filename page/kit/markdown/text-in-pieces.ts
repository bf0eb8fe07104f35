import { useEffect, useState } from 'react';

/** Short enough to render within a frame. */
const CHARACTERS_AT_ONCE = 2000;
/** Leaves the page time for everything else. */
const PAUSE_MS = 25;

/**
 * Returns as much of the text as should be rendered by now. Rendering a long one at once would
 * delay the user's typing, so it grows piece by piece, unless it `isWhole` from the start.
 */
export function useTextInPieces(text: string, isWhole: boolean): string {
  const [length, setLength] = useState(isWhole ? Number.POSITIVE_INFINITY : CHARACTERS_AT_ONCE);
  const hasArrived = length >= text.length;
  useEffect(() => {
    if (hasArrived) return;
    const timer = setTimeout(() => setLength(length + CHARACTERS_AT_ONCE), PAUSE_MS);
    return () => clearTimeout(timer);
  }, [hasArrived, length]);
  return hasArrived ? text : text.slice(0, length);
}
