// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { translate } from '#page/foundation/texts/translation.ts';
import { showComponents } from '#page/testing/components.ts';
import { heldAnswer, startServices } from '#page/testing/services.ts';
import SkillUploadDialog from './skill-upload-dialog.tsx';

test('a skill that is saved late leaves the dialog open if it was opened again', async () => {
  const saving = heldAnswer();
  const services = startServices({
    'GET /skills': { success: true, skills: [] },
    'GET /skills/{folder}': {},
    'POST /skills/{folder}': () => saving.promise,
  });
  const onClose = vi.fn();
  const { render, press, run } = showComponents();
  const show = (isOpen: boolean) =>
    render(
      <SkillUploadDialog
        mode={isOpen ? 'create' : null}
        onClose={onClose}
        onWrite={() => {}}
        onPackageWritten={() => {}}
      />,
    );
  await show(true);
  await press(translate('agents.save-skill'));
  expect(services.requestsTo('POST /skills/{folder}')).toHaveLength(1);
  await show(false);
  await show(true);
  await run(() => saving.give({ success: true }));
  expect(document.querySelector('textarea')).not.toBeNull();
  expect(onClose).not.toHaveBeenCalled();
});
