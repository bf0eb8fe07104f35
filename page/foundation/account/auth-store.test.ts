/*
 * Tests the account store together with the reading and migration of its saved record. `startPage`
 * loads fresh modules over a storage in memory, so calling it twice in a test acts as a restart of
 * the page. Cache clearing, Spaces and usage events are replaced by recorders that write to one
 * list, `calls`, which lets a test check their order as well. Tests empty that list before the
 * step they are about.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { memoryStorage } from '#page/testing/memory-storage.ts';
import { decodeTokenUserId, migrateAuthRecord } from './auth-record.ts';
import type { OwnWorker } from './workers.ts';

/**
 * Given straight to `migrateAuthRecord` as the current key. Tests that start a page use the real
 * key from `getApiEnvironmentKey`.
 */
const HERE = 'these services';

/**
 * Builds three parts with dots between them, in the URL-safe alphabet that `decodeTokenUserId`
 * turns back. The outer parts can be any text, since only the middle one is decoded.
 */
function tokenOf(payload: unknown): string {
  return `head.${btoa(JSON.stringify(payload)).replaceAll('+', '-').replaceAll('/', '_')}.sign`;
}

/**
 * The id in the token and `user_id` agree, so a test that wants another user has to change both.
 */
const SESSION = { token: tokenOf({ id: 7 }), username: 'jo', email: 'jo@example.com', user_id: 7 };

/** A start of the page with this record on the machine. */
async function startPage(state?: object, version = 11) {
  // Without this, the imports below would return the modules of the previous start, with their
  // state. The storage is stubbed before them, so that whatever a module reads while loading comes
  // from it.
  vi.resetModules();
  const storage = memoryStorage(state ? { 'auth-storage': { state, version } } : {});
  vi.stubGlobal('localStorage', storage);
  const { registerUserCache } = await import('./clear-user-data.ts');
  const { registerUserSpaces } = await import('./user-spaces.ts');
  const { subscribeAppEvents } = await import('../usage-events.ts');
  const { getApiEnvironmentKey } = await import('../environment-key.ts');
  // The recorders are registered before the store is imported at the end, so calls made while it
  // loads are caught too.
  const calls: unknown[][] = [];
  registerUserCache((userId) => calls.push(['clear caches', userId]));
  registerUserSpaces({
    resetForUser: (userId) => calls.push(['reset Spaces', userId]),
    ensureLegacySpace: () => calls.push(['legacy Space']),
    hydrateFromServer: async (userId) => calls.push(['load Spaces', userId]),
  });
  subscribeAppEvents(({ name, properties }) => calls.push([name, properties]));
  return {
    ...(await import('./auth-store.ts')),
    calls,
    environmentKey: getApiEnvironmentKey(),
    // A function, because the record changes during a test and each call must read the present
    // one.
    saved: () => storage.read('auth-storage'),
  };
}

// `void` matters here: Vitest runs a function returned from `beforeEach` as a cleanup, and a spy
// is a function.
beforeEach(() => void vi.spyOn(console, 'warn').mockReturnValue());
afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

test('a choice takes effect although the browser has no room to keep it', async () => {
  const { getAuthStore } = await startPage();
  // The storage fails from here on, after a normal start. The setter must neither throw nor lose
  // the value in memory.
  vi.spyOn(localStorage, 'setItem').mockImplementation(() => {
    throw new DOMException('Full', 'QuotaExceededError');
  });
  getAuthStore().setHasModelConfigured(true);
  expect(getAuthStore().hasModelConfigured).toBe(true);
});

