// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { translate } from '#page/foundation/texts/translation.ts';
import { showComponents } from '#page/testing/components.ts';
import { heldAnswer } from '#page/testing/services.ts';
import { RenameDialog } from './rename-dialog.tsx';

test('the dialog stays with what was typed until the new name is saved', async () => {
  // The refused attempt is logged as a warning, which would clutter the test's output.
  vi.spyOn(console, 'warn').mockReturnValue();
  const rename = vi.fn<(name: string) => Promise<void>>().mockRejectedValueOnce(new Error('away'));
  const onClose = vi.fn();
  const { render, press, run, type } = showComponents();
  const texts = { title: 'Rename', placeholder: 'Name', failureText: 'Failed' };
  await render(<RenameDialog currentName="Tea" rename={rename} onClose={onClose} {...texts} />);
  const field = document.querySelector('input');
  await type(field, 'Coffee');
  await press(translate('layout.save'));
  // The first attempt was refused, so the dialog must neither close nor fall back to "Tea".
  expect(onClose).not.toHaveBeenCalled();
  expect(field?.value).toBe('Coffee');

  // The second attempt stays unanswered for now. Another Save, Cancel and Escape thus all meet a
  // busy dialog, and none of them may close it.
  const renaming = heldAnswer<void>();
  rename.mockReturnValueOnce(renaming.promise);
  await press(translate('layout.save'));
  await press(translate('layout.save'));
  await press(translate('layout.cancel'));
  await run(() => document.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' })));
  expect(onClose).not.toHaveBeenCalled();
  await run(() => renaming.give());
  expect(onClose).toHaveBeenCalledTimes(1);
  // One call for the refused attempt and one for the held one: the extra press of Save while busy
  // added none.
  expect(rename.mock.calls).toEqual([['Coffee'], ['Coffee']]);
});
