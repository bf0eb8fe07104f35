/*
 * Draws a question as a modal dialog and answers with the index of the chosen button in the order
 * the caller gave, whatever order is shown.
 */
import type { Question } from './contract.ts';
import { Dialog } from './dialog.ts';
import { element } from './element.ts';
import type { Stage } from './stage.ts';

export function ask(
  stage: Stage,
  platform: NodeJS.Platform,
  question: Question,
  id = '',
): Promise<number> {
  const { title, message, detail, buttons } = question;
  const defaultButton = question.defaultButton ?? 0;
  // Without a cancel button the last one is taken: three buttons give 2, none gives 0.
  const dialog = new Dialog(
    stage,
    'question',
    title,
    question.cancelButton ?? Math.max(buttons.length - 1, 0),
  );

  // `Stage.dismiss` finds the dialog by this id.
  dialog.box.id = id;
  dialog.form.append(element('p', {}, message));
  if (detail) dialog.form.append(element('p', { class: 'detail' }, detail));
  dialog.box.setAttribute('aria-description', [message, detail].join(' '));
  dialog.box.setAttribute('role', 'alertdialog');

  // Each button keeps its original index: `['Save', 'Cancel']` appears reversed on Linux, yet
  // "Save" still answers 0.
  const choices = buttons.map((label, index) =>
    dialog.button(
      label,
      () => dialog.close(index),
      index === defaultButton ? { class: 'default', autofocus: '' } : {},
    ),
  );
  // Windows puts the first choice first, the others put it last.
  const row = element(
    'div',
    { class: 'actions' },
    ...(platform === 'win32' ? choices : choices.toReversed()),
  );
  dialog.form.append(row);
  dialog.box.addEventListener('keydown', (event) => {
    // After a click next to the buttons, none of them has the focus.
    if (event.key === 'Enter' && !event.repeat && event.target === dialog.box)
      dialog.close(defaultButton);
  });
  return dialog.open();
}
