/** Lets the user type at once in a tab that opens, unless they are going through the tabs by keyboard. */
export function takeFocus(target: { focus(options?: FocusOptions): void }): void {
  if (document.activeElement?.matches('[role=tab]:focus-visible')) return;
  target.focus({ preventScroll: true });
}
