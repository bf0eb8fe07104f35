/*
 * Runs the tab store against an in-memory storage and checks what a user would notice: the
 * preview's tabs, the marks, the review handoffs and the saved record. openTab loads a new copy of
 * the store module, so two calls with one storage act as two browser tabs, while startPage begins
 * with a storage of its own. The page made before each test has project "p" selected, because
 * preview actions do nothing without a project. The helpers read the store when they are called,
 * so they stay usable after further actions.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { memoryStorage } from '#page/testing/memory-storage.ts';
import { migratePageTabRecord } from './page-tab-record.ts';
import type { PreviewTab, PreviewTabType, ReviewComment } from './preview-tabs.ts';

/** A start of the page with this record on the machine, and the preview of project "p". */
async function startPage(state?: object, version = 5) {
  // The record has the { state, version } shape that zustand's persist reads. A version below 5 is
  // migrated on loading, and without a state the storage starts empty.
  return openTab(memoryStorage(state ? { 'quelix-page-tab': { state, version } } : {}));
}

/**
 * Two calls with the same storage share the saved record but no memory, which is how two open
 * tabs, or a page and its reload, are played.
 */
async function openTab(storage: ReturnType<typeof memoryStorage>) {
  // Without the reset, the import below would return the module that an earlier call loaded, with
  // that call's state still in it.
  vi.resetModules();
  // Must come before the import, because the store is created and reads its record while its
  // module loads.
  vi.stubGlobal('localStorage', storage);
  const disposed: string[] = [];
  vi.stubGlobal('desktopApi', { terminalDispose: async (id: string) => disposed.push(id) });
  const { pageTabStore, selectSessionPreview } = await import('./page-tab-store.ts');
  pageTabStore.getState().setSessionPreviewProject('p');
  const preview = () => selectSessionPreview(pageTabStore.getState());
  return {
    store: pageTabStore.getState,
    preview,
    // Undefined when no tab is active, since activeTabId is null then.
    active: () => preview().tabs.find(({ id }) => id === preview().activeTabId),
    types: () => preview().tabs.map(({ type }) => type),
    tab: (index: number) => preview().tabs[index] as PreviewTab,
    disposed,
    storage,
    saved: () => storage.read('quelix-page-tab'),
  };
}
type Page = Awaited<ReturnType<typeof startPage>>;

let page: Page;
beforeEach(async () => {
  page = await startPage();
});
// openTab replaces the module's state but not the globals, so they are put back here.
afterEach(() => vi.unstubAllGlobals());

/**
 * The navigation disagrees with the tab's own url and is still loading, as if the page had been
 * left in the middle of a load. The tab's url and title must win, which gives restingBrowserTab.
 */
const browserTab = {
  id: 'b',
  type: 'browser',
  title: 'News',
  url: 'https://news.example/',
  navigation: { url: 'https://other.example/', title: 'x', isLoading: true, canGoBack: true },
};
const restingBrowserTab = {
  ...browserTab,
  navigation: {
    url: 'https://news.example/',
    title: 'News',
    isLoading: false,
    canGoBack: false,
    canGoForward: false,
  },
};
/**
 * The active tab is fixed to "b", so one of the given tabs needs that id to be found as active.
 */
const previewOf = (...tabs: object[]) => ({ p: { open: true, tabs, activeTabId: 'b' } });

const comment = (id: string) => ({ id, body: id }) as ReviewComment;

// The first start, without a note, proves that the saved preview would open. The second finds the
// path of the tab's file noted as lost, so it keeps the tab but leaves the preview closed.
test('a report with which the page was lost is not shown again by itself', async () => {
  const fileTab = { id: 'b', type: 'file', title: 'Tea', file: { name: 'Tea', path: '/tea.html' } };
  const state = { sessionPreviewByProject: previewOf(fileTab) };
  const storage = memoryStorage({ 'quelix-page-tab': { state, version: 5 } });
  expect((await openTab(storage)).preview().open).toBe(true);
  storage.setItem('quelix:shown-report', '/tea.html');
  const { preview, types } = await openTab(storage);
  expect(preview().open).toBe(false);
  expect(types()).toEqual(['file']);
});

