// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { translate } from '#page/foundation/texts/translation.ts';
import { showComponents } from '#page/testing/components.ts';
import { heldAnswer, refusal, startServices } from '#page/testing/services.ts';
import { createMemoryEditor } from './memory-editor.ts';
import { MemoryNotes } from './memory-notes.tsx';

const scope = { scope_type: 'user', scope_id: '7' } as const;
/**
 * Gives null if there is no such field, which the tests below use to see that an edit has been
 * closed.
 */
const field = (label: string) =>
  document.querySelector<HTMLTextAreaElement>(`textarea[aria-label="${label}"]`);

test('a note is added once, and unsaved text stays', async () => {
  // Held back, so that the test can act while the note is still being added or saved. `adding` is
  // never answered, so the new note stays a draft to the end.
  const adding = heldAnswer();
  const saving = heldAnswer();
  const note = { memory_id: 'a', version: 1, content: 'Tea', kind: 'fact', created_by: 'user' };
  const services = startServices({
    'GET /memory/entries': { items: [note], scope_state: { revision: 0 } },
    'GET /memory/reconciliation': { items: [] },
    'POST /memory/entries': () => adding.promise,
    'PATCH /memory/entries/{memoryId}': () => saving.promise,
  });
  const editor = createMemoryEditor(scope);
  await editor.reload();
  const { render, press, type, run } = showComponents();
  await render(<MemoryNotes editor={editor} scope={scope} isNamedSession={false} />);

  await type(field(translate('setting.memory-new')), 'Milk');
  await press(translate('setting.add'));
  // The first press is still waiting for its answer, so this one must join it and not send the
  // note again.
  await press(translate('setting.add'));
  expect(services.requestsTo('POST /memory/entries')).toHaveLength(1);

  const edited = translate('setting.memory-edit');
  await press(translate('setting.edit'));
  await type(field(edited), 'Green tea');
  await press(translate('setting.save'));
  // Typed after the save was sent, so the answer below confirms an older text. Closing the field
  // then would lose the last words.
  await type(field(edited), 'Green tea at four');
  await run(() => saving.give({}));
  expect(field(edited)?.value).toBe('Green tea at four');

  // Removes the component with all its state. The texts return because the drafts belong to the
  // editor, which lives on.
  await render(null);
  await render(<MemoryNotes editor={editor} scope={scope} isNamedSession={false} />);
  expect(field(edited)?.value).toBe('Green tea at four');
  expect(field(translate('setting.memory-new'))?.value).toBe('Milk');
});

test('an edit that was begun before another window changed the note replaces it only knowingly', async () => {
  // The list's answer holds this very object, and the backend's check reads its version. Changing
  // it therefore acts as a change from another window, which the editor learns of at its next
  // load.
  const note = { memory_id: 'a', version: 1, content: 'Tea', kind: 'fact', created_by: 'user' };
  const services = startServices({
    'GET /memory/entries': { items: [note], scope_state: { revision: 0 } },
    'GET /memory/reconciliation': { items: [] },
    'PATCH /memory/entries/{memoryId}': ({ body }) =>
      body?.expected_version === note.version ? {} : refusal('Changed meanwhile', 409),
  });
  const editor = createMemoryEditor(scope);
  await editor.reload();
  const { render, press, type, run } = showComponents();
  await render(<MemoryNotes editor={editor} scope={scope} isNamedSession={false} />);
  const edited = translate('setting.memory-edit');
  await press(translate('setting.edit'));
  await type(field(edited), 'Green tea');

  // Its text is still the same.
  Object.assign(note, { version: 2, pinned_by_user: true });
  await run(() => editor.reload());
  // The version has risen from 1 to 2, but the text is the one the user began with. The save goes
  // out with version 2 and is accepted.
  await press(translate('setting.save'));
  expect(field(edited)).toBeNull();

  await press(translate('setting.edit'));
  await type(field(edited), 'Black tea');
  Object.assign(note, { version: 3, content: 'Coffee' });
  await run(() => editor.reload());
  // Now the text itself is different, so the edit keeps the version it began with. It sends 2
  // where the backend has 3, and is refused.
  await press(translate('setting.save'));
  expect(editor.store.getState().error).toBe('Changed meanwhile');
  expect(field(edited)?.value).toBe('Black tea');
  // The user has seen the error and presses again. This time version 3 is sent, and the draft
  // replaces the other text.
  await press(translate('setting.save'));
  expect(field(edited)).toBeNull();
  const versions = services.requestsTo('PATCH /memory/entries/{memoryId}').map(({ body }) => body);
  // One save for the first edit, then the refused and the repeated one for the second.
  expect(versions).toMatchObject([2, 2, 3].map((expected_version) => ({ expected_version })));
});

test('a note that is being edited stays as it is when others are added, however many there are', async () => {
  const noteOf = (number: number) => ({
    memory_id: `n${number}`,
    version: 1,
    content: `Tea ${number}`,
    kind: 'fact',
    created_by: 'user',
    created_at: number,
  });
  const items = Array.from({ length: 15 }, (_, index) => noteOf(index));
  // Copies the array for each request, so that a note pushed later doesn't slip into a list that
  // was already delivered.
  startServices({
    'GET /memory/entries': () => ({ items: [...items], scope_state: { revision: 0 } }),
    'GET /memory/reconciliation': { items: [] },
  });
  const editor = createMemoryEditor(scope);
  await editor.reload();
  const { render, press, run } = showComponents();
  await render(<MemoryNotes editor={editor} scope={scope} isNamedSession={false} />);
  await press(translate('setting.edit'));
  const edited = field(translate('setting.memory-edit'));
  // Adds 17 notes one by one, from 15 to 32, with a load after each, so that every length in
  // between is tried.
  for (let number = 15; number < 32; number += 1) {
    items.push(noteOf(number));
    await run(() => editor.reload());
    // Compares the element itself, not its text: a field that was built anew would look the same
    // but lose the focus and the cursor.
    expect(field(translate('setting.memory-edit'))).toBe(edited);
  }
});
