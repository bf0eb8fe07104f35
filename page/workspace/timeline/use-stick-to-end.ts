import { type RefObject, useCallback, useEffect, useLayoutEffect, useRef } from 'react';
import { scrollChat } from '../chat/messages/list/scroll-aim.ts';
import { hasUserScrolled } from '../chat/messages/list/signs-of-reading.ts';

/** Within this distance, the user counts as being at the end. */
const SCROLL_BOTTOM_SLACK_PX = 48;

interface Scrolled {
  container: RefObject<HTMLElement | null>;
  column: RefObject<HTMLElement | null>;
  /** The height that the composer covers. */
  inset: number;
}

/**
 * Keeps the end in view while the agents write, until the user scrolls away or opens something to read.
 * The returned function ends it too, for when the chat itself scrolls elsewhere.
 */
export function useStickToEnd({ container, column, inset }: Scrolled): () => void {
  const isAtEnd = useRef(true);
  const isUser = useRef(false);
  const letGo = useCallback(() => {
    isAtEnd.current = false;
    isUser.current = false;
  }, []);

  const stick = useCallback(() => {
    const area = container.current;
    if (area && isAtEnd.current) scrollChat(area, area.scrollHeight);
  }, [container]);

  const covered = useRef(inset);
  // The composer grows while the user writes.
  useLayoutEffect(() => {
    covered.current = inset;
    stick();
  }, [stick, inset]);

  useEffect(() => {
    const [area, content] = [container.current, column.current];
    if (!area || !content) return;
    const listening = new AbortController();
    const options = { passive: true, signal: listening.signal };
    for (const event of ['wheel', 'pointerdown', 'touchmove', 'keydown']) {
      area.addEventListener(event, () => (isUser.current = true), options);
    }
    const follow = () => {
      // By the time the browser tells of the page's own scrolling, there may be more text.
      if (!hasUserScrolled(area)) return;
      const distance = area.scrollHeight - area.scrollTop - area.clientHeight;
      // The chat scrolls a new query to the top, which may be the end for the moment.
      isAtEnd.current =
        distance <= covered.current + SCROLL_BOTTOM_SLACK_PX && (isAtEnd.current || isUser.current);
    };
    area.addEventListener('scroll', follow, options);
    const stopToRead = ({ target }: Event) => {
      if (target instanceof Element && target.closest('[aria-expanded], summary')) letGo();
    };
    content.addEventListener('click', stopToRead, options);
    const observer = new ResizeObserver(stick);
    observer.observe(content);
    return () => {
      listening.abort();
      observer.disconnect();
    };
  }, [container, column, stick, letGo]);
  return letGo;
}
