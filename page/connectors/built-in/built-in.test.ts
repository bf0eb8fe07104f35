/*
 * Tests the built-in connectors against a simulated cloud and desktop host: how the list is built,
 * how values are saved and removed, and how a sign-in link is accepted. The handlers in beforeEach
 * keep the cloud's entries in an array, and the host stub keeps the agents' values in a map, so
 * the tests can compare both sides after each action. Single tests replace a handler to simulate a
 * refusal, a lost answer or a logout. Sign-in links are simulated by calling the collected
 * listeners through open.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ConfigEntry } from '#api/cloud.ts';
import { authStore } from '#page/foundation/account/auth-store.ts';
import { queryClient } from '#page/foundation/query-client.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { memoryStorage } from '#page/testing/memory-storage.ts';
import { refusal, type Services, settle, startServices } from '#page/testing/services.ts';

type Listener = (event: object, authorization: { provider: string; code: string }) => void;

const listeners: Listener[] = [];
const environment = new Map<string, string>();
/** The page looks for its host when it is loaded. */
vi.hoisted(() => {
  // The hoisted block runs before the constants above are initialised. That works because the
  // stubs touch them only when they are called.
  vi.stubGlobal('desktopApi', {
    envWrite: async (_: string, { key, value }: { key: string; value: string }) =>
      environment.set(key, value),
    envRemove: async (_: string, key: string) => environment.delete(key),
    openExternal: async () => ({ success: true }),
  });
  vi.stubGlobal('desktopIpc', {
    on: (_: string, listener: Listener) => listeners.push(listener),
  });
});

/**
 * Loaded dynamically at this point, so that a stub called during loading already finds listeners
 * and environment. Static imports would run before both exist.
 */
const { buildBuiltInConnectors, isInstalled } = await import('./built-in-connectors.ts');
const { saveEnvAndConfig } = await import('./config-entries.ts');
const { installBuiltInConnector, uninstallBuiltInConnector } = await import('./install.ts');
const { signInToBuiltInConnector } = await import('./sign-in.ts');

const SLACK = { key: 'Slack', name: 'Slack', env_vars: ['SLACK_TOKEN'], desc: '' };
let services: Services;
let entries: ConfigEntry[];

beforeEach(() => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  authStore.setState({ email: 'ann@example.test', token: 't', sessionNumber: 1 });
  vi.stubGlobal('sessionStorage', memoryStorage());
  environment.clear();
  entries = [{ id: 1, config_group: 'Other', config_name: 'TAKEN', config_value: 'old' }];
  services = startServices({
    'GET /api/v1/configs': () => Response.json(entries),
    'POST /api/v1/configs': ({ body }) => {
      // Ids follow the length of the list: with the one initial entry, the first value saved gets
      // 2 and the next one 3.
      const entry = { id: entries.length + 1, ...body } as ConfigEntry;
      entries = [...entries, entry];
      return entry;
    },
    'PUT /api/v1/configs/{configId}': ({ path, body }) => {
      const id = Number(path.split('/').at(-1));
      entries = entries.map((entry) => (entry.id === id ? { ...entry, ...body } : entry));
      return {};
    },
    'DELETE /api/v1/configs/{configId}': ({ path }) => {
      entries = entries.filter(({ id }) => id !== Number(path.split('/').at(-1)));
      return {};
    },
    'POST /api/v1/oauth/{provider}/token': ({ body }) => ({ access_token: `for ${body?.code}` }),
  });
});
// Otherwise a test could be given entries cached by the one before it.
afterEach(() => queryClient.clear());

test('the list always has the web search, and nothing that can’t be connected', () => {
  const names = (catalogue: unknown) =>
    buildBuiltInConnectors(catalogue, translate).map(({ name }) => name);
  // A missing web search is put in front, while one that the catalogue contains keeps its place,
  // as the next line shows.
  expect(names({ Notion: {}, RAG: {}, Github: {} })).toEqual(['Web search', 'Notion']);
  expect(names({ Notion: {}, Search: { env_vars: [] } })).toEqual(['Notion', 'Web search']);
  expect(names(null)).toEqual(['Web search']);
});

// Notion counts as set up by any entry of its group, even an empty one. The other two need the
// value that signing in yields, and it must not be empty.
test.each([
  ['Notion', 'notion', 'ANY', '', true],
  ['Google Calendar', 'google calendar', 'GOOGLE_REFRESH_TOKEN', '', false],
  ['Google Calendar', 'google calendar', 'GOOGLE_REFRESH_TOKEN', 'exists', true],
  ['LinkedIn', 'linkedin', 'OTHER', 'x', false],
])('%s is set up by %s %s=%s: %s', (key, config_group, config_name, config_value, is) => {
  expect(isInstalled(key, [{ id: 1, config_group, config_name, config_value }])).toBe(is);
});

