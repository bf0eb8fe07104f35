/** Commands that Chromium itself carries out on the focused element. */
export type EditCommand =
  'undo' | 'redo' | 'cut' | 'copy' | 'paste' | 'pasteAndMatchStyle' | 'selectAll';

/** Whether the command would change anything in the focused element. */
export function canRun(command: EditCommand): boolean {
  const focused = focusedElement();
  switch (command) {
    case 'copy':
      return hasSelection(focused);
    case 'cut':
      return isEditable(focused) && hasSelection(focused);
    case 'paste':
    case 'pasteAndMatchStyle':
    case 'undo':
    case 'redo':
      return isEditable(focused);
    case 'selectAll':
      return true;
  }
}

export const isWriting = () => isEditable(focusedElement());

export const isInTerminal = () => Boolean(focusedElement()?.closest('.xterm'));

function focusedElement(): Element | null {
  let focused = document.activeElement;
  while (focused?.shadowRoot?.activeElement) focused = focused.shadowRoot.activeElement;
  return focused;
}

function isEditable(focused: Element | null): boolean {
  return focused instanceof HTMLElement && focused.matches(':read-write');
}

function hasSelection(focused: Element | null): boolean {
  if (focused instanceof HTMLInputElement && focused.type === 'password') return false;
  // Unlike the document's ranges, this includes text selected inside a field.
  return String(getSelection()) !== '';
}
