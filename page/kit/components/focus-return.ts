import { useEffect, useState } from 'react';
import { SURFACES } from '#page/foundation/keyboard/fields-and-surfaces.ts';
import { focusAtEnd } from '../focus-at-end.ts';

/** Where the focus came from, for each surface that is open: a dialog may be followed by another. */
const openSurfaces: HTMLElement[][] = [];

/**
 * Remembers which element has the focus when the caller first renders, and returns a function that
 * puts the focus back. A row of a menu is gone by then: the button that opened the menu takes its
 * place. It names an open menu in `aria-controls`, and a menu that is closing still names the button.
 */
export function useFocusReturn(): () => void {
  const [openers] = useState(() => {
    const found = [...openersFrom(document.activeElement)];
    return [...found, ...neighboursOf(found.at(-1)), ...(openSurfaces.at(-1) ?? [])];
  });
  useEffect(() => {
    openSurfaces.push(openers);
    return () => void openSurfaces.splice(openSurfaces.indexOf(openers), 1);
  }, [openers]);
  return () => {
    for (const opener of openers) {
      if (opener.isContentEditable) focusAtEnd(opener);
      else opener.focus({ preventScroll: true });
      // It may have gone, or be hidden or disabled by now.
      if (document.activeElement === opener) return;
    }
  };
}

/** For a dialog that has faded out, in which time the user may have gone on elsewhere. */
export function useFocusReturnIfFree(): () => void {
  const returnFocus = useFocusReturn();
  return () => {
    if (document.activeElement === document.body) returnFocus();
  };
}

function* openersFrom(focused: Element | null): Generator<HTMLElement> {
  let element = focused;
  while (element instanceof HTMLElement && element !== document.body) {
    yield element;
    element = openerOf(element.closest(SURFACES));
  }
}

/** In the rows beside its own, which may be deleted. */
function neighboursOf(opener: HTMLElement | undefined): HTMLElement[] {
  const row = opener?.closest('li, tr');
  return [row?.nextElementSibling, row?.previousElementSibling].flatMap(
    (neighbour) => neighbour?.querySelector('button') ?? [],
  );
}

function openerOf(surface: Element | null): Element | null {
  if (!surface) return null;
  const opener = document.querySelector(`[aria-controls="${CSS.escape(surface.id)}"]`);
  if (opener || surface.role !== 'menu') return opener;
  return document.getElementById(surface.getAttribute('aria-labelledby') ?? '');
}
