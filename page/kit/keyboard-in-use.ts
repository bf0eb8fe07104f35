const SURFACES = '[role=dialog], [role=alertdialog], [role=menu], [role=listbox]';

/**
 * For whatever takes the keyboard by itself: whether the user is writing, or uses a menu or dialog in which
 * `target` isn't.
 */
export function isKeyboardInUse(target: Element | null): boolean {
  const focused = document.activeElement;
  const surface = focused?.closest(SURFACES);
  // Whatever has just been left may still have it.
  const isLeft = focused?.closest('[inert]') || surface?.matches('[data-state=closed]');
  if (!focused || isLeft) return false;
  const isField = focused.matches('input, textarea, [contenteditable=true]');
  return isField || (!!surface && !surface.contains(target));
}
