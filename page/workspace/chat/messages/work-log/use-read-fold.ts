import { useRef, useState } from 'react';
import { hasUserScrolled, isSelectingIn } from '../list/signs-of-reading.ts';

/**
 * A fold of the log closes by itself when the work in it is done. It stays open under the eyes of somebody who
 * reads there, until they close it.
 */
export function useReadFold(isDue: boolean, onToggle: () => void) {
  const body = useRef<HTMLDivElement>(null);
  const [last, setLast] = useState({ isDue, isHeld: false });
  const current = last.isDue === isDue ? last : { isDue, isHeld: !isDue && isRead(body.current) };
  if (current !== last) setLast(current);
  const { isHeld } = current;

  function toggle(): void {
    // What the user closes isn't held.
    setLast({ isDue: isHeld ? isDue : !isDue, isHeld: false });
    if (!isHeld) onToggle();
  }
  return { body, isOpen: isDue || isHeld, toggle };
}

/** Whether the user has selected or opened something in it, or has scrolled to the middle of it. */
function isRead(body: HTMLElement | null): boolean {
  if (!body) return false;
  if (isSelectingIn(body) || body.contains(document.activeElement)) return true;
  const area = body.closest<HTMLElement>('[data-chat-scroll-area]');
  if (!area || !hasUserScrolled(area)) return false;
  const covered = Number.parseFloat(getComputedStyle(area).scrollPaddingBottom) || 0;
  const visibleEnd = area.getBoundingClientRect().bottom - covered;
  const { top, bottom } = body.getBoundingClientRect();
  return top < visibleEnd && bottom > visibleEnd;
}
