import { act, type ReactNode } from 'react';
import { createRoot } from 'react-dom/client';
import { onTestFinished, vi } from 'vitest';
import { settle } from './services.ts';

/** Does what the browser does when the user types. */
export function writeInto(
  field: HTMLInputElement | HTMLTextAreaElement | null,
  text: string,
  inputType = 'insertText',
): void {
  // React ignores values that are set on the element itself.
  const { set } = Object.getOwnPropertyDescriptor(Object.getPrototypeOf(field), 'value') ?? {};
  set?.call(field, text);
  field?.dispatchEvent(new InputEvent('input', { bubbles: true, inputType }));
}

/** Shows components in jsdom until the test ends. */
export function showComponents() {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  vi.stubGlobal(
    'ResizeObserver',
    class {
      observe() {}
      unobserve() {}
      disconnect() {}
    },
  );
  const page = document.body.appendChild(document.createElement('div'));
  const root = createRoot(page);
  onTestFinished(async () => {
    await act(() => root.unmount());
    page.remove();
    vi.unstubAllGlobals();
  });

  /** Resolves when everything that follows from it is shown. */
  const run = (action: () => unknown): Promise<void> =>
    act(async () => {
      await action();
      await settle();
    });
  return {
    run,
    render: (components: ReactNode) => run(() => root.render(components)),
    press: (text: string) =>
      run(() =>
        [...document.querySelectorAll('button')].find((one) => one.textContent === text)?.click(),
      ),
    type: (field: HTMLInputElement | HTMLTextAreaElement | null, text: string) =>
      run(() => writeInto(field, text)),
  };
}
