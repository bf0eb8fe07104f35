import type { EditCommand } from './contract.ts';

/** Whether the command would do anything to what has the focus, which is what it acts on. */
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
  // Inside text fields too, where it is no range of the document.
  return String(getSelection()) !== '';
}
