/** Focuses the field with the caret after its text. */
export function focusAtEnd(field: HTMLElement | null | undefined): void {
  if (!field) return;
  field.focus();
  const selection = getSelection();
  selection?.selectAllChildren(field);
  selection?.collapseToEnd();
}
