import { flushSync } from 'react-dom';

/** So far from the screen, turns are drawn while the page has nothing else to do. */
const AHEAD = '5000px 0px';

const draws = new Map<Element, () => void>();
const comingNear: Element[] = [];
let observer: IntersectionObserver | undefined;

export function canDrawAhead(): boolean {
  return CSS.supports('content-visibility', 'auto') && 'requestIdleCallback' in window;
}

/** Calls `draw` once, before the element is seen. Gives the way to take the wish back. */
export function drawAhead(element: Element, draw: () => void): () => void {
  observer ??= new IntersectionObserver(queueNear, { scrollMargin: AHEAD } as object);
  const forget = () => {
    draws.delete(element);
    observer?.unobserve(element);
  };
  const drawOnce = () => {
    forget();
    draw();
  };
  draws.set(element, drawOnce);
  observer.observe(element);
  // Who scrolls faster than that doesn't wait for a rest.
  const see = (event: Event) => {
    if (!(event as ContentVisibilityAutoStateChangeEvent).skipped) draws.get(element)?.();
  };
  element.addEventListener('contentvisibilityautostatechange', see);
  return () => {
    element.removeEventListener('contentvisibilityautostatechange', see);
    forget();
  };
}

function queueNear(entries: IntersectionObserverEntry[]): void {
  const near = entries.filter(({ isIntersecting }) => isIntersecting).map(({ target }) => target);
  if (near.length > 0 && comingNear.length === 0) requestIdleCallback(drawNext);
  comingNear.push(...near);
}

/** One in each rest, so that the page answers in between. */
function drawNext(): void {
  const element = comingNear.pop();
  const draw = element && draws.get(element);
  if (draw) flushSync(draw);
  if (comingNear.length > 0) requestIdleCallback(drawNext);
}
