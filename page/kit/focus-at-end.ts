import { OPEN_SURFACES } from '#page/foundation/keyboard/fields-and-surfaces.ts';
import { restoreCaretAtOffset, serializeRichInput } from './editable-text.ts';

/** Focuses the editable element with the caret after its text. */
export function focusAtEnd(field: HTMLElement | null | undefined): void {
  if (!field) return;
  field.focus();
  // A hidden one can't take it, and what is selected elsewhere stays so.
  if (document.activeElement !== field) return;
  restoreCaretAtOffset(field, serializeRichInput(field).length);
  field.scrollTop = field.scrollHeight;
}

/** By then, a menu that was closing has given the focus back to its button, and a field needs it again. */
export const MENU_CLOSED_MS = 180;

/** The same on behalf of another screen, unless the user has opened a menu or dialog since, or writes already. */
export function focusIfFree(field: HTMLElement | null | undefined): void {
  if (document.activeElement === field) return;
  if (document.activeElement?.closest(OPEN_SURFACES)) return;
  focusAtEnd(field);
}

/** Takes the keyboard for a field that has just appeared, unless the user has it or reads elsewhere. */
export function focusIfUnused(field: HTMLElement | null): void {
  if (document.activeElement === document.body && getSelection()?.isCollapsed !== false) {
    focusAtEnd(field);
  }
}
