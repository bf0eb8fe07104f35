import { cubicBezier } from 'motion';
import { hasUserScrolled, isSelectingIn, noteOwnScrolling } from './signs-of-reading.ts';

/** How long a chat must keep its height before all of it counts as shown. */
const SETTLED_MS = 300;
/** An answer that is still being written isn't waited for any longer. */
const LIMIT_MS = 3000;
/** No frame counts as longer: on a busy computer, whatever comes next is late as well. */
const FRAME_MS = 20;

const ease = cubicBezier(0.22, 1, 0.36, 1);

interface Options {
  /** In milliseconds; 0 jumps. */
  duration?: number;
  /** Whether more of the chat is sure to come. */
  isLoading?: () => boolean;
}

/** The last aim of each scroll area. */
const aims = new WeakMap<HTMLElement, AbortController>();

/**
 * Scrolls the chat to where `findPlace` says, and keeps it there while parts of it arrive or get their real height.
 * It is over once nothing changes any more, the user does something in the chat, or there is another aim. The signal
 * tells.
 */
export function aimAt(
  area: HTMLElement,
  findPlace: () => number,
  { duration = 0, isLoading = () => false }: Options = {},
): AbortSignal {
  aims.get(area)?.abort();
  const aim = new AbortController();
  aims.set(area, aim);
  const { signal } = aim;
  const stop = () => aim.abort();

  const distance = duration && findPlace() - area.scrollTop;
  let progress = duration ? 0 : 1;
  let height = 0;
  const move = () => {
    scrollChat(area, findPlace() - distance * (1 - ease(progress)));
    height = area.scrollHeight;
  };
  // Immediately, so that no other part of the chat flashes by.
  move();

  let sameFor = 0;
  const observer = new ResizeObserver(() => {
    move();
    sameFor = 0;
  });
  for (const content of area.children) observer.observe(content);

  const startedAt = performance.now();
  let drawnAt = startedAt;
  let shownFor = 0;
  let frame = requestAnimationFrame(function count(now) {
    const passed = Math.min(now - drawnAt, FRAME_MS);
    drawnAt = now;
    if (progress < 1) {
      progress = Math.min((now - startedAt) / duration, 1);
      move();
    } else if (area.querySelector('[data-task-id]')) {
      shownFor += passed;
      sameFor = isLoading() ? 0 : sameFor + passed;
    }
    if (sameFor >= SETTLED_MS || shownFor >= LIMIT_MS || !area.isConnected) stop();
    else frame = requestAnimationFrame(count);
  });

  signal.addEventListener('abort', () => {
    observer.disconnect();
    cancelAnimationFrame(frame);
  });
  for (const event of ['wheel', 'pointerdown', 'keydown']) {
    area.addEventListener(event, stop, { passive: true, signal });
  }
  // Keys may come from outside, and a dragged scrollbar or a swipe goes on without further presses. When the height
  // changes as well, it may have been the browser that moved the chat.
  const stopForScrolling = () => {
    if (area.scrollHeight === height && hasUserScrolled(area)) stop();
  };
  area.addEventListener('scroll', stopForScrolling, { passive: true, signal });
  const stopForSelection = () => {
    if (isSelectingIn(area)) stop();
  };
  document.addEventListener('selectionchange', stopForSelection, { signal });
  return signal;
}

export function isStill(area: HTMLElement): boolean {
  return aims.get(area)?.signal.aborted !== false;
}

/** Calls `act` as soon as the chat no longer scrolls by itself. Returns a function that prevents it. */
export function whenStill(area: HTMLElement, act: () => void): () => void {
  let frame = requestAnimationFrame(function check() {
    if (isStill(area)) act();
    else frame = requestAnimationFrame(check);
  });
  return () => cancelAnimationFrame(frame);
}

/** Moves the chat once. */
export function scrollChat(area: HTMLElement, place: number): void {
  area.scrollTop = place;
  noteOwnScrolling(area);
}

/** The place at which the element is this far from the top. One that has gone leaves the chat where it is. */
export function placeOf(area: HTMLElement, element: Element, distance = 0): number {
  if (!element.isConnected) return area.scrollTop;
  const inView = element.getBoundingClientRect().top - area.getBoundingClientRect().top;
  return area.scrollTop + inView - distance;
}

/** The nearest place at which the element is in view. */
export function nearestPlaceOf(area: HTMLElement, element: Element): number {
  element.scrollIntoView({ block: 'nearest' });
  return area.scrollTop;
}

/** Finds the part of the chat whose attribute `mark` has this id. */
export function findMarked(
  root: HTMLElement | null,
  mark: 'data-query-id' | 'data-task-id',
  id: string | undefined,
): Element | null {
  return id && root ? root.querySelector(`[${mark}="${CSS.escape(id)}"]`) : null;
}
