import { type RefObject, useLayoutEffect, useState } from 'react';

/** Rows are added and removed in blocks, so that most scroll events change nothing. */
const BLOCK = 12;

/**
 * Returns which rows of a long list to render: the visible ones and some around them. All rows must
 * have the same height, and the list its full one.
 */
export function useVisibleRows(
  list: RefObject<HTMLElement | null>,
  rowHeight: number,
): { first: number; end: number } {
  const [block, setBlock] = useState(0);
  const [visibleCount, setVisibleCount] = useState(BLOCK);

  useLayoutEffect(() => {
    const element = list.current;
    if (!element) return;
    const update = () => {
      const rowAtTop = -element.getBoundingClientRect().top / rowHeight;
      setBlock(Math.max(0, Math.floor(rowAtTop / BLOCK)));
      setVisibleCount(Math.ceil(window.innerHeight / rowHeight));
    };
    update();
    // The list moves whenever the window or anything above the list is resized.
    const sizes = new ResizeObserver(update);
    for (let around: Element | null = element; around; around = around.parentElement) {
      sizes.observe(around);
    }
    window.addEventListener('scroll', update, { capture: true, passive: true });
    return () => {
      sizes.disconnect();
      window.removeEventListener('scroll', update, { capture: true });
    };
  }, [list, rowHeight]);

  return { first: Math.max(0, block - 1) * BLOCK, end: (block + 2) * BLOCK + visibleCount };
}
