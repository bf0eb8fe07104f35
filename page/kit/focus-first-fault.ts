import { flushSync } from 'react-dom';

/** Puts the keyboard into the first field that a form has just marked as wrong. */
export function focusFirstFault(form: Element | null): void {
  // Draws the marks.
  flushSync(() => {});
  form?.querySelector<HTMLElement>('[aria-invalid=true]:enabled')?.focus();
}
