/** Focuses the field with the caret after its text. */
export function focusAtEnd(field: HTMLElement | null | undefined): void {
  if (!field) return;
  field.focus();
  const selection = getSelection();
  selection?.selectAllChildren(field);
  selection?.collapseToEnd();
}

/** The same on behalf of another screen, unless the user has opened a menu or dialog since. */
export function focusIfFree(field: HTMLElement | null | undefined): void {
  if (document.activeElement?.closest('[role=dialog], [role=menu]')?.matches('[data-state=open]')) {
    return;
  }
  focusAtEnd(field);
}