describe('a saved record', () => {
  // A migration step runs only for records older than its number: sessionSidePanelMode is deleted
  // at version 0 but stays at version 2, because its step is for versions below 1. Handoffs from
  // version 3 are emptied, not converted. In the last row an invalid review scope is dropped and a
  // missing title filled in.
  test.each<[number, object, object]>([
    [
      0,
      { sessionSidePanelMode: 'x', projectSidebarFolded: true, workspaceSidebarHidden: true },
      {
        workspaceSidebarHidden: true,
        chatTimelineDetailLevel: 'narrative',
        workspaceReviewHandoffs: [],
      },
    ],
    [
      2,
      { chatTimelineDetailLevel: 'detailed', sessionSidePanelMode: 'kept' },
      {
        chatTimelineDetailLevel: 'trajectory',
        workspaceReviewHandoffs: [],
        sessionSidePanelMode: 'kept',
      },
    ],
    [
      2,
      { chatTimelineDetailLevel: 'compact' },
      { chatTimelineDetailLevel: 'narrative', workspaceReviewHandoffs: [] },
    ],
    [3, { workspaceReviewHandoffs: [1] }, { workspaceReviewHandoffs: [] }],
    [
      4,
      { sessionPreviewByProject: previewOf(browserTab, { type: 'review', reviewScope: 'x' }) },
      {
        sessionPreviewByProject: previewOf(restingBrowserTab, {
          type: 'review',
          title: 'Task review',
        }),
      },
    ],
  ])('of version %s is brought up to date: %o', (version, saved, expected) => {
    // Calls the migration without a store, so fields that no step sets stay absent instead of
    // getting defaults.
    expect(migratePageTabRecord(saved, version)).toEqual(expected);
  });

  test('brings back layout and previews, but shows no preview by itself', async () => {
    const first = await startPage();
    first.store().toggleWorkspaceSidebar();
    first.store().openBrowserPreview('news.example');
    first.store().updateBrowserPreviewTab(first.tab(0).id, {
      navigation: { ...restingBrowserTab.navigation, isLoading: true },
    });
    // Only the record passes to the second page, whose storage is new, so whatever comes back must
    // have been saved.
    const { state, version } = first.saved();
    const second = await startPage(state, version);
    // openTab has already selected "p"; the selection is removed first to show that the tabs
    // depend on it.
    second.store().setSessionPreviewProject(null);
    expect(second.preview().tabs).toEqual([]);
    second.store().setSessionPreviewProject('p');
    expect(second.store().workspaceSidebarHidden).toBe(true);
    // The tab was left with isLoading true, but no load survives a restart, so it must come back
    // at rest.
    expect(second.active()).toMatchObject({
      url: 'https://news.example/',
      navigation: { url: 'https://news.example/', isLoading: false },
    });
  });

  // Both tabs write whole records, so each must keep what the other wrote. The second tab changes
  // the sidebar and adds "q"; its own "p" is unchanged since it was read, so the newer "p" with
  // the comment stays in the record, as does the handoff.
  test('holds what the user did in several tabs', async () => {
    page.store().openReviewPreview();
    const other = await openTab(page.storage);
    page.store().updateReviewComments(page.tab(0).id, [comment('1')]);
    page.store().requestWorkspaceChatDraft('Fix it', { reviewTabId: 'r', commentIds: ['1'] });
    other.store().toggleWorkspaceSidebar();
    other.store().setSessionPreviewProject('q');
    other.store().openPreviewTab('browser');

    const { state } = page.saved();
    expect(state).toMatchObject({
      workspaceSidebarHidden: true,
      sessionPreviewByProject: {
        p: { tabs: [{ reviewComments: [comment('1')] }] },
        q: { tabs: [{ type: 'browser' }] },
      },
      workspaceReviewHandoffs: [{ content: 'Fix it' }],
    });
    // The first tab has never loaded "q". Since "q" is missing both from what it knew and from
    // what it has now, that is no change of its own and "q" stays, whereas "p" was known and is
    // gone, so it is removed.
    page.store().removeSessionPreviewProject('p');
    expect(Object.keys(page.saved().state.sessionPreviewByProject)).toEqual(['q']);
  });

  test('is written only for what it holds', () => {
    page.store().toggleWorkspaceSidebar();
    // The spy starts after the toggle, so that write is not counted. The viewport is not among the
    // saved fields, which therefore compare as equal and cause no write.
    const write = vi.spyOn(page.storage, 'setItem');
    page.store().setPreviewBrowserViewport({ x: 0, y: 0, width: 9, height: 9 });
    expect(write).not.toHaveBeenCalled();
  });
});