describe('a saved record', () => {
  const SAME = { ...SESSION, authEnvironmentKey: HERE };

  // Each row gives a saved record and the fields to expect after migration; other fields aren't
  // compared. In the second row `user_id` is undefined, so 7 is decoded from the token. The third
  // has no environment key, which differs from `HERE` and so ends the session. An empty model id
  // becomes the default, while "gpt-5.4" stays.
  test.each<[string, object, object]>([
    ['keeps its session with the same services', SAME, SESSION],
    ['finds the user in the token', { ...SAME, user_id: undefined }, { user_id: 7 }],
    [
      'loses its session with other services, and nothing else',
      { ...SESSION, localProxyValue: 'x', language: 'ru', workerListData: { a: [] } },
      {
        token: null,
        username: null,
        email: null,
        user_id: null,
        localProxyValue: null,
        language: 'ru',
        workerListData: { a: [] },
        authEnvironmentKey: HERE,
      },
    ],
    [
      'turns a dark appearance into the choice of it',
      { appearance: 'dark', appearanceMode: 'light' },
      { appearance: 'dark', appearanceMode: 'dark' },
    ],
    [
      'no longer knows a transparent appearance',
      { appearance: 'transparent', appearanceMode: 'dark' },
      { appearance: 'light', appearanceMode: 'light' },
    ],
    [
      'goes on following the system',
      { appearance: 'dark', appearanceMode: 'system' },
      { appearance: 'dark', appearanceMode: 'system' },
    ],
    [
      'keeps its models',
      { cloud_model_type: 'gpt-5.4', codex_model_type: '' },
      { cloud_model_type: 'gpt-5.4', codex_model_type: 'gpt-5.5' },
    ],
    [
      'renames a background',
      { workspaceMainBackground: 'margin-ruled' },
      { workspaceMainBackground: 'ruled' },
    ],
    [
      'drops an unknown background',
      { workspaceMainBackground: 'none' },
      { workspaceMainBackground: 'empty' },
    ],
    [
      'keeps its themes',
      { customThemeCatalog: { dark: { a: {} } } },
      { customThemeCatalog: { light: {}, dark: { a: {} } } },
    ],
  ])('%s', (_, saved, expected) => {
    expect(migrateAuthRecord(saved, HERE)).toMatchObject(expected);
  });

  // Runs the host's real code, so that a change to the record it writes can't go unnoticed by the
  // page.
  test('of the host before the first run starts a new user', async () => {
    const { prepareInstallationScreen } = await import('#bridge/first-run.ts');
    const storage = memoryStorage();
    prepareInstallationScreen(storage, memoryStorage());
    const { state, version } = storage.read('auth-storage');
    const { getAuthStore, saved } = await startPage(state, version);
    expect(getAuthStore()).toMatchObject({
      token: null,
      initState: 'carousel',
      cloud_model_type: 'gpt-5.4',
      codex_model_type: 'gpt-5.5',
      lightColorThemeId: 'quelix',
    });
    // The stored record has the current version, and the host's model remains although the default
    // is another: migration replaces a model id only when it is empty or not a string.
    expect(saved()).toMatchObject({ version: 11, state: { cloud_model_type: 'gpt-5.4' } });
  });
});

test('the store saves exactly what users have on their machines', async () => {
  const { getAuthStore, saved } = await startPage();
  // Any change makes the store save. `hasModelConfigured` itself is missing from the names below,
  // since it isn't kept across restarts.
  getAuthStore().setHasModelConfigured(true);
  expect(Object.keys(saved().state).sort()).toEqual(
    [
      ...['token', 'username', 'email', 'user_id', 'localProxyValue', 'authEnvironmentKey'],
      ...['appearance', 'appearanceMode', 'lightColorThemeId', 'darkColorThemeId'],
      ...['customThemeCatalog', 'themeContrast', 'language', 'workspaceMainBackground'],
      ...['isFirstLaunch', 'onboardingCompleted', 'initState', 'preferredIDE'],
      ...['modelType', 'cloud_model_type', 'codex_model_type', 'modelChoices'],
      'workerListData',
    ].sort(),
  );
});

// The second payload encodes to text with both "+" and "/", so it fails if the URL-safe letters
// aren't turned back. An id must be a number, hence null for "42". The last three make the parsing
// throw, which also gives null.
test.each([
  [tokenOf({ id: 42 }), 42],
  [tokenOf({ id: 42, name: '>>>???ÿ' }), 42],
  [tokenOf({ id: '42' }), null],
  [tokenOf(null), null],
  ['no token', null],
  [null, null],
])('the token %s belongs to user %s', (token, id) => {
  expect(decodeTokenUserId(token)).toBe(id);
});

