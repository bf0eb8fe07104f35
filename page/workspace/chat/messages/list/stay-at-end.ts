/** How long a chat must keep its height before its history counts as complete. */
const SETTLED_MS = 300;
/** An answer that is still being written isn't followed for longer. */
const LIMIT_MS = 3000;

/**
 * Keeps the end of a chat in view while its history arrives piece by piece, unless the user scrolls.
 * Aborting ends it early; its signal tells whether it is over.
 */
export function stayAtEnd(container: HTMLElement, column: HTMLElement): AbortController {
  const opening = new AbortController();
  const { signal } = opening;
  const stop = () => opening.abort();
  const jump = () => {
    container.scrollTop = container.scrollHeight;
  };
  let settling: ReturnType<typeof setTimeout> | undefined;
  let limit: ReturnType<typeof setTimeout> | undefined;
  const observer = new ResizeObserver(() => {
    jump();
    if (column.childElementCount === 0) return;
    clearTimeout(settling);
    settling = setTimeout(stop, SETTLED_MS);
    limit ??= setTimeout(stop, LIMIT_MS);
  });
  signal.addEventListener('abort', () => {
    observer.disconnect();
    clearTimeout(settling);
    clearTimeout(limit);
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
