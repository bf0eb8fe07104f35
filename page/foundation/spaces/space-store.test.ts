/*
 * Exercises the store of Spaces and sessions: its saved record, loading from the cloud, syncing,
 * cleanup and deletion. startPage empties the module registry, stubs the browser storage and signs
 * in user 7, so a test begins with a newly built store. startServices answers requests from a
 * table keyed by method and path. Modules that must share state with the store are imported after
 * startPage, since an earlier import would belong to the previous registry. Several answers are
 * functions that change the store or the user while a request is running, which reproduces
 * overlapping actions without depending on timing.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import type { CloudProject, CloudSpace } from '#api/cloud.ts';
import { memoryStorage } from '#page/testing/memory-storage.ts';
import { heldAnswer, type Reply, startServices } from '#page/testing/services.ts';
import { getApiEnvironmentKey } from '../environment-key.ts';

/**
 * A Space with these marks counts as a placeholder: once it is known to have no session, it is
 * left out of the list and the cleanup may delete it.
 */
const PLACEHOLDER = { createdFrom: 'top_bar', autoCreatedPlaceholder: true };
/**
 * Spreads the placeholder marks into its own metadata, because spreading this over another record
 * replaces that record's metadata as a whole.
 */
const SCRATCH = {
  rootPath: '/scratch/a',
  metadata: { ...PLACEHOLDER, localWorkspaceSource: 'scratch_space' },
};
/**
 * A saved record with another key loses its Spaces at the start, so records that are meant to
 * survive have to carry this one.
 */
const storageEnvironmentKey = getApiEnvironmentKey();

function cloudSpace(id: string, more: Partial<CloudSpace> = {}): Partial<CloudSpace> {
  // The defaults pass the filters of a load: user 7 is the one signed in, and the Space is active
  // and not a legacy one. Fields in more come last and override them.
  return { id, name: id, user_id: 7, source_type: 'blank', status: 'active', ...more };
}

function cloudProject(id: string, more: Partial<CloudProject> = {}): Partial<CloudProject> {
  // Belongs to Space a by default, so an answer for another Space has to give its own space_id.
  return { id, name: id, user_id: 7, space_id: 'a', status: 'active', metadata: {}, ...more };
}

/** A start of the page with this record on the machine, and user 7 signed in. */
async function startPage(state?: unknown, version = 3) {
  // The store is created, and reads its saved record, when its module is first evaluated. The
  // registry is therefore emptied and the storage stubbed before the imports below.
  vi.resetModules();
  // Without a state the storage is empty, as on a first visit. Otherwise the record has the shape
  // that zustand's persist writes, with the version beside the state.
  const storage = memoryStorage(state ? { 'quelix-space-store': { state, version } } : {});
  vi.stubGlobal('localStorage', storage);
  vi.stubGlobal('window', globalThis);
  const { authStore } = await import('../account/auth-store.ts');
  authStore.setState({ user_id: 7, email: 'jo@example.com', token: 'token' });
  const { setConnectionConfig } = await import('../requests/connection.ts');
  setConnectionConfig({ backendEndpoint: 'http://localhost:5001' });
  const { installationStore } = await import('../installation/installation-store.ts');
  // Reconciling the workspace folders first waits for the readiness that this module reports, and
  // only then sends its request.
  installationStore.getState().setSuccess();
  const { getSpaceStore } = await import('./space-store.ts');
  return {
    store: getSpaceStore,
    signIn: (user_id: number) => {
      // Resets the records for the new user and then changes the signed-in one. Called from inside
      // an answer, this makes a running request outlive its user.
      getSpaceStore().resetForUser(user_id);
      const email = `${user_id}@example.com`;
      authStore.getState().setAuth({ token: 'other', username: null, email, user_id });
    },
  };
}

