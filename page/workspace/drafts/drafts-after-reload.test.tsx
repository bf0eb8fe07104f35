// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { saveTaskRecord } from '#page/run-engine/chat/transcript/task-records.ts';
import { showComponents } from '#page/testing/components.ts';
import { useDraftsAfterReload } from './drafts-after-reload.ts';
import { getDraft } from './session-drafts.ts';

function Page() {
  useDraftsAfterReload();
  return null;
}

test('a reload empties the composer only of what has been sent', async () => {
  const draft = { text: 'Buy tea', files: [], reviewHandoffIds: [] };
  const sessions = { sent: draft, refused: draft };
  sessionStorage.setItem('quelix:unsent-drafts', JSON.stringify({ start: {}, sessions }));
  const record = { createdAt: Date.now(), question: draft.text, attaches: [], answers: [] };
  const notice = { text: 'The backend is away', isFailure: true };
  await saveTaskRecord({ ...record, taskId: 'a', projectId: 'sent' });
  await saveTaskRecord({ ...record, taskId: 'b', projectId: 'refused', notice });

  await showComponents().render(<Page />);
  expect([getDraft('sent').text, getDraft('refused').text]).toEqual(['', 'Buy tea']);
});
