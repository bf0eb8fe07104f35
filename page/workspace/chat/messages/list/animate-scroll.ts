import { animate } from 'motion';

interface Target {
  /** Where it is to come: so many pixels below the top of the scroll area. */
  offset?: number;
  /** In seconds; 0 jumps. */
  duration: number;
}

/**
 * Scrolls until the element is at the top. Its place is looked up in every frame: turns on the way get
 * their real height only when they are seen. The user's own scrolling ends it. Gives the way to stop it.
 */
export function animateScrollTo(
  container: HTMLElement,
  element: Element,
  { offset = 0, duration }: Target,
): () => void {
  const start = container.scrollTop;
  const listening = new AbortController();
  const stop = () => {
    listening.abort();
    scrolling.stop();
  };
  const scrolling = animate(0, 1, {
    // A jump looks twice, too.
    duration: duration || 0.05,
    ease: [0.22, 1, 0.36, 1],
    onUpdate(progress) {
      const target = offsetOf(container, element) - offset;
      container.scrollTop = duration ? start + (target - start) * progress : target;
    },
    onComplete: () => listening.abort(),
  });
  for (const event of ['wheel', 'pointerdown', 'keydown']) {
    container.addEventListener(event, stop, { passive: true, signal: listening.signal });
  }
  return stop;
}

/** The scroll position that has the element at the top. */
export function offsetOf(container: HTMLElement, element: Element): number {
  const distance = element.getBoundingClientRect().top - container.getBoundingClientRect().top;
  return container.scrollTop + distance;
}
