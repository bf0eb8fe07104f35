/*
 * Covers the page with the background it last saved and a spinner, from the moment the body exists
 * until the removal message arrives. The overlay then fades out, and the caller is told once a
 * frame without its full cover has been painted.
 */
import { FIRST_PAINT_KEY, firstPaintStyle, parseFirstPaint } from './first-paint.ts';

const STYLE = `
  :host { all: initial; position: fixed; inset: 0; z-index: 2147483646; display: grid; place-items: center;
    transition: opacity 160ms ease-out; }
  i { width: 36px; height: 36px; border-radius: 50%; border: 3px solid light-dark(#0000001a, #ffffff24);
    border-top-color: light-dark(#0000008c, #ffffffb3); opacity: 0; animation: turn 0.9s linear infinite, appear 200ms 250ms forwards; }
  @keyframes turn { to { rotate: 1turn } }
  @keyframes appear { to { opacity: 1 } }
  @media (prefers-reduced-motion: reduce) { i { animation-duration: 6s, 1ms } }
`;

/** Covers the page until it posts the window message "removeLoading". */
export function showLoadingOverlay(onPainted: () => void): void {
  const overlay = document.createElement('div');
  const root = overlay.attachShadow({ mode: 'closed' });
  const style = document.createElement('style');
  const firstPaint = parseFirstPaint(localStorage.getItem(FIRST_PAINT_KEY));
  // This second `:host` rule must follow `STYLE`: with equal weight the later rule wins, and `all:
  // initial` would otherwise reset the background and colour scheme.
  style.textContent = `${STYLE} :host { ${firstPaintStyle(firstPaint)} }`;
  root.append(style, document.createElement('i'));

  // The document is still empty when this runs.
  const observer = new MutationObserver(() => {
    if (!document.body) return;
    // Appending the overlay is itself a change that the observer would report, so without this the
    // callback would append it again and again.
    observer.disconnect();
    document.documentElement.append(overlay);
  });
  observer.observe(document, { childList: true, subtree: true });

  addEventListener('message', function removeLoading({ source, data }) {
    if (source !== window || data?.payload !== 'removeLoading') return;
    removeEventListener('message', removeLoading);
    // If the message comes before there is a body, the overlay must not be added afterwards.
    observer.disconnect();
    overlay.style.opacity = '0';
    overlay.style.pointerEvents = 'none';
    // Leaves time for the fade of 160 ms.
    setTimeout(() => overlay.remove(), 200);
    // When the second frame starts, the first has been painted.
    requestAnimationFrame(() => requestAnimationFrame(onPainted));
  });
}
