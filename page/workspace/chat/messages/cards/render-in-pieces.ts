import { use, useEffect, useState } from 'react';
import { ArrivingHistory } from '../list/arriving-history.ts';

/** Short enough to render within a frame. */
const CHARACTERS_AT_ONCE = 2000;
/** Leaves the page time for everything else. */
const PAUSE_MS = 25;

/**
 * Returns as much of the text as should be rendered by now. Rendering a long one at once would
 * delay the user's typing, so it grows piece by piece. Text that a session opens with is complete
 * at once.
 */
export function useArrivingText(text: string): string {
  const isOpening = use(ArrivingHistory).current !== null;
  const [length, setLength] = useState(isOpening ? Number.POSITIVE_INFINITY : CHARACTERS_AT_ONCE);
  const isWhole = length >= text.length;
  useEffect(() => {
    if (isWhole) return;
    const timer = setTimeout(() => setLength(length + CHARACTERS_AT_ONCE), PAUSE_MS);
    return () => clearTimeout(timer);
  }, [isWhole, length]);
  return isWhole ? text : text.slice(0, length);
}
