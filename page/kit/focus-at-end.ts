/** Focuses the field with the caret after its text. */
export function focusAtEnd(field: HTMLElement | null | undefined): void {
  if (!field) return;
  field.focus();
  // Puts the caret into the text. Beside it, an input method would repeat its first character.
  getSelection()?.modify('move', 'forward', 'documentboundary');
}

/** By then, a menu that was closing has given the focus back to its button, and a field needs it again. */
export const MENU_CLOSED_MS = 180;

/** The same on behalf of another screen, unless the user has opened a menu or dialog since, or writes already. */
export function focusIfFree(field: HTMLElement | null | undefined): void {
  if (document.activeElement === field) return;
  if (document.activeElement?.closest('[role=dialog], [role=menu]')?.matches('[data-state=open]')) {
    return;
  }
  focusAtEnd(field);
}

/** Takes the keyboard for a field that has just appeared, unless the user has it or reads elsewhere. */
export function focusIfUnused(field: HTMLElement | null): void {
  if (document.activeElement === document.body && getSelection()?.isCollapsed !== false) {
    focusAtEnd(field);
  }
}