describe('a session', () => {
  test('of another user clears what was cached for the last one', async () => {
    const { getAuthStore, calls } = await startPage();
    getAuthStore().setAuth(SESSION);
    // Signing in again as the same user must leave the caches alone.
    getAuthStore().setAuth(SESSION);
    expect(calls).not.toContainEqual(['clear caches', 7]);
    calls.length = 0;
    // Without a `user_id`, the store has to take 8 from the token.
    getAuthStore().setAuth({ ...SESSION, token: tokenOf({ id: 8 }), user_id: undefined });
    expect(getAuthStore().user_id).toBe(8);
    // The whole list is compared, in order. The caches are cleared under the id of the user who
    // leaves, 7, before the Spaces are reset and loaded for the one who comes, 8.
    expect(calls).toEqual([
      ['clear caches', 7],
      ['reset Spaces', 8],
      ['reset Spaces', 8],
      ['load Spaces', 8],
      ['user_identity_available', { id: 8, email: 'jo@example.com', username: 'jo' }],
    ]);
  });

  test('ends, and the user’s preferences stay', async () => {
    const { getAuthStore, calls } = await startPage();
    getAuthStore().setAuth(SESSION);
    // Moved away from its first value, so that the return to "carousel" below shows.
    getAuthStore().setInitState('done');
    getAuthStore().setLanguage('ko');
    calls.length = 0;
    getAuthStore().logout();
    expect(getAuthStore()).toMatchObject({
      token: null,
      email: null,
      user_id: null,
      initState: 'carousel',
      language: 'ko',
    });
    // Nothing is loaded afterwards, as there is no user to load Spaces for.
    expect(calls).toEqual([
      ['clear caches', 7],
      ['user_session_cleared', {}],
      ['reset Spaces', null],
    ]);
  });

  test('continues at the next start with the same services', async () => {
    // This first start serves to learn the real key, which the saved session must carry to be
    // continued.
    const { environmentKey } = await startPage();
    const page = await startPage({ ...SESSION, authEnvironmentKey: environmentKey });
    page.authStartupCheck();
    expect(page.getAuthStore().token).toBe(SESSION.token);
    expect(page.calls).toContainEqual(['load Spaces', 7]);
    expect(console.warn).not.toHaveBeenCalled();
  });

  test('whose token has expired is still the user’s, until another one signs in', async () => {
    const { getAuthStore, calls } = await startPage();
    getAuthStore().setAuth(SESSION);
    getAuthStore().setInitState('done');
    const { sessionNumber } = getAuthStore();
    // A refusal of a token that is no longer in use says nothing about the present one, and is
    // ignored.
    getAuthStore().expireToken('an older one');
    expect(getAuthStore().token).toBe(SESSION.token);
    getAuthStore().expireToken(SESSION.token);
    // Unlike `logout`, this removes the token alone: the user's id, e-mail and start state remain,
    // so the same user can carry on.
    expect(getAuthStore()).toMatchObject({ ...SESSION, token: null, initState: 'done' });

    getAuthStore().setAuth({ ...SESSION, token: 'renewed' });
    // The same id and e-mail continue the session under its old number, with the caches intact.
    expect(getAuthStore()).toMatchObject({ token: 'renewed', sessionNumber });
    expect(calls).not.toContainEqual(['clear caches', 7]);
    // The cloud was set up anew, and gives its first id again.
    getAuthStore().setAuth({ ...SESSION, email: 'al@example.com' });
    // The id is 7 again but the e-mail differs, so this counts as another user: the number grows
    // and the caches are cleared.
    expect(getAuthStore().sessionNumber).toBeGreaterThan(sessionNumber);
    expect(calls).toContainEqual(['clear caches', 7]);
  });

  test('that was renewed in another tab goes on here, though this one hears of the refusal', async () => {
    const { getAuthStore, calls, saved } = await startPage();
    getAuthStore().setAuth(SESSION);
    const { state, version } = saved();
    const renewed = { ...state, token: 'renewed' };
    // Written straight to the storage with no event, so the store still holds the old token.
    // `expireToken` has to look at the saved record before it drops anything.
    localStorage.setItem('auth-storage', JSON.stringify({ state: renewed, version }));
    getAuthStore().expireToken(SESSION.token);
    expect(getAuthStore().token).toBe('renewed');
    expect(calls).not.toContainEqual(['clear caches', 7]);
  });

  test('that ended in another tab ends here too, and is not written back', async () => {
    // Takes the place of the window, on which the store listens for changes by other tabs.
    const tab = new EventTarget();
    vi.stubGlobal('window', tab);
    const { getAuthStore, followOtherTabs, calls, saved } = await startPage();
    getAuthStore().setAuth(SESSION);
    followOtherTabs();
    const { state, version } = saved();
    const ended = { ...state, token: null, email: null, user_id: null, username: null };
    localStorage.setItem('auth-storage', JSON.stringify({ state: ended, version }));
    calls.length = 0;
    // A plain `Event` has no `key`, so the name of the changed record is added by hand.
    tab.dispatchEvent(Object.assign(new Event('storage'), { key: 'auth-storage' }));
    // In contrast to `logout`, no "user_session_cleared" is reported here.
    expect(calls).toEqual([['clear caches', 7], ['reset Spaces', null], ['legacy Space']]);
    // Any later save writes the whole record. If this tab still held the old session in memory,
    // the save would bring it back for the other tabs.
    getAuthStore().setLanguage('ko');
    expect(saved().state).toMatchObject({ token: null, user_id: null, language: 'ko' });
  });

  test('with other services ends at the next start', async () => {
    const { authStartupCheck, getAuthStore, calls, environmentKey } = await startPage({
      ...SESSION,
      authEnvironmentKey: 'others',
    });
    authStartupCheck();
    expect(getAuthStore()).toMatchObject({ token: null, authEnvironmentKey: environmentKey });
    // The caches are cleared for the former user, although the session itself is already gone.
    expect(calls[0]).toEqual(['clear caches', 7]);
    expect(calls).not.toContainEqual(['load Spaces', 7]);
    expect(console.warn).toHaveBeenCalledWith(
      '[authStore] Cleared persisted auth after API environment changed.',
    );
  });
});

