import type { UIEvent } from 'react';

const SCROLLING_MS = 1000;

/** Shows an element's scroll bar only while it scrolls. Needs `markScrolling` as its `onScroll`. */
export const QUIET_SCROLLBAR_CLASS = 'quiet-scrollbar';

const ends = new WeakMap<Element, number>();

export function markScrolling({ currentTarget: area }: UIEvent): void {
  clearTimeout(ends.get(area));
  area.classList.add('scrolling');
  ends.set(
    area,
    window.setTimeout(() => area.classList.remove('scrolling'), SCROLLING_MS),
  );
}
