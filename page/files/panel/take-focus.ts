import { isTabFocusAwaited, stopAwaitingTabFocus } from '#page/foundation/tabs/tab-focus.ts';

/**
 * Lets the user type at once in a tab that they have just opened or chosen, unless they are going through the
 * tabs by keyboard. A tab that comes back with its session leaves the keyboard where it is.
 */
export function takeFocus(target: { focus(options?: FocusOptions): void }): void {
  if (!isTabFocusAwaited()) return;
  stopAwaitingTabFocus();
  if (document.activeElement?.matches('[role=tab]:focus-visible')) return;
  target.focus({ preventScroll: true });
}