test('a removed connector takes only the workers with it that had nothing else', async () => {
  const { getAuthStore } = await startPage();
  const worker = (name: string, tools?: string[]) => ({ name, tools }) as OwnWorker;
  // The connector goes by three names: a worker's `tools` may hold its key, as with the clerk, or
  // its name, as with the seller, and `mcpServers` uses `mcp_name`. Removal by key has to find
  // them all.
  const crm = { key: 'crm-1', name: 'CRM', mcp_name: 'crm' };
  const mail = { key: 'mail', name: 'Mail', toolkit: 'mail_toolkit' };
  const workerInfo = {
    selectedTools: [crm, mail],
    tools: ['mail_toolkit'],
    mcp_tools: { mcpServers: { crm: {} } },
  };
  const withKey = { ...worker('seller', ['CRM', 'Mail']), workerInfo };
  // The list is stored under the signed-in user's e-mail, so the session comes first.
  getAuthStore().setAuth(SESSION);
  getAuthStore().setWorkerList([
    worker('writer'),
    worker('thinker', []),
    worker('clerk', ['crm-1']),
    withKey as unknown as OwnWorker,
  ]);
  getAuthStore().checkAgentTool('crm-1');
  const { workerListData } = getAuthStore();
  // The clerk loses its last tool and goes. The writer and the thinker had no tools before, so
  // they stay.
  expect(workerListData['jo@example.com']?.map(({ name, tools }) => [name, tools])).toEqual([
    ['writer', undefined],
    ['thinker', []],
    ['seller', ['Mail']],
  ]);
  // This is what its next runs get.
  expect(workerListData['jo@example.com']?.at(-1)?.workerInfo).toEqual({
    selectedTools: [mail],
    tools: ['mail_toolkit'],
    mcp_tools: { mcpServers: {} },
  });
});

test('each user chooses a model, and the choice from before that is the first one’s', async () => {
  const ann = { ...SESSION, email: 'ann@example.com', user_id: 8 };
  const former = { modelType: 'custom', cloud_model_type: 'a', codex_model_type: 'b' };
  const usual = { modelType: 'cloud', cloud_model_type: 'gpt-5.5', codex_model_type: 'gpt-5.5' };
  const { environmentKey } = await startPage();

  // The record has a model but no `modelChoices`, as before each user had their own. It belongs to
  // user 7, who is signed in, so Ann gets the defaults after the logout.
  const signedIn = { ...SESSION, ...former, authEnvironmentKey: environmentKey };
  let page = await startPage(signedIn);
  page.getAuthStore().logout();
  page.getAuthStore().setAuth(ann);
  expect(page.getAuthStore()).toMatchObject(usual);

  // The same record without a session: Ann is the first to sign in and takes over its model.
  page = await startPage({ ...former, authEnvironmentKey: environmentKey });
  page.getAuthStore().setAuth(ann);
  expect(page.getAuthStore()).toMatchObject(former);
  page.getAuthStore().setCloudModelType('c');
  page.getAuthStore().setAuth(SESSION);
  expect(page.getAuthStore()).toMatchObject(usual);
  page.getAuthStore().setModelType('local');

  // Restarts from what was saved, to show that both users' choices outlive the page and a change
  // of user.
  page = await startPage(page.saved().state);
  page.getAuthStore().logout();
  page.getAuthStore().setAuth(ann);
  expect(page.getAuthStore()).toMatchObject({ ...former, cloud_model_type: 'c' });
  page.getAuthStore().setAuth(SESSION);
  expect(page.getAuthStore()).toMatchObject({ ...usual, modelType: 'local' });
});

test('the model in use is reported once for each change', async () => {
  const { getAuthStore, calls } = await startPage();
  const { setModelType, setHasModelConfigured } = getAuthStore();
  // "cloud" is already the type in use, so this must report nothing.
  setModelType('cloud');
  setModelType('codex_subscription');
  setHasModelConfigured(true);
  setHasModelConfigured(true);
  // The id is that of the Codex model, because the type had changed before the model was
  // configured.
  expect(calls).toEqual([
    ['model_type_changed', { from: 'cloud', to: 'codex_subscription' }],
    ['model_configured', { model_type: 'codex_subscription', model_id: 'gpt-5.5' }],
  ]);
});

test.each([
  [120.6, 100],
  [-3, 0],
  [42.5, 43],
])('a contrast of %s is kept as %s', async (given, kept) => {
  const { getAuthStore } = await startPage();
  getAuthStore().setThemeContrast(given);
  expect(getAuthStore().themeContrast).toBe(kept);
});
