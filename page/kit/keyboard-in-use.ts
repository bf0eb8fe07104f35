import { FIELDS, LEFT, SURFACES } from '#page/foundation/keyboard/fields-and-surfaces.ts';

/**
 * For whatever takes the keyboard by itself: whether the user is writing, or uses a menu or dialog in which
 * `target` isn't.
 */
export function isKeyboardInUse(target: Element | null): boolean {
  const focused = document.activeElement;
  if (!focused || focused.closest(LEFT)) return false;
  const surface = focused.closest(SURFACES);
  return focused.matches(FIELDS) || (!!surface && !surface.contains(target));
}