test('a value is stored once under its name, even if another page creates it first', async () => {
  // The name already exists in another group. The entry is changed in place and keeps its id, so
  // no second one appears.
  await saveEnvAndConfig('Slack', 'TAKEN', 'new');
  expect(entries).toEqual([
    { id: 1, config_group: 'Slack', config_name: 'TAKEN', config_value: 'new' },
  ]);
  // Another page stores the name just before this request, which is then refused. The existing
  // entry has to be found and overwritten.
  services.answer('POST /api/v1/configs', ({ body }) => {
    entries.push({ id: 9, ...body, config_value: 'theirs' } as ConfigEntry);
    return refusal('SLACK_TOKEN already exists', 409);
  });
  await saveEnvAndConfig('Slack', 'SLACK_TOKEN', 'ours');
  expect(entries.at(-1)).toMatchObject({ id: 9, config_value: 'ours' });

  // The cloud stores the entry but the answer never arrives. The third entry must not be followed
  // by a duplicate.
  services.answer('POST /api/v1/configs', ({ body }) => {
    entries.push({ id: 10, ...body } as ConfigEntry);
    throw new TypeError('Failed to fetch');
  });
  await saveEnvAndConfig('Exa', 'EXA_API_KEY', 'only the answer was lost');
  expect(entries).toHaveLength(3);

  // When the cloud refuses the change, the agents' value has to stay at 'ours', so that both sides
  // still agree.
  services.answer('PUT /api/v1/configs/{configId}', () => refusal('Busy'));
  await expect(saveEnvAndConfig('Slack', 'SLACK_TOKEN', 'lost')).rejects.toThrow('Busy');
  expect(environment.get('SLACK_TOKEN')).toBe('ours');
});

test('the values of a user who logs out meanwhile don’t reach the next one', async () => {
  const store = services.replyTo('POST /api/v1/configs');
  // Logs out while the first value is being stored. ONE still gets through, but TWO must not be
  // sent.
  services.answer('POST /api/v1/configs', (sent) => {
    authStore.getState().logout();
    return store(sent) as never;
  });
  const values = { ONE: '1', TWO: '2' };
  await expect(installBuiltInConnector(SLACK, values)).rejects.toThrow();
  expect(entries.map(({ config_name }) => config_name)).toEqual(['TAKEN', 'ONE']);
});

test('a connector that can’t be removed completely stays listed, and the error is thrown', async () => {
  const worker = { agent_id: 'w', name: 'W', type: 'W', tools: ['Slack'] };
  authStore.setState({ workerListData: { 'ann@example.test': [worker] } });
  await saveEnvAndConfig('Slack', 'ONE', '1');
  await saveEnvAndConfig('Slack', 'TWO', '2');
  // Id 2 belongs to ONE, so TWO is removed while ONE stays in both places. The worker that uses
  // Slack has to stay as well.
  services.answer('DELETE /api/v1/configs/2', () => refusal('Busy'));
  await expect(uninstallBuiltInConnector(SLACK)).rejects.toThrow('Busy');
  expect(entries.map(({ config_name }) => config_name)).toEqual(['TAKEN', 'ONE']);
  expect([...environment.keys()]).toEqual(['ONE']);
  expect(authStore.getState().workerListData['ann@example.test']).toHaveLength(1);
});

/** Returns what the agents then have for it. */
async function open(code: string): Promise<string | undefined> {
  // The provider arrives in capitals although the key is 'Slack', so the match must not depend on
  // case.
  for (const listener of listeners) listener({}, { provider: 'SLACK', code });
  await settle();
  return environment.get('SLACK_TOKEN');
}

test('a link connects an account only once, and only for the user who started the sign-in here', async () => {
  // A sign-in for another connector is pending, so a link for Slack has to be ignored.
  await signInToBuiltInConnector({ ...SLACK, key: 'Other' });
  expect(await open('unasked')).toBeUndefined();

  await signInToBuiltInConnector(SLACK);
  expect(await open('mine')).toBe('for mine');
  // The first link has used up the sign-in, so a second one changes nothing.
  expect(await open('stranger’s')).toBe('for mine');

  await signInToBuiltInConnector(SLACK);
  authStore.setState({ email: 'bob@example.test' });
  expect(await open('of the last user')).toBe('for mine');

  authStore.setState({ email: 'ann@example.test' });
  await signInToBuiltInConnector(SLACK);
  // One millisecond past ten minutes, the pending sign-in no longer counts.
  vi.setSystemTime(Date.now() + 10 * 60_000 + 1);
  expect(await open('late')).toBe('for mine');
  vi.useRealTimers();
});

test('a reload does not lose the sign-in that the user goes through in the browser', async () => {
  await signInToBuiltInConnector(SLACK);
  // Drops the listeners of the old module instances. The stubbed sessionStorage stays, just as the
  // real one outlives a reload.
  listeners.length = 0;
  vi.resetModules();
  // The fresh modules use a new auth store, so the user has to be set there and not in the one
  // imported above.
  const reloaded = await import('#page/foundation/account/auth-store.ts');
  reloaded.authStore.setState({ email: 'ann@example.test', token: 't' });
  const { listenForSignIns } = await import('./sign-in.ts');
  listenForSignIns();
  expect(await open('mine')).toBe('for mine');
});
