import { createContext, use, useEffect, useRef, useState } from 'react';
import { hasUserScrolled, isSelectingIn } from '../list/signs-of-reading.ts';

/** Whether the answer below the log could be read while it was being written. */
export const AnswerWasDrafted = createContext(false);

/**
 * A fold of the log closes by itself when the work in it is done. If somebody reads in it, or reads an answer that
 * it would move, it waits until it is out of sight.
 */
export function useReadFold(isDue: boolean, onToggle: () => void) {
  const body = useRef<HTMLDivElement>(null);
  const wasDrafted = use(AnswerWasDrafted);
  const [last, setLast] = useState({ isDue, isHeld: false });
  let current = last;
  if (last.isDue !== isDue) {
    current = { isDue, isHeld: !isDue && isRead(body.current, wasDrafted) };
    setLast(current);
  }
  const { isHeld } = current;

  useEffect(() => {
    const held = body.current;
    if (!isHeld || !held) return;
    const observer = new IntersectionObserver((changes) => {
      if (changes.at(-1)?.isIntersecting || isSelectingIn(held)) return;
      setLast({ isDue: false, isHeld: false });
    });
    observer.observe(held);
    return () => observer.disconnect();
  }, [isHeld]);

  function toggle(): void {
    // What the user closes isn't held.
    setLast({ isDue: isHeld ? isDue : !isDue, isHeld: false });
    if (!isHeld) onToggle();
  }
  return { body, isOpen: isDue || isHeld, toggle };
}

/** Whether the user has selected or opened something in it, is in the middle of it, or has the answer before them. */
function isRead(body: HTMLElement | null, wasDrafted: boolean): boolean {
  if (!body) return false;
  if (isSelectingIn(body) || body.contains(document.activeElement)) return true;
  const area = body.closest<HTMLElement>('[data-chat-scroll-area]');
  if (!area) return false;
  const view = area.getBoundingClientRect();
  // What lies behind the composer isn't seen.
  const covered = Number.parseFloat(getComputedStyle(area).scrollPaddingBottom) || 0;
  const visibleEnd = view.bottom - covered;
  const { top, bottom } = body.getBoundingClientRect();
  if (hasUserScrolled(area) && top < visibleEnd && bottom > visibleEnd) return true;
  const answer = wasDrafted && body.closest('section')?.nextElementSibling;
  return !!answer && bottom > view.top && answer.getBoundingClientRect().top < visibleEnd;
}
