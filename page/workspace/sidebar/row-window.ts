import { type RefObject, useLayoutEffect, useState } from 'react';

/** Rows come and go in blocks, so that most steps of a scroll change nothing. */
const BLOCK = 12;

/**
 * The rows of a long list that can be seen, and some around them. All have the same height, and the
 * list stands at its full one.
 */
export function useRowWindow(
  list: RefObject<HTMLElement | null>,
  rowHeight: number,
): { first: number; end: number } {
  const [block, setBlock] = useState(0);
  const [visibleCount, setVisibleCount] = useState(BLOCK);

  useLayoutEffect(() => {
    const element = list.current;
    if (!element) return;
    const look = () => {
      const rowAtTop = -element.getBoundingClientRect().top / rowHeight;
      setBlock(Math.max(0, Math.floor(rowAtTop / BLOCK)));
      setVisibleCount(Math.ceil(window.innerHeight / rowHeight));
    };
    look();
    // What changes its size above the list moves the list, and so does the window.
    const sizes = new ResizeObserver(look);
    for (let around: Element | null = element; around; around = around.parentElement) {
      sizes.observe(around);
    }
    window.addEventListener('scroll', look, { capture: true, passive: true });
    return () => {
      sizes.disconnect();
      window.removeEventListener('scroll', look, { capture: true });
    };
  }, [list, rowHeight]);

  return { first: Math.max(0, block - 1) * BLOCK, end: (block + 2) * BLOCK + visibleCount };
}
