// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { spaceStore } from '#page/foundation/spaces/space-store.ts';
import { getPageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import { saveTaskRecord } from '#page/run-engine/chat/transcript/task-records.ts';
import { followOtherTabs } from '#page/run-engine/projects/other-tabs.ts';
import { projectStore } from '#page/run-engine/projects/project-store.ts';
import { showComponents } from '#page/testing/components.ts';
import { startServices } from '#page/testing/services.ts';
import { useDraftsAfterReload } from './drafts-after-reload.ts';
import { changeDraft, getDraft } from './session-drafts.ts';
import { changeStartDraft, getStartDraft, startPlace } from './start-draft.ts';

/**
 * Hoisted, because the mock's factory runs before ordinary variables of this module are set.
 * `post` does nothing until the code under test subscribes. From then on, calling it plays a
 * message from another tab.
 */
const otherTab = vi.hoisted(() => ({ post: (_: object) => {} }));
vi.mock('#page/foundation/spaces/shared-changes.ts', () => ({
  onSharedChange: (listen: typeof otherTab.post) => {
    otherTab.post = listen;
  },
}));

/**
 * The hook sets itself up once per module, so later renders in these tests add no listeners and
 * restore nothing. The test of the reload therefore has to come first.
 */
function Page() {
  useDraftsAfterReload();
  return null;
}

test('after a reload, however slow, a message is back only if it was not sent, and so is the effort', async () => {
  const draft = { text: 'Buy tea', files: [], reviewHandoffIds: [] };
  const sentAt = Date.now() - 60_000;
  const projectIds = ['sent', 'refused', 'sent before'];
  const outgoing = projectIds.map((projectId) => ({ projectId, draft, sentAt }));
  // 'refused' has no text of its own here, so whatever its composer shows later can only be the
  // returned message.
  const sessions = { sent: { ...draft, text: 'And milk' }, 'sent before': draft };
  const effort = { userId: null, chosen: 'high' };
  const kept = { start: {}, sessions, outgoing, beginning: ['begun'], effort };
  const load = vi.fn();
  projectStore.setState({ hydrateProjectFromCloudHistory: load });
  sessionStorage.setItem('quelix:unsent-drafts', JSON.stringify(kept));
  const record = { createdAt: sentAt, question: draft.text, attaches: [], answers: [] };
  // A record with a notice counts as a task that never began, so its message has to come back.
  const notice = { text: 'The backend is away', isFailure: true };
  await saveTaskRecord({ ...record, taskId: 'a', projectId: 'sent' });
  await saveTaskRecord({ ...record, taskId: 'b', projectId: 'refused', notice });
  // Ten seconds before `sentAt` is beyond the tolerance of 1000 ms, so this record is an earlier
  // message with the same words, and doesn't prove that the later one was sent.
  const earlier = { createdAt: sentAt - 10_000, taskId: 'c', projectId: 'sent before' };
  await saveTaskRecord({ ...record, ...earlier });

  await showComponents().render(<Page />);
  // 'sent' keeps only what was written since. 'sent before' gets its message back in front of an
  // equal draft, hence the text twice.
  expect(projectIds.map((projectId) => getDraft(projectId).text)).toEqual([
    'And milk',
    'Buy tea',
    'Buy tea\n\nBuy tea',
  ]);
  // Where the message began a task that the backend doesn't have yet, the session sends it.
  expect(load).toHaveBeenCalledWith('begun', { requireActiveSelection: false });
  expect(projectStore.getState().composerThinkingEffort).toBe('high');
  // Keeps the drafts at once, without the delay of 300 ms. Restoring removed the old entry, so
  // what is read next was written anew.
  window.dispatchEvent(new Event('pagehide'));
  const keptAnew = JSON.parse(sessionStorage.getItem('quelix:unsent-drafts') ?? '');
  expect(keptAnew.effort).toEqual(effort);
});

test('what was pasted goes with its session, also when another tab deletes that', async () => {
  const services = startServices({ 'DELETE /files': {} });
  followOtherTabs(projectStore);
  await showComponents().render(<Page />);
  changeDraft('p', { files: [{ fileName: 'tea.txt', filePath: '/uploads/tea.txt' }] });
  otherTab.post({ kind: 'session-deleted', projectId: 'p' });
  // Nothing awaits the deletion of the file, so the test has to wait for the request.
  await vi.waitFor(() => expect(services.requestsTo('DELETE /files')).toHaveLength(1));
  expect(getDraft('p').files).toEqual([]);
});

test.each([
  { kind: 'session-deleted', projectId: 'shown' },
  { kind: 'space-deleted', spaceId: 'garden' },
])(
  'whoever writes in a session has all of it at the start page after $kind in another tab',
  async (change) => {
    followOtherTabs(projectStore);
    await showComponents().render(<Page />);
    // Text moves to the start page only if its session is the active one and the 'project' tab is
    // open.
    projectStore.setState({ activeProjectId: 'shown' });
    spaceStore.setState({ projectsBySpaceId: { garden: { shown: {} as never } } });
    // Drafts outlive a test. Without this, the second case would find the first one's text and end
    // with 'Buy te' twice.
    changeStartDraft({ text: '' }, startPlace(null));
    getPageTabStore().setActiveWorkspaceTab('project');
    changeDraft('shown', { text: 'Buy te' });
    otherTab.post(change);
    expect(getPageTabStore().activeWorkspaceTab).toBe('workforce');
    expect(getStartDraft(startPlace(null)).text).toBe('Buy te');
  },
);

test('whoever writes at the start page of a Space that another tab deletes has it in the next one', async () => {
  followOtherTabs(projectStore);
  await showComponents().render(<Page />);
  changeStartDraft({ text: '' }, startPlace(null));
  // The deleted Space must be the current start place, or its text isn't moved.
  spaceStore.setState({ activeSpaceId: 'garden' });
  // 'Buy' is on its way while 'te' is typed, and neither may be lost.
  changeStartDraft({ text: 'Buy', isStarting: true, typedMeanwhile: 'te' });
  otherTab.post({ kind: 'space-deleted', spaceId: 'garden' });
  expect(getStartDraft(startPlace(null)).text).toBe('Buy\n\nte');
});
