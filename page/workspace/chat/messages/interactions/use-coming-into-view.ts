import { type RefObject, useEffect } from 'react';
import { aimAt, nearestPlaceOf, whenStill } from '../list/scroll-aim.ts';
import { hasUserScrolled, isSelectingIn } from '../list/signs-of-reading.ts';

/** Longer than the fold takes to open in which the question may be. */
const OPENED_MS = 300;

/** Scrolls the chat just far enough to show what an agent asks, unless the user reads elsewhere. */
export function useComingIntoView(question: RefObject<HTMLElement | null>, isOpen: boolean): void {
  useEffect(() => {
    const card = question.current;
    const area = card?.closest<HTMLElement>('[data-chat-scroll-area]');
    if (!isOpen || !card || !area) return;
    let forget = () => {};
    const timer = setTimeout(() => {
      forget = whenStill(area, () => {
        if (!isReadingElsewhere(area, card)) aimAt(area, () => nearestPlaceOf(area, card));
      });
    }, OPENED_MS);
    return () => {
      clearTimeout(timer);
      forget();
    };
  }, [question, isOpen]);
}

function isReadingElsewhere(area: HTMLElement, question: HTMLElement): boolean {
  if (isSelectingIn(area)) return true;
  if (!hasUserScrolled(area)) return false;
  // Whoever follows the work by scrolling misses at most what the composer covers.
  const { top, bottom } = area.getBoundingClientRect();
  const place = question.getBoundingClientRect();
  return place.bottom < top || place.top > bottom;
}
