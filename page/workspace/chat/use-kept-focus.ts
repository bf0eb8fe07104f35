import { type RefObject, useEffect } from 'react';
import { focusAtEnd } from '#page/kit/focus-at-end.ts';

const WRITABLE = 'input:read-write, textarea:read-write';

/**
 * Buttons disappear as soon as they have been pressed, and an approval takes the composer's place.
 * Whenever the focused element disappears like this, `field` gets the focus. But whoever is still
 * filling in a form that somebody else answers must not send the rest, perhaps of a password, to the agents.
 */
export function useKeptFocus(
  area: RefObject<HTMLElement | null>,
  field: RefObject<HTMLElement | null>,
): void {
  useEffect(() => {
    const root = area.current;
    if (!root) return;
    let focused: HTMLElement | null = null;
    const enter = ({ target }: FocusEvent) => {
      focused = target as HTMLElement;
    };
    const leave = ({ target }: FocusEvent) => {
      // Elements that are removed or disabled lose the focus too, but the user hasn't left them.
      queueMicrotask(() => {
        const hasLeft = focused?.isConnected && !focused.matches(':disabled');
        if (target === focused && hasLeft) focused = null;
      });
    };
    const observer = new MutationObserver(() => {
      if (!focused || focused.isConnected || document.activeElement !== document.body) return;
      const wasWriting = focused.matches(WRITABLE);
      focused = null;
      if (!wasWriting) focusAtEnd(field.current);
    });
    root.addEventListener('focusin', enter);
    root.addEventListener('focusout', leave);
    observer.observe(root, { childList: true, subtree: true });
    return () => {
      root.removeEventListener('focusin', enter);
      root.removeEventListener('focusout', leave);
      observer.disconnect();
    };
  }, [area, field]);
}