beforeEach(() => {
  // The spies also keep the output quiet, but the tests of the saved record count the warnings, so
  // each test needs new ones.
  vi.spyOn(console, 'warn').mockReturnValue();
  vi.spyOn(console, 'error').mockReturnValue();
  vi.spyOn(console, 'log').mockReturnValue();
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

describe('the record of an earlier start', () => {
  const spaces = {
    a: { id: 'a', name: 'Alpha', status: 'active' },
  };
  // Session q is marked as an automatically created placeholder, so pruning removes it and only p
  // is expected afterwards.
  const projectsBySpaceId = {
    a: {
      p: { id: 'p', name: 'Report', spaceId: 'a' },
      q: { id: 'q', name: 'x', spaceId: 'a', metadata: { autoCreatedPlaceholder: true } },
    },
  };
  // There is no projectIdIndex in this record, so the ids that the test reads from the index must
  // have been derived from projectsBySpaceId.
  const known = { storageEnvironmentKey, activeSpaceId: 'a', spaces, projectsBySpaceId };

  // Each row has a title, the saved state, its version, the expected Space ids and session ids,
  // and the number of warnings. Damage costs only the damaged parts: with b null, c without an id
  // and a number in place of the visited sessions, a and p still load. A foreign environment key
  // drops everything, with one warning at version 3 and none at version 2.
  test.each<[string, unknown, number, string[], string[], number]>([
    ['is pruned', known, 3, ['a'], ['p'], 1],
    ['of an older version too', known, 2, ['a'], ['p'], 1],
    ['of other services is dropped', { ...known, storageEnvironmentKey: 'x' }, 3, [], [], 1],
    ['of both is dropped', { ...known, storageEnvironmentKey: 'x' }, 2, [], [], 0],
    [
      'keeps what isn’t damaged',
      { ...known, spaces: { ...spaces, b: null, c: {} }, lastVisitedProjectBySpace: 5 },
      3,
      ['a'],
      ['p'],
      1,
    ],
    [
      'may be all damage',
      { storageEnvironmentKey, spaces: 'x', projectsBySpaceId: [null] },
      3,
      [],
      [],
      0,
    ],
    ['may be a mere text', 'x', 3, [], [], 0],
  ])('%s', async (_, state, version, spaceIds, projectIds, warnings) => {
    const { store } = await startPage(state, version);
    expect(Object.keys(store().spaces)).toEqual(spaceIds);
    expect(Object.keys(store().projectIdIndex)).toEqual(projectIds);
    // With no Space left the active id has to be null, or it would point at nothing. The key is
    // the current one even when the record came from other services.
    expect(store()).toMatchObject({ storageEnvironmentKey, activeSpaceId: spaceIds[0] ?? null });
    expect(console.warn).toHaveBeenCalledTimes(warnings);
  });
});

test('the record has exactly the fields that users have, and is written once for many changes', async () => {
  // The store delays its writes, so the timers are faked before the first change, and runAllTimers
  // below lets the one pending write happen.
  vi.useFakeTimers();
  const { store } = await startPage();
  const write = vi.spyOn(localStorage, 'setItem');
  for (const id of ['a', 'b', 'c']) store().upsertSpaces([{ id, name: id } as never], id);
  vi.runAllTimers();
  expect(write).toHaveBeenCalledOnce();
  // The second argument of setItem is the text of the record; the first is its key.
  const { state, version } = JSON.parse(write.mock.calls[0]?.[1] ?? '');
  expect(version).toBe(3);
  // Both sides are sorted, so only the set of names counts. A field added to partialize or lost
  // from it fails here.
  expect(Object.keys(state).sort()).toEqual(
    [
      ...['activeSpaceId', 'lastVisitedProjectBySpace', 'projectIdIndex', 'projectsBySpaceId'],
      ...['spaces', 'storageEnvironmentKey'],
    ].sort(),
  );
  vi.useRealTimers();
});

test('a reload brings each tab back to what it showed, and a new tab to what was visited last', async () => {
  vi.useFakeTimers();
  const known = { a: { id: 'a', name: 'Alpha' }, b: { id: 'b', name: 'Beta' } };
  // Only the saved record and the stubs matter here. The store of this call is abandoned, and each
  // load below evaluates the module again over the same localStorage.
  await startPage({ storageEnvironmentKey, spaces: known });
  // As in a browser, the tabs share localStorage but have a sessionStorage each. The third is not
  // visited before it is checked, which makes it the new tab.
  const tabs = [memoryStorage(), memoryStorage(), memoryStorage()];
  const load = async (tab: number) => {
    vi.stubGlobal('sessionStorage', tabs[tab]);
    vi.resetModules();
    return (await import('./space-store.ts')).getSpaceStore();
  };
  const visit = async (tab: number, spaceId: string, projectId: string) => {
    const { upsertSpaces, setLastVisitedProject } = await load(tab);
    // An empty list changes no record, so this merely makes the Space active. setActiveSpace could
    // start a sync as well, which this test has no answers for.
    upsertSpaces([], spaceId);
    setLastVisitedProject('a', projectId);
    // Lets the delayed writes happen before the next load abandons this store.
    vi.runAllTimers();
  };
  await visit(0, 'a', 'first');
  await visit(1, 'b', 'second');
  const shown = async (tab: number) => {
    const { activeSpaceId, lastVisitedProjectBySpace } = await load(tab);
    return [activeSpaceId, lastVisitedProjectBySpace.a];
  };
  // Tab 1 wrote to the shared storage after tab 0, so 'first' can only come back from tab 0's own
  // sessionStorage. Tab 2 has nothing of its own and takes the shared record, which tab 1 wrote
  // last.
  expect(await shown(0)).toEqual(['a', 'first']);
  expect(await shown(1)).toEqual(['b', 'second']);
  expect(await shown(2)).toEqual(['b', 'second']);
  vi.useRealTimers();
});

describe('loading from the cloud', () => {
  test('shows the user’s Spaces with the sessions of the active one', async () => {
    const { names: asked } = startServices({
      'GET /api/v1/spaces': [
        cloudSpace('a'),
        cloudSpace('foreign', { user_id: 8 }),
        cloudSpace('legacy', { source_type: 'legacy' }),
      ],
      'GET /api/v1/spaces/a/projects': [
        cloudProject('p'),
        cloudProject('q', { status: 'archived' }),
      ],
      'GET /api/v1/spaces/legacy/projects': [cloudProject('old', { status: 'archived' })],
      'GET /api/v1/chat/histories/grouped': { projects: [] },
      'POST /workspace/reconcile': ({ body }) => {
        // The foreign Space is missing because it belongs to user 8, and the legacy one because
        // its only session is archived.
        expect(body).toMatchObject({
          email: 'jo@example.com',
          user_id: 7,
          active_space_ids: ['a'],
        });
        return {};
      },
    });
    const { store } = await startPage();
    await Promise.all([store().hydrateFromServer(7), store().hydrateFromServer(7)]);
    expect(Object.keys(store().spaces)).toEqual(['a']);
    expect(store().activeSpaceId).toBe('a');
    // hydrateFromServer starts the syncing of sessions and the reconciling without awaiting them,
    // so both may still be running when it resolves.
    await vi.waitFor(() => expect(Object.keys(store().projectIdIndex)).toEqual(['p']));
    await vi.waitFor(() => expect(asked).toContain('POST /workspace/reconcile'));
    // Two loads were started at once, yet no request went out twice: the second call joined the
    // first, having the same user and session number.
    expect(new Set(asked).size).toBe(asked.length);
  });

  test('gives a new user a Space', async () => {
    startServices({
      'GET /api/v1/spaces': [],
      'POST /api/v1/spaces': ({ body }) => cloudSpace('new', { ...body, id: 'new' }),
    });
    const { store } = await startPage();
    // Without an argument the signed-in user is taken. The list is empty both for the load and
    // when ensureFirstSpace asks again, so the POST goes out and its answer becomes the active
    // Space.
    await store().hydrateFromServer();
    expect(store().getActiveSpace()).toMatchObject({ id: 'new', name: 'Untitled Space' });
  });

  test('gives a new user one Space, however many tabs are open', async () => {
    // The answers are handed out in order. The load gets the empty list, then ensureFirstSpace,
    // having waited for its turn, gets the one with the other tab's Space and creates nothing.
    const lists = [[], [cloudSpace('of another tab')]];
    const { names: asked } = startServices({ 'GET /api/v1/spaces': () => lists.shift() });
    const { store } = await startPage();
    await store().hydrateFromServer();
    expect(store().activeSpaceId).toBe('of another tab');
    expect(asked).not.toContain('POST /api/v1/spaces');
  });

  test('leaves out a Space only when it is known to be empty, and never loses one', async () => {
    const untitled = { name: 'Untitled Space', metadata: PLACEHOLDER };
    startServices({
      'GET /api/v1/spaces': [
        cloudSpace('a'),
        ...['used', 'empty', 'refused'].map((id) => cloudSpace(id, untitled)),
      ],
      'GET /api/v1/spaces/a/projects': [],
      'GET /api/v1/spaces/used/projects': [cloudProject('p', { space_id: 'used' })],
      'GET /api/v1/spaces/empty/projects': [],
      'GET /api/v1/spaces/refused/projects': { code: 1, text: 'No' },
      'POST /workspace/reconcile': {},
      'GET /api/v1/chat/histories/grouped': { projects: [] },
    });
    const { store } = await startPage();
    const { listActiveSpaces } = await import('./listed-spaces.ts');
    const listed = () => listActiveSpaces(store()).map(({ id }) => id);
    await store().hydrateFromServer();
    store().setActiveSpace('a');
    // Right after the load no session lists have been stored, so nothing proves 'empty' to be
    // empty yet. Once they arrive it goes, while 'refused' stays, because a failed request proves
    // nothing.
    expect(listed()).toEqual(['a', 'used', 'empty', 'refused']);
    await vi.waitFor(() => expect(listed()).toEqual(['a', 'used', 'refused']));

    // Until the lists arrive again, what was known before counts.
    store().resetForUser(7);
    await store().hydrateFromServer();
    expect(listed()).toEqual(['a', 'used', 'refused']);
  });

  test('stops when another user signs in meanwhile', async () => {
    const page = await startPage();
    const { names: asked } = startServices({
      'GET /api/v1/spaces': () => {
        // This happens while the load waits for the list. When it goes on it finds that the user
        // has left, so it stores nothing and asks for neither a first Space nor sessions.
        page.signIn(8);
        return [cloudSpace('a')];
      },
    });
    await page.store().hydrateFromServer(7);
    expect(page.store().spaces).toEqual({});
    expect(asked).toEqual(['GET /api/v1/spaces']);
  });

  test('keeps what the user did meanwhile', async () => {
    const { store } = await startPage();
    store().upsertSpaces([{ id: 'deleted', name: 'x' } as never]);
    startServices({
      'GET /api/v1/spaces': () => {
        // Both changes fall between the snapshot taken before the request and its answer.
        // 'deleted' was in the snapshot but is no longer in the store, so the cloud's copy is
        // ignored; 'made' is new since the snapshot, so it is added although the cloud lacks it.
        store().deleteSpace('deleted');
        store().upsertSpaces([{ id: 'made', name: 'made', status: 'active' } as never], 'made');
        return [cloudSpace('a'), cloudSpace('deleted')];
      },
    });
    await store().hydrateFromServer(7);
    expect(Object.keys(store().spaces)).toEqual(['a', 'made']);
    expect(store().activeSpaceId).toBe('made');
  });

  test.each([
    ['list', { 'GET /api/v1/spaces': { code: 1, text: 'No' }, 'POST /api/v1/spaces': {} }],
    ['new Space', { 'GET /api/v1/spaces': [], 'POST /api/v1/spaces': { code: 1, text: 'No' } }],
  ])('changes nothing when the cloud refuses the %s', async (_, answers) => {
    const { names: asked } = startServices(answers);
    const { store } = await startPage();
    store().upsertSpaces([{ id: 'a', name: 'Alpha', status: 'archived' } as never]);
    await store().hydrateFromServer(7);
    // In both rows the error comes before the load changes any Space, so a stays. An empty list
    // alone would have removed it, as it was there before the request and wasn't changed since.
    expect(Object.keys(store().spaces)).toEqual(['a']);
    // The backend would drop the folders of all other Spaces.
    expect(asked).not.toContain('POST /workspace/reconcile');
  });
});

test('a renamed Space stays in its folder, of which the cloud doesn’t know', async () => {
  const { store } = await startPage();
  store().upsertSpaces([{ id: 'a', name: 'a', ...SCRATCH } as never]);
  const metadata = PLACEHOLDER;
  // The answer has no folder and only the placeholder marks, so the rootPath and
  // localWorkspaceSource expected below must have been kept from the local record.
  startServices({ 'PATCH /api/v1/spaces/a': ({ body }) => cloudSpace('a', { ...body, metadata }) });
  await store().renameSpaceOnServer('a', 'Plans');
  expect(store().spaces.a).toMatchObject({ name: 'Plans', ...SCRATCH });
});

test('a session’s sync of another user is dropped', async () => {
  const page = await startPage();
  page.store().upsertSpaces([{ id: 'a', name: 'a', userId: 7 } as never]);
  startServices({
    'GET /api/v1/spaces/a/projects': () => {
      // The user changes while the list is on its way, so syncProjects returns before it stores
      // anything and user 8 doesn't get user 7's session.
      page.signIn(8);
      return [cloudProject('secret')];
    },
  });
  await page.store().syncProjectsFromServer('a');
  expect(page.store().projectIdIndex).toEqual({});
});

test('a name that another tab gave to a session counts, also while an older list is on its way', async () => {
  const { store } = await startPage();
  store().upsertSpaces([{ id: 'a', name: 'a' } as never]);
  // Stays open until give is called, so the second sync can be requested while the first one is
  // still waiting.
  const older = heldAnswer<Partial<CloudProject>[]>();
  const lists = [() => older.promise, () => [cloudProject('p', { name: 'Tea' })]];
  startServices({
    'GET /api/v1/chat/histories/grouped': { projects: [] },
    'GET /api/v1/spaces/a/projects': () => lists.shift()?.(),
  });
  const first = store().syncProjectsFromServer('a');
  // Waits for the running sync of this Space and then starts another. If it joined the running
  // one, the older name 'new project' would remain.
  const second = store().syncProjectsAnew('a');
  older.give([cloudProject('p', { name: 'new project' })]);
  await Promise.all([first, second]);
  expect(store().getProjectMeta('p')?.name).toBe('Tea');
});

test('many Spaces share one look at the history', async () => {
  const { store } = await startPage();
  const ids = ['a', 'b', 'c'];
  store().upsertSpaces(ids.map((id) => ({ id, name: id }) as never));
  const { names: asked } = startServices({
    'GET /api/v1/chat/histories/grouped': {
      projects: [{ project_id: 'p', space_id: 'b', project_name: '', last_prompt: 'Fix login' }],
    },
    ...Object.fromEntries(ids.map((id) => [`GET /api/v1/spaces/${id}/projects`, []])),
    'GET /api/v1/spaces/b/projects': [cloudProject('p', { space_id: 'b', name: 'new project' })],
  });
  await store().syncProjectsForSpaces([...ids, 'a']);
  // One request for the history and one list each for a, b and c. The repeated a is removed before
  // anything is asked.
  expect(asked).toHaveLength(4);
  // The history entry has an empty project_name, so its last prompt supplies the name in place of
  // 'new project'.
  expect(store().getProjectMeta('p')?.name).toBe('Fix login');
});

test('an old Space of this page becomes that of the cloud', async () => {
  const { store } = await startPage();
  const { registerRuntimeProjects } = await import('./runtime-projects.ts');
  const moves: string[][] = [];
  registerRuntimeProjects({
    // The first session has no Space and the second is in the local legacy one, so both have to
    // move. The third is already in a Space of the cloud and stays.
    listProjects: () => [
      { id: 'none' },
      { id: 'old', spaceId: 'legacy_7' },
      { id: 'b', spaceId: 'b' },
    ],
    setProjectSpace: (...move: string[]) => void moves.push(move),
    upsertProjectsFromServer() {},
    showHistoryStatus() {},
  } as never);
  // Creates legacy_7 for user 7 and makes it active, since no other Space is.
  store().ensureLegacySpace();
  startServices({
    'POST /api/v1/spaces/legacy': cloudSpace('cloud', { source_type: 'legacy' }),
    'GET /api/v1/spaces/cloud/projects': [cloudProject('p', { space_id: 'cloud' })],
  });
  // The local id is exchanged for the cloud's before the sessions are requested, so the list is
  // asked for under 'cloud'. That Space becomes active because the one it replaces was.
  await store().syncProjectsFromServer('legacy_7');
  expect(Object.keys(store().spaces)).toEqual(['cloud']);
  expect(store()).toMatchObject({ activeSpaceId: 'cloud', projectIdIndex: { p: 'cloud' } });
  expect(moves).toEqual([
    ['none', 'cloud'],
    ['old', 'cloud'],
  ]);
});

test('a user who signs out and in again while the Spaces load finds them all', async () => {
  const page = await startPage();
  const { getAuthStore } = await import('../account/auth-store.ts');
  page.store().upsertSpaces([{ id: 'a', name: 'a', userId: 7, status: 'active' } as never], 'a');
  const slow = heldAnswer<object[]>();
  const { names: asked } = startServices({ 'GET /api/v1/spaces': () => slow.promise as never });
  const first = page.store().hydrateFromServer();
  getAuthStore().logout();
  page.store().resetForUser(null);
  getAuthStore().setAuth({ token: 'token', username: null, email: 'jo@example.com', user_id: 7 });
  // The key of a running load contains the session number too, so this one doesn't join the first.
  // The first has to give up: its snapshot contains a, which the reset has removed from the store,
  // so it would take a for deleted.
  const second = page.store().hydrateFromServer();
  // Both loads wait on the same promise, so this one call answers them together.
  slow.give([cloudSpace('a'), cloudSpace('b')]);
  await Promise.all([first, second]);
  expect(Object.keys(page.store().spaces)).toEqual(['a', 'b']);
  expect(asked).not.toContain('POST /api/v1/spaces');
});

test('a Space that another computer has deleted is created again when the user works in it', async () => {
  const { store } = await startPage();
  const { createProjectInSpace } = await import('./create-session.ts');
  const metadata = { createdFrom: 'top_bar', localWorkspaceRoot: '/scratch/a' };
  const space = { id: 'a', name: 'Plans', sourceType: 'blank', rootPath: '/scratch/a', metadata };
  store().upsertSpaces([space as never], 'a');
  // Tells whether the cloud has the Space. Until the POST creates it, the request for a session
  // gets undefined, as for a Space that doesn't exist.
  let isThere = false;
  const { requestsTo } = startServices({
    'POST /api/v1/spaces/a/projects': ({ body }) => (isThere ? body : undefined),
    'POST /api/v1/spaces': ({ body }) => {
      isThere = true;
      return cloudSpace('a', body);
    },
  });
  await createProjectInSpace({ spaceId: 'a', name: 'Tea' });
  // The Space is created once and under its old id, so local records that refer to it stay valid.
  // Neither rootPath nor localWorkspaceRoot is sent.
  expect(requestsTo('POST /api/v1/spaces').map(({ body }) => body)).toEqual([
    { id: 'a', name: 'Plans', source_type: 'blank', metadata: { createdFrom: 'top_bar' } },
  ]);
});

describe('cleaning up empty Spaces', () => {
  // A time of 0 lies in 1970, far beyond the 24 hours after which the cleanup takes a Space for
  // abandoned.
  const OLD = { name: '', status: 'active', sourceType: 'blank', updatedAt: 0 };

  // The columns are a title, the cloud's answer for the sessions, whether the Space must go, and
  // fields that override the common record. Only an empty list allows the deletion, and only for a
  // Space that hasn't changed lately.
  test.each<[string, Reply<'GET /api/v1/spaces/a/projects'>, boolean, object?]>([
    ['deletes one without any session', [], true],
    ['deletes one in a folder of the backend', [], true, SCRATCH],
    ['keeps one that may be in use on another computer', [], false, { updatedAt: Date.now() }],
    ['keeps one with a session', [cloudProject('p')], false],
    ['keeps one with archived sessions only', [cloudProject('p', { status: 'archived' })], false],
    ['keeps one of which the cloud tells nothing', { code: 1, text: 'No' }, false],
  ])('%s', async (_, projects, isDeleted, more) => {
    const { store } = await startPage();
    const empty = { ...OLD, metadata: PLACEHOLDER, ...more };
    // The second Space is just as empty as the first but is the active one, so it has to survive
    // in every row.
    store().upsertSpaces(
      [{ ...empty, id: 'a' } as never, { ...empty, id: 'active' } as never],
      'active',
    );
    // Marks a as synced without any session, so the page takes it for empty. The cleanup still
    // asks the cloud before it deletes.
    store().upsertProjectMetas([], { syncedSpaceId: 'a' });
    const { names: asked } = startServices({
      'GET /api/v1/spaces/a/projects': projects,
      'DELETE /api/v1/spaces/a': {},
    });
    await store().cleanupInactiveEmptySpacesOnServer();
    expect(asked.includes('DELETE /api/v1/spaces/a')).toBe(isDeleted);
    expect('a' in store().spaces).toBe(!isDeleted);
    expect(store().spaces).toHaveProperty('active');
  });

  test('keeps one that the user enters meanwhile', async () => {
    const { store } = await startPage();
    store().upsertSpaces([{ ...OLD, id: 'a', metadata: PLACEHOLDER } as never]);
    store().upsertProjectMetas([], { syncedSpaceId: 'a' });
    const { names: asked } = startServices({
      'GET /api/v1/spaces/a/projects': () => {
        // Makes a active while its list is on its way. The cleanup checks its conditions again
        // after the answer, so no DELETE follows although the list is empty.
        store().upsertSpaces([], 'a');
        return [];
      },
    });
    await store().cleanupInactiveEmptySpacesOnServer();
    expect(asked).toEqual(['GET /api/v1/spaces/a/projects']);
  });
});

// An undefined answer means that the cloud doesn't know the Space, which counts as deleted. No row
// answers the request to forget the workspace folder, and the Space goes all the same where the
// cloud agrees.
test.each<[string, Reply<'DELETE /api/v1/spaces/a'>, boolean]>([
  ['goes though the backend can’t forget its folder', {}, true],
  ['goes when the cloud had deleted it before', () => undefined, true],
  ['stays when the cloud fails', { code: 13, text: 'No' }, false],
  ['stays when the cloud refuses', { code: 1, text: 'No' }, false],
])('a deleted Space %s', async (_, answer, isGone) => {
  const { store } = await startPage();
  store().upsertSpaces(
    [{ id: 'a', name: 'a' } as never, { id: 'b', name: 'b', status: 'active' } as never],
    'a',
  );
  startServices({ 'DELETE /api/v1/spaces/a': answer });
  // The last two rows reject. What counts here is the state that the store is left in.
  await store()
    .deleteSpaceOnServer('a')
    .catch(() => {});
  // When the active Space is removed, b takes its place; after a failure a stays active.
  expect(store().activeSpaceId).toBe(isGone ? 'b' : 'a');
  expect('a' in store().spaces).toBe(!isGone);
});

test('a Space deleted without the backend is forgotten there once it is back', async () => {
  const { store } = await startPage();
  const { finishDeletions } = await import('./deleted-workspaces.ts');
  // Uses requestsTo before its declaration, which works because the function is first called after
  // that line has run.
  const deletions = () => requestsTo('DELETE /workspace/a').map(({ query }) => query);
  const { answer, requestsTo } = startServices({
    'DELETE /api/v1/spaces/a': {},
    'DELETE /workspace/a': () => {
      // This is how fetch fails when the server can't be reached, as opposed to an answer that
      // reports an error.
      throw new TypeError('Failed to fetch');
    },
  });
  store().upsertSpaces([{ id: 'a', name: 'a' } as never]);
  await store().deleteSpaceOnServer('a');
  expect(store().spaces).toEqual({});

  // Tells finishDeletions which Spaces exist here again, whose data must not be deleted.
  const isInUse = (id: string) => store().getSpaceById(id) !== null;
  answer('DELETE /workspace/a', {});
  await finishDeletions(isInUse);
  const asked = { email: 'jo@example.com', user_id: '7' };
  // The deletion itself made one attempt and finishDeletions the other, both for the same user.
  // Values in a query are text, hence '7'.
  expect(deletions()).toEqual([asked, asked]);
  // The second attempt succeeded, so the deletion is no longer remembered and another round sends
  // nothing.
  await finishDeletions(isInUse);
  expect(deletions()).toHaveLength(2);
});

test('a Space that has been created again since keeps its data on the backend', async () => {
  const { store } = await startPage();
  const { finishDeletions } = await import('./deleted-workspaces.ts');
  const { requestsTo } = startServices({
    'DELETE /api/v1/spaces/a': {},
    'DELETE /workspace/a': { code: 1, text: 'Busy' },
  });
  // The store doesn't have this Space, so the local removal does nothing, but both requests go out
  // all the same. The backend refuses its one, which leaves a deletion to finish.
  await store().deleteSpaceOnServer('a');
  // Finding a in use cancels the pending deletion instead of putting it off. The next round sees
  // nothing in use and still sends no request, so the refused one remains the only one.
  await finishDeletions((id) => id === 'a');
  await finishDeletions(() => false);
  expect(requestsTo('DELETE /workspace/a')).toHaveLength(1);
});
