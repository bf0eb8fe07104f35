import { noteOwnScrolling } from './signs-of-reading.ts';

/** How long a chat must keep its height before its history counts as complete. */
const SETTLED_MS = 300;
/** An answer that is still being written isn't followed for longer. */
const LIMIT_MS = 3000;
/** No frame counts as longer: on a busy computer, whatever comes next is late as well. */
const FRAME_MS = 20;

/**
 * Keeps the end of a chat in view while its history arrives piece by piece, unless the user scrolls.
 * Aborting the returned controller ends it early; its signal shows whether it is over.
 */
export function stayAtEnd(
  container: HTMLElement,
  column: HTMLElement,
  isLoading: () => boolean,
): AbortController {
  const opening = new AbortController();
  const { signal } = opening;
  const stop = () => opening.abort();
  const jump = () => {
    container.scrollTop = container.scrollHeight;
    noteOwnScrolling(container);
  };
  let shownFor = 0;
  let sameFor = 0;
  const observer = new ResizeObserver(() => {
    jump();
    sameFor = 0;
  });
  let drawnAt = performance.now();
  let frame = requestAnimationFrame(function count(now) {
    const passed = Math.min(now - drawnAt, FRAME_MS);
    drawnAt = now;
    if (column.childElementCount > 0) {
      shownFor += passed;
      sameFor = isLoading() ? 0 : sameFor + passed;
    }
    if (sameFor >= SETTLED_MS || shownFor >= LIMIT_MS) stop();
    else frame = requestAnimationFrame(count);
  });
  signal.addEventListener('abort', () => {
    observer.disconnect();
    cancelAnimationFrame(frame);
  });
  for (const event of ['wheel', 'pointerdown', 'keydown']) {
    container.addEventListener(event, stop, { passive: true, signal });
  }
  // Immediately, so that the start of the chat doesn't flash by.
  jump();
  // The composer's height is part of its padding.
  observer.observe(column, { box: 'border-box' });
  return opening;
}
