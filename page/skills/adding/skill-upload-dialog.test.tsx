// @vitest-environment jsdom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import { translate } from '#page/foundation/texts/translation.ts';
import { heldAnswer, settle, startServices } from '#page/testing/services.ts';
import SkillUploadDialog from './skill-upload-dialog.tsx';

test('a skill that is saved late leaves the dialog open that was opened since', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  vi.stubGlobal(
    'ResizeObserver',
    class {
      observe() {}
      unobserve() {}
      disconnect() {}
    },
  );
  const saving = heldAnswer();
  const services = startServices({
    'GET /skills': { success: true, skills: [] },
    'GET /skills/{folder}': {},
    'POST /skills/{folder}': () => saving.promise,
  });
  const onClose = vi.fn();
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  const show = (open: boolean) =>
    act(async () => {
      root.render(
        <SkillUploadDialog
          open={open}
          mode="create"
          onClose={onClose}
          onWrite={() => {}}
          onPackageWritten={() => {}}
        />,
      );
      await settle();
    });
  await show(true);
  await act(async () => {
    const saveText = translate('agents.save-skill');
    [...document.querySelectorAll('button')].find((one) => one.textContent === saveText)?.click();
    await settle();
  });
  expect(services.requestsTo('POST /skills/{folder}')).toHaveLength(1);
  await show(false);
  await show(true);
  await act(async () => {
    saving.give({ success: true });
    await settle();
  });
  expect(document.querySelector('textarea')).not.toBeNull();
  expect(onClose).not.toHaveBeenCalled();
  await act(() => root.unmount());
});