describe('the preview', () => {
  test('does nothing without a project', () => {
    page.store().setSessionPreviewProject(null);
    page.store().toggleSessionPreview();
    page.store().openPreviewTab('file');
    expect(page.store().sessionPreviewByProject).toEqual({});
  });

  // Clearing deselects the project but leaves the tabs in the record, so they are there again once
  // "p" is selected. Of the two tabs only the terminal has a shell, hence one disposal.
  test('is not shown to the next user, nor are marks, and its shells end', async () => {
    page.store().markTabAsUnviewed('files', 'p');
    page.store().setActiveWorkspaceTab('triggers');
    page.store().openBrowserPreview('news.example');
    page.store().openPreviewTab('terminal');
    // Imported after openTab has reset the modules, so that it is the same instance with which
    // this page's store registered.
    const { clearCachedUserData } = await import('../account/clear-user-data.ts');
    clearCachedUserData(7);
    expect(page.types()).toEqual([]);
    expect(page.disposed).toHaveLength(1);
    expect(page.store()).toMatchObject({
      activeWorkspaceTab: 'workforce',
      filesUnviewedForProjects: new Set(),
    });
    page.store().setSessionPreviewProject('p');
    expect(page.types()).toEqual(['browser', 'terminal']);
  });

  test('opens with a tab to choose from, and keeps its tabs while closed', () => {
    page.store().toggleSessionPreview();
    expect(page.preview()).toMatchObject({ open: true, tabs: [{ title: 'New tab' }] });
    // Takes the place of the "New tab" chooser, which is why only the canvas is left at the end.
    page.store().openPreviewTab('canvas');
    page.store().toggleSessionPreview();
    expect(page.preview().open).toBe(false);
    page.store().toggleSessionPreview();
    expect(page.types()).toEqual(['canvas']);
  });

  // Four calls make two tabs. The user's second request returns to their own shell rather than the
  // agent's, and the agent's second one finds its tab by agentSourceId and keeps the title, though
  // none is given.
  test('gives the user their own shell next to an agent’s', () => {
    page.store().openAgentTerminalPreview('agent', 'Developer');
    page.store().openPreviewTab('terminal');
    page.store().openPreviewTab('terminal');
    page.store().openAgentTerminalPreview('agent');
    expect(page.types()).toEqual(['terminal', 'terminal']);
    expect(page.active()).toMatchObject({ title: 'Developer', agentSourceId: 'agent' });
    expect(page.tab(1)).toMatchObject({ shellId: `session-shell:p:${page.tab(1).id}` });
  });

  // The numbers are positions before closing. The tab to the right follows a closed active tab, or
  // the one to the left if it was the last; closing an inactive tab leaves the active one alone.
  test.each<[closed: number, active: number, next: number]>([
    [1, 1, 2],
    [2, 2, 1],
    [0, 2, 2],
  ])('after tab %s is closed while %s is active, %s is active', (closed, active, next) => {
    for (const type of ['file', 'browser', 'canvas'] as PreviewTabType[]) {
      page.store().openPreviewTab(type);
    }
    // Taken before closing, because the remaining tabs move to other positions.
    const ids = page.preview().tabs.map(({ id }) => id);
    page.store().selectSessionPreviewTab(ids[active] ?? '');
    page.store().closeSessionPreviewTab(ids[closed] ?? '');
    expect(page.preview().activeTabId).toBe(ids[next]);
  });

  test('ends the shells of closed tabs, and is closed after its last tab', () => {
    page.store().openPreviewTab('terminal');
    const { id } = page.tab(0);
    page.store().closeSessionPreviewTab(id);
    expect(page.disposed).toEqual([`session-shell:p:${id}`]);
    expect(page.preview()).toEqual({ open: false, tabs: [], activeTabId: null });

    page.store().openPreviewTab('terminal');
    // Removing a project ends its shells as closing a tab does, so the second terminal brings the
    // count to two.
    page.store().removeSessionPreviewProject('p');
    expect(page.disposed).toHaveLength(2);
    expect(page.store()).toMatchObject({
      sessionPreviewByProject: {},
      sessionPreviewProjectId: null,
    });
  });

  // The first and third addresses differ only in scheme and closing slash, so they share a tab,
  // and four calls leave two.
  test('shows each page once, however its address is written', () => {
    page.store().openBrowserPreview('news.example/today/');
    page.store().openBrowserPreview('canvas');
    page.store().openBrowserPreview('https://news.example/today');
    page.store().openBrowserPreview('ftp://news.example');
    expect(page.types()).toEqual(['browser', 'browser']);
    expect(page.active()).toMatchObject({ title: 'news.example' });
  });

  // The first file replaces the chooser at position 1. The second has a blank path and is told
  // apart by its artifactId. The third has the first one's path, so that tab is reused and takes
  // the new name.
  test('shows each file once, in the place of an empty tab where there is one', () => {
    page.store().openPreviewTab('canvas');
    page.store().addChooserPreviewTab();
    page.store().openFilePreview({ name: 'a.md', path: '/x/a.md' });
    page.store().openFilePreview({ name: 'b.md', path: ' ', artifactId: '1' });
    page.store().openFilePreview({ name: 'A', path: '/x/a.md' });
    expect(page.types()).toEqual(['canvas', 'file', 'file']);
    expect(page.active()).toMatchObject({ id: page.tab(1).id, title: 'A', file: { name: 'A' } });
  });
});

