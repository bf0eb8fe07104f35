import { flushSync } from 'react-dom';

/** Turns within this distance are rendered while the page is idle. */
const AHEAD = '5000px 0px';

const draws = new Map<Element, () => void>();
const comingNear: Element[] = [];
let observer: IntersectionObserver | undefined;

export function canDrawAhead(): boolean {
  return CSS.supports('content-visibility', 'auto') && 'requestIdleCallback' in window;
}

/** Calls `draw` once, before the element becomes visible. Returns a function that cancels it. */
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
  // Scrolling fast can reach an element before the page has been idle.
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

/** Renders one turn per idle period, so that the page stays responsive. */
function drawNext(): void {
  const element = comingNear.pop();
  const draw = element && draws.get(element);
  if (draw) flushSync(draw);
  if (comingNear.length > 0) requestIdleCallback(drawNext);
}
