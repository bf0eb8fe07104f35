import { flushSync } from 'react-dom';

/** Turns within this distance are rendered while the page is idle. */
const AHEAD = '5000px 0px';

const draws = new Map<Element, () => void>();
const nearby: Element[] = [];
let observer: IntersectionObserver | undefined;

export function canDrawAhead(): boolean {
  return CSS.supports('content-visibility', 'auto') && 'requestIdleCallback' in window;
}

/** Calls `draw` once, before the element becomes visible. Returns a function that cancels it. */
export function drawAhead(element: Element, draw: () => void): () => void {
  observer ??= new IntersectionObserver(queueNearby, { scrollMargin: AHEAD } as object);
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
  // Scrolling fast can reach an element before the page has been idle.
  const drawIfVisible = (event: Event) => {
    if (!(event as ContentVisibilityAutoStateChangeEvent).skipped) draws.get(element)?.();
  };
  element.addEventListener('contentvisibilityautostatechange', drawIfVisible);
  return () => {
    element.removeEventListener('contentvisibilityautostatechange', drawIfVisible);
    forget();
  };
}

function queueNearby(entries: IntersectionObserverEntry[]): void {
  const near = entries.filter(({ isIntersecting }) => isIntersecting).map(({ target }) => target);
  if (near.length > 0 && nearby.length === 0) requestIdleCallback(drawNext);
  nearby.push(...near);
}

/** Renders one turn per idle period, so that the page stays responsive. */
function drawNext(): void {
  const element = nearby.pop();
  const draw = element && draws.get(element);
  if (draw) flushSync(draw);
  if (nearby.length > 0) requestIdleCallback(drawNext);
}
