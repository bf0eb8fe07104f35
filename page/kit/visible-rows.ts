import { type RefObject, useLayoutEffect, useState } from 'react';

/**
 * Returns which rows of a long list to render: the visible ones and some around them. All rows must
 * have the same height, and the list its full one. Rows come and go in blocks, so that most scroll events
 * change nothing.
 */
export function useVisibleRows(
  list: RefObject<HTMLElement | null>,
  rowHeight: number,
  blockSize = 12,
): { first: number; end: number } {
  const [block, setBlock] = useState(0);
  const [visibleCount, setVisibleCount] = useState(blockSize);

  useLayoutEffect(() => {
    const element = list.current;
    if (!element) return;
    const update = () => {
      const rowAtTop = -element.getBoundingClientRect().top / rowHeight;
      setBlock(Math.max(0, Math.floor(rowAtTop / blockSize)));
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
  }, [list, rowHeight, blockSize]);

  return {
    first: Math.max(0, block - 1) * blockSize,
    end: (block + 2) * blockSize + visibleCount,
  };
}
