import { useState } from 'react';

/**
 * Remembers which element has the focus when the caller first renders, and returns a function that
 * puts the focus back. A row of a menu is gone by then: the button that opened the menu, which
 * names it in `aria-controls`, takes its place.
 */
export function useFocusReturn(): () => void {
  const [openers] = useState(() => [...openersFrom(document.activeElement)]);
  return () => openers.find((opener) => opener.isConnected)?.focus({ preventScroll: true });
}

function* openersFrom(focused: Element | null): Generator<HTMLElement> {
  let element = focused;
  while (element instanceof HTMLElement) {
    yield element;
    const surface: Element | null = element.closest('[role="menu"], [role="dialog"]');
    element = surface?.id
      ? document.querySelector(`[aria-controls="${CSS.escape(surface.id)}"]`)
      : null;
  }
}
