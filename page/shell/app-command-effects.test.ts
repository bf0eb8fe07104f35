// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest';
import type { AppCommandId } from '#bridge/app-commands.ts';
import { authStore } from '#page/foundation/account/auth-store.ts';
import { registerPendingSaveGuard } from '#page/foundation/pending-save.ts';
import { openSettingsSection, settingsRequestStore } from '#page/foundation/settings-request.ts';
import { spaceStore } from '#page/foundation/spaces/space-store.ts';
import { pageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import type { WorkspaceTab } from '#page/foundation/tabs/workspace-tab.ts';
import { getProjectStore, projectStore } from '#page/run-engine/projects/index.ts';
import { runAppCommand } from './app-command-effects.ts';
import { ShortcutsDialog } from './shortcuts-dialog.tsx';
import { SupportDialog } from './support-dialog.tsx';

const navigate = vi.fn();
const openDialog = vi.fn();
/**
 * Where the tests expect the home commands to lead; the configuration command adds its own
 * parameters to it.
 */
const HOME = '/home?section=spaces';
const FROM_WORKSPACE = { from: '/' };

/** Returns what a command changes for the user. */
async function run(command: AppCommandId, place = '/', tab: WorkspaceTab = 'project') {
  // Set before the snapshot, so that the starting tab doesn't count as a change.
  pageTabStore.setState({ activeWorkspaceTab: tab });
  const before = pageTabStore.getState();
  // For '/home?tab=x' this gives the path '/home' and the query 'tab=x', which gets its question
  // mark back below, as in a router location.
  const [pathname = '', query] = place.split('?');
  const search = query ? `?${query}` : '';
  const state = pathname === '/home' ? FROM_WORKSPACE : null;
  runAppCommand(command, { pathname, search, state, navigate, openDialog });
  // Navigation commands go on in promises after `runAppCommand` has returned. A timer fires after
  // those that are ready to continue, so their effects are included.
  await new Promise((resolve) => setTimeout(resolve));
  const after = pageTabStore.getState();
  // Compares by identity: an object that was replaced counts as changed even if its content is
  // equal.
  const changed = Object.entries(after).filter(
    ([name, value]) => value !== before[name as keyof typeof before],
  );
  return Object.fromEntries(changed);
}

beforeEach(() => {
  vi.clearAllMocks();
  // The stores miss the browser's storage.
  vi.spyOn(console, 'warn').mockReturnValue();
  // Without a token all commands but the two dialogs would be ignored.
  authStore.setState({ token: 't' });
  // The space in the id shows that it is encoded in the path, as 'a%20b'.
  spaceStore.setState({ activeSpaceId: 'a b' });
  // The store's own loading of a project's history is replaced, so it does nothing here.
  projectStore.setState({ activeProjectId: 'p', hydrateProjectFromCloudHistory: async () => {} });
  pageTabStore.setState({ sessionPreviewProjectId: 'p', sessionPreviewByProject: {} });
  settingsRequestStore.getState().closeSettings();
});

// Each row has the command and then the exact arguments for `navigate`. Coming from '/home?tab=x',
// the home commands keep `from` and add that place as `detailFrom`; the others pass just a path.
test.each<[AppCommandId, string, object?]>([
  ['navigate-home', HOME, { state: { ...FROM_WORKSPACE, detailFrom: '/home?tab=x' } }],
  [
    'navigate-configuration',
    `${HOME}&spaceId=a%20b&spaceTab=workspace-profile`,
    { state: { ...FROM_WORKSPACE, detailFrom: '/home?tab=x' } },
  ],
  ['navigate-workspace', '/'],
  ['navigate-scheduled', '/'],
  ['navigate-dispatch', '/'],
  ['navigate-files', '/'],
  ['new-project', '/'],
])('%s waits until edits are saved', async (command, ...target) => {
  // False means that the edits weren't saved, so the command must change nothing.
  const flushSave = vi.fn(async () => false);
  const remove = registerPendingSaveGuard({ hasPendingChanges: () => true, flushSave });
  // Opened so that the test can see the settings close once the save succeeds.
  openSettingsSection('models');
  expect(await run(command, '/home?tab=x')).toEqual({});
  expect(navigate).not.toHaveBeenCalled();
  expect(getProjectStore().activeProjectId).toBe('p');

  flushSave.mockResolvedValue(true);
  await run(command, '/home?tab=x');
  // A single call also proves that the first, refused attempt isn't made up for later.
  expect(navigate.mock.calls).toEqual([target]);
  expect(settingsRequestStore.getState().isOpen).toBe(false);
  // Guards are registered outside this test, so one left behind would hold up the commands of the
  // next.
  remove();
});

test.each<[AppCommandId, string]>([
  ['navigate-workspace', 'workforce'],
  ['navigate-scheduled', 'triggers'],
  ['navigate-dispatch', 'dispatch'],
  ['navigate-files', 'files'],
])('%s shows the tab %s', async (command, activeWorkspaceTab) => {
  expect(await run(command)).toMatchObject({ activeWorkspaceTab });
});

// `beforeEach` selects the project 'p', so the null at the end comes from the command.
test('a new session begins with nothing selected and the cursor in the chat', async () => {
  expect(await run('new-project')).toMatchObject({
    activeWorkspaceTab: 'new-project',
    workspaceChatFocusRequestId: expect.any(Number),
  });
  expect(getProjectStore().activeProjectId).toBeNull();
});

test.each<[AppCommandId, string]>([
  ['toggle-timeline-view', 'chatTimelineDetailLevel'],
  ['toggle-session-side-panel', 'sessionSidePanelToggleRequestId'],
  ['toggle-preview-panel', 'sessionPreviewByProject'],
  ['open-preview-browser', 'sessionPreviewByProject'],
  ['open-preview-terminal', 'sessionPreviewByProject'],
])('%s needs an open session', async (command, changed) => {
  // The first call fails on the path and the second on the tab. The third uses the defaults, '/'
  // and 'project', and may change just one field.
  expect(await run(command, '/home')).toEqual({});
  expect(await run(command, '/', 'files')).toEqual({});
  expect(Object.keys(await run(command))).toEqual([changed]);
});

test('the sidebar is that of the workspace, on any of its tabs', async () => {
  expect(await run('toggle-workspace-sidebar', '/home')).toEqual({});
  // Unlike the session views, this command needs only the path '/', so it works on the tab 'files'
  // too.
  expect(await run('toggle-workspace-sidebar', '/', 'files')).toEqual({
    workspaceSidebarHidden: expect.any(Boolean),
  });
});

test('before signing in there are only help and support', async () => {
  // `beforeEach` sets the token again for other tests.
  authStore.setState({ token: null });
  await run('navigate-home', '/login');
  await run('open-settings', '/login');
  expect(navigate).not.toHaveBeenCalled();
  expect(settingsRequestStore.getState().isOpen).toBe(false);
  await run('keyboard-shortcuts', '/login');
  await run('report-bug', '/login');
  expect(openDialog.mock.calls).toEqual([[ShortcutsDialog], [SupportDialog]]);
});
