// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import '#page/foundation/texts/translation.ts';
import { showComponents } from '#page/testing/components.ts';
import { Dialog, DialogContent } from './dialog.tsx';

// The mock never changes `open`, so the dialog is still there after the first Escape and the same
// one can be tried again with text in it.
test('Escape closes a form only while nothing was typed into it', async () => {
  const onOpenChange = vi.fn();
  const { render, run, type } = showComponents();
  await render(
    <Dialog open onOpenChange={onOpenChange}>
      <DialogContent keepsInput aria-describedby={undefined}>
        <textarea />
      </DialogContent>
    </Dialog>,
  );
  const byKey = { key: 'Escape', cancelable: true };
  const pressEscape = () => run(() => document.dispatchEvent(new KeyboardEvent('keydown', byKey)));
  await pressEscape();
  expect(onOpenChange).toHaveBeenCalledTimes(1);
  await type(document.querySelector('textarea'), 'Read the news');
  await pressEscape();
  // Still 1: the second Escape asked for nothing.
  expect(onOpenChange).toHaveBeenCalledTimes(1);
});

test('the next row gets the focus when the row that opened a dialog is deleted', async () => {
  const { render, run } = showComponents();
  // Keyed by name, so the buttons of the remaining rows are the same elements after one is
  // deleted.
  const show = (names: string[], isOpen: boolean) =>
    render(
      <>
        <ul>
          {names.map((name) => (
            <li key={name}>
              <button type="button">{name}</button>
            </li>
          ))}
        </ul>
        <Dialog open={isOpen}>
          <DialogContent aria-describedby={undefined} />
        </Dialog>
      </>,
    );
  await show(['One', 'Two', 'Three'], false);
  // Focuses "Two" before the dialog opens, which makes it the opener.
  await run(() => document.querySelectorAll('button')[1]?.focus());
  await show(['One', 'Two', 'Three'], true);
  // Closes the dialog and removes its opener in one render, so the focus can't go back to "Two".
  await show(['One', 'Three'], false);
  // Waits, as the focus may move only after the render.
  await vi.waitFor(() => expect(document.activeElement?.textContent).toBe('Three'));
});
