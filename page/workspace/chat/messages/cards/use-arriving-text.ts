import { use, useEffect, useState } from 'react';
import { ArrivingHistory } from '../list/arriving-history.ts';

/** So much is drawn within a frame. */
const CHARACTERS_AT_ONCE = 2000;
/** For whatever else the page has to do. */
const PAUSE_MS = 25;

/**
 * As much of the text as is to be drawn by now. A long one would keep the user's next letter waiting, so
 * it comes piece by piece; what a session opens with is there at once.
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
