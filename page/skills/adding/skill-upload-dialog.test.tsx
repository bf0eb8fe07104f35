// @vitest-environment jsdom
import { File } from 'node:buffer';
import { expect, test, vi } from 'vitest';
import { translate } from '#page/foundation/texts/translation.ts';
import { showComponents } from '#page/testing/components.ts';
import { heldAnswer, startServices } from '#page/testing/services.ts';
import SkillUploadDialog from './skill-upload-dialog.tsx';

test('a skill that is saved late leaves the dialog open if it was opened again', async () => {
  // Held back, so that the test decides when the save ends.
  const saving = heldAnswer();
  const services = startServices({
    'GET /skills': { success: true, skills: [] },
    'GET /skills/{folder}': {},
    'POST /skills/{folder}': () => saving.promise,
  });
  const onClose = vi.fn();
  const { render, press, run } = showComponents();
  // A null mode closes the dialog while the component around it stays mounted, as on the real
  // page.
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
  // The request must be under way before the dialog closes, or the late answer would prove
  // nothing.
  expect(services.requestsTo('POST /skills/{folder}')).toHaveLength(1);
  await show(false);
  await show(true);
  // The answer belongs to the first showing, whose signal has been aborted by now, so it must not
  // close the second one.
  await run(() => saving.give({ success: true }));
  expect(document.querySelector('textarea')).not.toBeNull();
  expect(onClose).not.toHaveBeenCalled();
});

test('a corrected SKILL.md replaces the skill of its name, and nothing else, if the user wants that', async () => {
  // "Tea" already exists in the folder "tea", so uploading a file with that name leads to the
  // question.
  const services = startServices({
    'GET /skills': {
      success: true,
      skills: [{ name: 'Tea', description: 'Old', path: 'tea/SKILL.md', skillDirName: 'tea' }],
    },
    'POST /skills/tea': { success: true },
    'POST /skills/config/init': {},
    'GET /skills/config': { success: true, config: { skills: { Tea: { enabled: false } } } },
  });
  const { render, press, run } = showComponents();
  vi.stubGlobal('CSS', { escape: String });
  const onClose = vi.fn();
  const form = { onClose, onWrite: () => {}, onPackageWritten: () => {} };
  await render(<SkillUploadDialog mode="upload" {...form} />);
  const text = '---\nname: Tea\ndescription: New\n---\nBoil water';
  const upload = () =>
    run(() => {
      const files = [new File([text], 'SKILL.md')];
      const picker = document.querySelector('input');
      // A script can't put a plain array into an input's files, so an own property hides the
      // built-in one. It is configurable because the second upload defines it again on the same
      // input.
      Object.defineProperty(picker, 'files', { value: files, configurable: true });
      picker?.dispatchEvent(new Event('change', { bubbles: true }));
    });
  // Reads are left out. A request to set up the skills' configuration would be counted, so the
  // expectations below also rule that out.
  const written = () => services.names.filter((name) => /^(POST|PUT) /.test(name));

  await upload();
  expect(document.body.textContent).toContain('Replace "Tea" skill?');
  // The dialog is told to close when the conflict is found, while the question is still
  // unanswered.
  expect(onClose).toHaveBeenCalledOnce();
  await press(translate('layout.cancel'));
  expect(written()).toEqual([]);

  await upload();
  await press(translate('agents.update-and-replace'));
  expect(written()).toEqual(['POST /skills/tea']);
  // The file already has a name and a description, so its text is sent unchanged.
  expect(services.requestsTo('POST /skills/tea')[0]?.body).toEqual({ content: text });
});
