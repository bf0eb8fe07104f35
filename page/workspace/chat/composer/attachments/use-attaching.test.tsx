// @vitest-environment jsdom
import { useState } from 'react';
import { expect, test, vi } from 'vitest';
import { getAuthStore } from '#page/foundation/account/auth-store.ts';
import { toast } from '#page/kit/components/toaster.tsx';
import type { ChatAttachment } from '#page/run-engine/chat/index.ts';
import { showComponents } from '#page/testing/components.ts';
import { heldAnswer, startServices } from '#page/testing/services.ts';
import { useAttaching } from './use-attaching.ts';

let files: ChatAttachment[] = [];
const sent: string[][] = [];

function Composer() {
  const { attachPasted, onceAttached } = useAttaching((change) => {
    files = change(files);
  }, 'draft');
  const send = () => sent.push(files.map(({ fileName }) => fileName));
  return (
    <>
      <button type="button" onClick={() => attachPasted([new File(['x'], 'tea.txt')])}>
        Paste
      </button>
      <button type="button" onClick={() => onceAttached(send)}>
        Send
      </button>
    </>
  );
}

/** The composers of two screens, for the same draft. */
function Screens() {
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

test('a message waits for a file that was pasted before the composer was replaced', async () => {
  const upload = heldAnswer<{ file_id: string; filename: string }>();
  startServices({ 'POST /files': () => upload.promise });
  const { render, press, run } = showComponents();
  await render(<Screens />);
  for (const button of ['Paste', 'New', 'Send']) await press(button);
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
  getAuthStore().logout();
  await run(() => upload.give({ file_id: 'late', filename: 'late.txt' }));
  expect(files.at(-1)).toMatchObject({ fileName: 'late.txt' });
  expect(tell).not.toHaveBeenCalled();
});
