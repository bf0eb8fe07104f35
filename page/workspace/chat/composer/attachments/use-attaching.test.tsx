// @vitest-environment jsdom
import { useState } from 'react';
import { expect, test, vi } from 'vitest';
import { getAuthStore } from '#page/foundation/account/auth-store.ts';
import { toast } from '#page/kit/components/toaster.tsx';
import type { ChatAttachment } from '#page/run-engine/chat/index.ts';
import { showComponents } from '#page/testing/components.ts';
import { heldAnswer, startServices } from '#page/testing/services.ts';
import { useAttaching } from './use-attaching.ts';

/**
 * Lives outside the component, as a draft's files outlive a composer. The tests share it, so those
 * that compare the whole list empty it first.
 */
let files: ChatAttachment[] = [];
let clipboard = [new File(['x'], 'tea.txt')];
const sent: string[][] = [];

/**
 * A minimal composer around the hook, with a button for each step that a test takes.
 */
function Composer() {
  const { attachPasted, onceAttached, pendingFiles, isSending } = useAttaching((change) => {
    files = change(files);
  }, 'draft');
  // Reads `files` when it is called, not when Send is pressed, so a message that waited includes
  // what was attached meanwhile.
  const send = () => sent.push(files.map(({ fileName }) => fileName));
  return (
    <>
      <button type="button" onClick={() => attachPasted(clipboard)}>
        Paste
      </button>
      <button type="button" onClick={() => onceAttached(send)}>
        Send
      </button>
      {pendingFiles.map(({ id, name, remove }) => (
        <button key={id} type="button" onClick={remove}>
          {`Remove ${name}`}
        </button>
      ))}
      {isSending && 'Waiting'}
    </>
  );
}

/** The composers of two screens, for the same draft. */
function Screens() {
  // A new key makes React discard the first composer and its state. The pending files survive,
  // because they are stored by draft outside the components.
  const [screen, setScreen] = useState(1);
  return (
    <>
      <Composer key={screen} />
      <button type="button" onClick={() => setScreen(2)}>
        New
      </button>
    </>
  );
}

// The first composer starts the upload and the second one sends. The file is added before it stops
// being pending, so the waiting message finds it in the list.
test('a message waits for a file that was pasted before the composer was replaced', async () => {
  const upload = heldAnswer<{ file_id: string; filename: string }>();
  startServices({ 'POST /files': () => upload.promise });
  const { render, press, run } = showComponents();
  await render(<Screens />);
  for (const button of ['Paste', 'New', 'Send']) await press(button);
  // Nothing may be sent while the upload is held back.
  expect(sent).toEqual([]);
  await run(() => upload.give({ file_id: 'id', filename: 'tea.txt' }));
  expect(sent).toEqual([['tea.txt']]);
});

test('an upload that ends after its user has left is kept, but not told to the next one', async () => {
  const upload = heldAnswer<{ file_id: string; filename: string }>();
  startServices({ 'POST /files': () => upload.promise });
  const tell = vi.spyOn(toast, 'success');
  const { render, press, run } = showComponents();
  await render(<Screens />);
  await press('Paste');
  // Logging out while the upload runs is what makes the hook skip its toast; the file has been
  // added by then.
  getAuthStore().logout();
  await run(() => upload.give({ file_id: 'late', filename: 'late.txt' }));
  // Looks at the last entry only, because an earlier test may have left files in the list.
  expect(files.at(-1)).toMatchObject({ fileName: 'late.txt' });
  expect(tell).not.toHaveBeenCalled();
});

test('a message that waits for a file without an answer says so, and goes without it once it is removed', async () => {
  files = [];
  // Emptied in place, since `sent` is a constant that `send` pushes to.
  sent.length = 0;
  const upload = heldAnswer<{ file_id: string; filename: string }>();
  const services = startServices({ 'POST /files': () => upload.promise, 'DELETE /files': {} });
  const { render, press, run } = showComponents();
  const text = () => document.body.textContent;
  await render(<Composer />);
  for (const button of ['Paste', 'Send']) await press(button);
  expect(text()).toContain('Waiting');
  await press('Remove tea.txt');
  // One message went out, without files, and the note is gone.
  expect([sent, text().includes('Waiting')]).toEqual([[[]], false]);
  // The request itself isn't cancelled by the removal. Its late answer must not attach the file;
  // instead the copy is deleted from the backend, hence the DELETE below.
  await run(() => upload.give({ file_id: 'id', filename: 'tea.txt' }));
  expect(files).toEqual([]);
  expect(services.asked.map(({ method }) => method)).toEqual(['POST', 'DELETE']);
});

test('a file that cannot be attached keeps no other from it', async () => {
  files = [];
  // Replaces the clipboard of the earlier tests with two files, of which the first is going to
  // fail.
  clipboard = ['lost.txt', 'tea.txt'].map((name) => new File([name], name));
  vi.spyOn(console, 'error').mockReturnValue();
  // Uploads run one after the other, so the first request takes the undefined answer and the
  // second takes the usable one.
  const answers = [undefined, { file_id: 'id', filename: 'tea.txt' }];
  startServices({ 'POST /files': () => answers.shift() });
  const { render, press } = showComponents();
  await render(<Composer />);
  await press('Paste');
  // Two uploads in a row may outlast the press, so this polls until the second file is there.
  await vi.waitFor(() => expect(files).toMatchObject([{ fileName: 'tea.txt' }]));
});
