// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { translate } from '#page/foundation/texts/translation.ts';
import { showComponents } from '#page/testing/components.ts';
import { heldAnswer } from '#page/testing/services.ts';
import { RenameDialog } from './rename-dialog.tsx';

test('a late answer to one rename doesn’t close the dialog for the next', async () => {
  const renaming = heldAnswer<void>();
  const onClose = vi.fn();
  const { render, press, run } = showComponents();
  const show = (currentName: string | undefined) =>
    render(
      <RenameDialog
        {...{ currentName, onClose }}
        title="Rename"
        placeholder="Name"
        rename={() => renaming.promise}
        failureText="Failed"
      />,
    );
  await show('First');
  await press(translate('layout.save'));
  expect(onClose).toHaveBeenCalledTimes(1);
  await show(undefined);
  await show('Next');
  await run(() => renaming.give());
  expect(onClose).toHaveBeenCalledTimes(1);
});
