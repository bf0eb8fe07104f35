// @vitest-environment jsdom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import { translate } from '#page/foundation/texts/translation.ts';
import { heldAnswer, settle } from '#page/testing/services.ts';
import { RenameDialog } from './rename-dialog.tsx';

test('a late answer to one rename doesn’t close the dialog for the next', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  const renaming = heldAnswer<void>();
  const onClose = vi.fn();
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  const show = (currentName: string | undefined) =>
    act(() =>
      root.render(
        <RenameDialog
          {...{ currentName, onClose }}
          title="Rename"
          placeholder="Name"
          rename={() => renaming.promise}
          failureText="Failed"
        />,
      ),
    );
  await show('First');
  await act(async () => {
    const save = translate('layout.save');
    [...document.querySelectorAll('button')].find((one) => one.textContent === save)?.click();
  });
  expect(onClose).toHaveBeenCalledTimes(1);
  await show(undefined);
  await show('Next');
  await act(async () => {
    renaming.give();
    await settle();
  });
  expect(onClose).toHaveBeenCalledTimes(1);
  await act(() => root.unmount());
});
