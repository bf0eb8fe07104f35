// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import '#page/foundation/texts/translation.ts';
import { showComponents } from '#page/testing/components.ts';
import { Dialog, DialogContent } from './dialog.tsx';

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
  expect(onOpenChange).toHaveBeenCalledTimes(1);
});