describe('a review', () => {
  const identity = (name: string) => ({ baseCommit: name, targetCommit: name });

  // The run's id is trimmed and the path gets forward slashes. The second request names no path,
  // so the focus and its request number stay as they were.
  test('of the same run goes to the requested file', () => {
    page.store().openReviewPreview({ runId: ' r ', path: '.\\src\\a.ts' });
    page.store().openReviewPreview({ runId: 'r' });
    page.store().openReviewPreview({ runId: 'other' });
    expect(page.types()).toEqual(['review', 'review']);
    expect(page.tab(0)).toMatchObject({
      reviewTarget: { scope: 'run', runId: 'r', focusPath: 'src/a.ts', focusRequestId: 1 },
    });
  });

  test('stays with the states that it first showed', () => {
    page.store().openReviewPreview();
    const { id } = page.tab(0);
    page.store().setReviewIdentity(id, identity('first'));
    const before = page.preview();
    page.store().setReviewIdentity(id, identity('second'), 'project');
    // Compares by reference: a change that returns the same preview must not replace it in the
    // store.
    expect(page.preview()).toBe(before);
    page.store().setReviewIdentity(id, identity('run'), 'run:r');
    expect(page.tab(0)).toMatchObject({
      reviewIdentity: identity('first'),
      reviewIdentities: { project: identity('first'), 'run:r': identity('run') },
    });
  });

  test('hands its comments to the chat, which tells when they were sent', () => {
    page.store().openReviewPreview();
    const { id: reviewTabId } = page.tab(0);
    page.store().updateReviewComments(reviewTabId, [comment('1'), comment('2')]);
    // Moves away from the project tab, so that the last check of the draft proves that the request
    // switched to it.
    page.store().setActiveWorkspaceTab('files');
    page.store().requestWorkspaceChatDraft(' ', { reviewTabId, commentIds: ['1'] });
    expect(page.store().workspaceChatDraftRequest).toBeNull();

    // Content and ids are trimmed, and empty or repeated ids dropped, so three ids become one.
    page
      .store()
      .requestWorkspaceChatDraft(' Fix it ', { reviewTabId, commentIds: ['1', ' 1', ''] });
    const { workspaceChatDraftRequest: draft, workspaceReviewHandoffs } = page.store();
    expect(draft).toMatchObject({ requestId: 1, projectId: 'p', content: 'Fix it' });
    expect(workspaceReviewHandoffs).toMatchObject([{ reviewTabId, commentIds: ['1'] }]);
    expect(page.store().activeWorkspaceTab).toBe('project');

    // An acknowledgement for another project must not remove the handoff, even with the right ids.
    page.store().acknowledgeWorkspaceReviewHandoffs('other', draft?.reviewHandoffIds ?? []);
    expect(page.store().workspaceReviewHandoffs).toHaveLength(1);
    page.store().acknowledgeWorkspaceReviewHandoffs('p', draft?.reviewHandoffIds ?? []);
    expect(page.store().workspaceReviewHandoffs).toEqual([]);
    expect(page.tab(0)).toMatchObject({
      reviewComments: [{ id: '1', status: 'sent', sentAt: expect.any(Number) }, comment('2')],
    });
  });

  // The stored handoff has requestId 1, which is also what a new page gives its first draft, so
  // handoffs have to be told apart by handoffId.
  test('of an earlier page load keeps its handoff when a new one is sent', async () => {
    const handoff = { handoffId: 'old', requestId: 1, projectId: 'p', commentIds: ['1'] };
    const later = await startPage({ workspaceReviewHandoffs: [handoff] });
    later.store().requestWorkspaceChatDraft('New', { reviewTabId: 'r', commentIds: ['2'] });
    const ids = later.store().workspaceChatDraftRequest?.reviewHandoffIds ?? [];
    later.store().acknowledgeWorkspaceReviewHandoffs('p', ids);
    expect(later.store().workspaceReviewHandoffs).toEqual([handoff]);
  });
});

test('the files tab is marked until the files of every project were seen', () => {
  const { markTabAsUnviewed, setActiveWorkspaceTab } = page.store();
  // Without a project nothing could tell whose files are new, so the call is ignored.
  markTabAsUnviewed('files');
  expect(page.store().unviewedTabs.size).toBe(0);
  markTabAsUnviewed('files', 'a');
  markTabAsUnviewed('files', 'b');
  setActiveWorkspaceTab('files', { clearFilesForProjectId: 'a' });
  expect(page.store().unviewedTabs.has('files')).toBe(true);
  setActiveWorkspaceTab('files', { clearFilesForProjectId: 'b' });
  expect(page.store().unviewedTabs.has('files')).toBe(false);
});
