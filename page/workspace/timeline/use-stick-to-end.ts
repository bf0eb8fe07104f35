import { type RefObject, useEffect, useLayoutEffect, useRef } from 'react';

/** Within this distance, the user counts as being at the end. */
const SCROLL_BOTTOM_SLACK_PX = 48;

interface Scrolled {
  container: RefObject<HTMLElement | null>;
  column: RefObject<HTMLElement | null>;
  /** The height that the composer covers. */
  inset: number;
  /** A new one is scrolled to the top and kept there. */
  lastQueryId: string | undefined;
}

/** Once the user has scrolled to the end, it stays in view while the agents write. */
export function useStickToEnd({ container, column, inset, lastQueryId }: Scrolled): void {
  const isAtEnd = useRef(false);
  const covered = useRef(inset);
  // The composer grows while the user writes.
  useLayoutEffect(() => {
    covered.current = inset;
    if (isAtEnd.current) container.current?.scrollTo({ top: container.current.scrollHeight });
  }, [container, inset]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: a new query ends it.
  useEffect(() => {
    const [area, content] = [container.current, column.current];
    if (!area || !content) return;
    isAtEnd.current = false;
    let isUser = false;
    const listening = new AbortController();
    const options = { passive: true, signal: listening.signal };
    for (const event of ['wheel', 'pointerdown', 'touchmove', 'keydown']) {
      area.addEventListener(event, () => (isUser = true), options);
    }
    const follow = () => {
      if (!isUser) return;
      const distance = area.scrollHeight - area.scrollTop - area.clientHeight;
      isAtEnd.current = isNearScrollBottom(distance, covered.current);
    };
    area.addEventListener('scroll', follow, options);
    const observer = new ResizeObserver(() => {
      if (isAtEnd.current) area.scrollTop = area.scrollHeight;
    });
    observer.observe(content);
    return () => {
      listening.abort();
      observer.disconnect();
    };
  }, [container, column, lastQueryId]);
}

function isNearScrollBottom(distance: number, threshold: number): boolean {
  return distance <= Math.max(0, threshold) + SCROLL_BOTTOM_SLACK_PX;
}
