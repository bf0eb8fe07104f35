import { animate } from 'motion';
import { noteOwnScrolling } from './signs-of-reading.ts';

interface Target {
  /** The final distance from the top of the scroll area, in pixels. */
  offset?: number;
  /** In seconds; 0 jumps. */
  duration: number;
}

/**
 * Scrolls an element to the top. Its position is measured again in every frame, because turns on
 * the way only get their real height when they become visible. Scrolling by the user cancels it.
 * Returns a function that stops it.
 */
export function animateScrollToTurn(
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
    // Even a jump needs more than one frame to arrive at the right position.
    duration: duration || 0.05,
    ease: [0.22, 1, 0.36, 1],
    onUpdate(progress) {
      // Stopping draws the current frame once more, which would move what is being clicked.
      if (listening.signal.aborted) return;
      const target = offsetOf(container, element) - offset;
      container.scrollTop = duration ? start + (target - start) * progress : target;
      noteOwnScrolling(container);
    },
    onComplete: () => listening.abort(),
  });
  for (const event of ['wheel', 'pointerdown', 'keydown']) {
    container.addEventListener(event, stop, { passive: true, signal: listening.signal });
  }
  return stop;
}

/** The scroll position at which the element is at the top. */
export function offsetOf(container: HTMLElement, element: Element): number {
  const distance = element.getBoundingClientRect().top - container.getBoundingClientRect().top;
  return container.scrollTop + distance;
}

/** Finds the part of the chat whose attribute `mark` has this id. */
export function findMarked(
  root: HTMLElement | null,
  mark: 'data-query-id' | 'data-task-id',
  id: string | undefined,
): Element | null {
  return id && root ? root.querySelector(`[${mark}="${CSS.escape(id)}"]`) : null;
}
