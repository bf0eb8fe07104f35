/** Lets the user go on writing after what is there. */
export function focusAtEnd(field: HTMLElement | null | undefined): void {
  if (!field) return;
  field.focus();
  const selection = getSelection();
  selection?.selectAllChildren(field);
  selection?.collapseToEnd();
}
