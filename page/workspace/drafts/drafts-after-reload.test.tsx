// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { saveTaskRecord } from '#page/run-engine/chat/transcript/task-records.ts';
import { followOtherTabs } from '#page/run-engine/projects/other-tabs.ts';
import { projectStore } from '#page/run-engine/projects/project-store.ts';
import { showComponents } from '#page/testing/components.ts';
import { startServices } from '#page/testing/services.ts';
import { useDraftsAfterReload } from './drafts-after-reload.ts';
import { changeDraft, getDraft } from './session-drafts.ts';

const otherTab = vi.hoisted(() => ({ post: (_: object) => {} }));
vi.mock('#page/foundation/spaces/shared-changes.ts', () => ({
  onSharedChange: (listen: typeof otherTab.post) => {
    otherTab.post = listen;
  },
}));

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

test('what was pasted goes with its session, also when another tab deletes that', async () => {
  const services = startServices({ 'DELETE /files': {} });
  followOtherTabs(projectStore);
  await showComponents().render(<Page />);
  changeDraft('p', { files: [{ fileName: 'tea.txt', filePath: '/uploads/tea.txt' }] });
  otherTab.post({ kind: 'session-deleted', projectId: 'p' });
  await vi.waitFor(() => expect(services.requestsTo('DELETE /files')).toHaveLength(1));
  expect(getDraft('p').files).toEqual([]);
});
