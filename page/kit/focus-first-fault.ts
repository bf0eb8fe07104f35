import { flushSync } from 'react-dom';

/** Puts the keyboard into the first field that a form has just marked as wrong. */
export function focusFirstFault(form: Element | null): void {
  // Draws the marks.
  flushSync(() => {});
  form?.querySelector<HTMLElement>('[aria-invalid=true]:enabled')?.focus();
}

/** Saves what is in the form, and returns whether that succeeded. If not, `focusFirstFault` follows. */
export async function saveOrFocusFault(
  form: Element | null,
  save: () => Promise<boolean>,
): Promise<boolean> {
  const { activeElement } = document;
  const isSaved = await save();
  // The user may have gone on elsewhere.
  if (!isSaved && document.activeElement === activeElement) focusFirstFault(form);
  return isSaved;
}
