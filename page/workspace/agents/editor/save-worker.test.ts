/*
 * Tests how workers are named and saved, against the real stores and a faked backend. `beforeEach`
 * empties the worker list and sets the default answers, which a test can replace midway. Most
 * checks save a worker first and then read it back from the store, since later saves and the form
 * functions take the stored worker as input.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { authStore } from '#page/foundation/account/auth-store.ts';
import type { OwnWorker, SelectedTool } from '#page/foundation/account/workers.ts';
import { i18n } from '#page/foundation/texts/translation.ts';
import { userMessage } from '#page/run-engine/chat/task/task.ts';
import { getProjectStore } from '#page/run-engine/projects/index.ts';
import { type Services, settle, startServices } from '#page/testing/services.ts';
import { findNameFault, saveWorker } from './save-worker.ts';
import { draftOf, formOf, lacksOwnModel } from './worker-form.ts';

const EMAIL = 'ann@example.test';
const EXA = { id: 0, key: 'EXA Search', name: 'EXA Search', description: '' };
const BOOK = { id: 4, key: 'address-book', name: 'address book', description: '' };
/**
 * One tool of each sort: a local one is saved by its toolkit, the other by the configuration of
 * its server.
 */
const TOOLS: SelectedTool[] = [
  { ...EXA, toolkit: 'exa_toolkit', isLocal: true },
  { ...BOOK, mcp_name: 'address book', isLocal: false },
];
/**
 * `other` is never chosen, so it must not turn up in a saved worker. 'address-book' is found by
 * the tool's key, as its `mcp_name` has a space instead of the hyphen.
 */
const SERVERS = { 'address-book': { command: 'book' }, other: { command: 'other' } };
const SCOUT = { name: 'Scout', description: 'Finds people', tools: TOOLS };

let services: Services;
/**
 * Reads the store anew at each call, so call it again after a save.
 */
const workers = () => authStore.getState().workerListData[EMAIL] ?? [];

beforeEach(() => {
  // `findServers` logs an error when the servers can't be read, which one test brings about on
  // purpose.
  vi.spyOn(console, 'error').mockImplementation(() => {});
  authStore.setState({ email: EMAIL, workerListData: {} });
  services = startServices({
    'GET /mcp/list': { mcpServers: SERVERS },
    'POST /task/{projectId}/add-agent': {},
  });
});
// The names test switches the language, which would otherwise carry over to the next test.
afterEach(() => i18n.changeLanguage('en-US'));

// Own workers are compared exactly after trimming, so 'scout' is free beside 'Scout'. Built-in
// names are compared by lower-case letters and digits alone, so 'multimodal agent' equals
// multi_modal_agent. They are reserved in English as well as in the current language. '調査' guards
// the letters of other scripts: if only Latin ones counted, it and '開発エージェント' would both shrink to
// nothing and be equal.
test.each([
  ['', 'workforce.worker-name-cannot-be-empty'],
  ['  ', 'workforce.worker-name-cannot-be-empty'],
  ['Scout', 'workforce.worker-name-already-exists'],
  ['Scout ', 'workforce.worker-name-already-exists'],
  ['developer_agent', 'workforce.worker-name-already-exists'],
  ['coordinator_agent', 'workforce.worker-name-already-exists'],
  ['Developer Agent', 'workforce.worker-name-already-exists'],
  ['multimodal agent', 'workforce.worker-name-already-exists'],
  ['Entwickler-Agent', 'workforce.worker-name-already-exists', 'de'],
  ['Developer Agent', 'workforce.worker-name-already-exists', 'de'],
  ['開発エージェント', 'workforce.worker-name-already-exists', 'ja'],
  ['調査', null, 'ja'],
  ['scout', null],
])('the name %j: %s', async (name, fault, language = 'en-US') => {
  const scout: OwnWorker = { agent_id: 'Scout', name: 'Scout', type: 'Scout' };
  // Must come before the check, which looks up the translated names when it runs.
  await i18n.changeLanguage(language);
  expect(findNameFault(name, [scout])).toBe(fault);
});

test('a worker has the chosen tools, and keeps its servers while the backend is down', async () => {
  await saveWorker(SCOUT);
  expect(workers()).toMatchObject([
    {
      type: 'Scout',
      tools: ['EXA Search', 'address book'],
      workerInfo: {
        tools: ['exa_toolkit'],
        mcp_tools: { mcpServers: { 'address-book': { command: 'book' } } },
      },
    },
  ]);

  // From here on the servers come from the worker passed as `edited`, not from the backend.
  services.answer('GET /mcp/list', () => new Response(null, { status: 503 }));
  await saveWorker({ ...SCOUT, name: 'Finder' }, workers()[0]);
  // The list still has one entry: the edited worker was replaced under its new name, not added.
  expect(workers()).toMatchObject([{ type: 'Finder' }]);
  const { mcpServers } = workers()[0]?.workerInfo?.mcp_tools ?? {};
  expect(Object.keys(mcpServers ?? {})).toEqual(['address-book']);
});

test('an edited worker keeps its model while that is not listed, until the user chooses another', async () => {
  await saveWorker({ ...SCOUT, providerId: 5 });
  const [scout] = workers();
  const config = { model_platform: 'openai', model_type: 'other' };
  const other = { value: 'other', label: 'Other', config, providerId: 6 };
  const lists = { quelix: [], custom: [other], local: [] };
  const form = formOf(scout);
  // Provider 5 is in none of the lists, so it can only come from the saved worker.
  expect(draftOf(form, lists, scout).providerId).toBe(5);
  const model = { platform: 'custom', value: 'other' } as const;
  expect(draftOf({ ...form, model }, lists, scout).providerId).toBe(6);
});

test('a worker that should have a model of the user can not be saved without one', async () => {
  await saveWorker({ ...SCOUT, providerId: 5 });
  const [scout] = workers();
  const config = { model_platform: 'openai', model_type: 'own' };
  const own = { value: '5', label: 'Own', config, providerId: 5 };
  const lists = { quelix: [], custom: [own], local: [] };
  // The same lists without the worker's model. The third argument of `lacksOwnModel` then decides
  // whether its absence counts.
  const none = { ...lists, custom: [] };
  const form = formOf(scout);
  expect(lacksOwnModel(form, lists, true, scout)).toBe(false);
  // Its model may still be listed.
  expect(lacksOwnModel(form, none, false, scout)).toBe(false);
  // The user has deleted it since.
  expect(lacksOwnModel(form, none, true, scout)).toBe(true);
  // No local model is chosen or listed, so the form lacks one until the switch for an own model is
  // off.
  const local = { ...form, model: { platform: 'local' } as const };
  expect(lacksOwnModel(local, lists, true, scout)).toBe(true);
  expect(lacksOwnModel({ ...local, hasOwnModel: false }, lists, true, scout)).toBe(false);
});

test('only a task that has begun is told about a new worker', async () => {
  getProjectStore().createProject({ id: 'tea', name: 'Tea' });
  // The task starts without messages, so saving Scout sends nothing.
  const chat = getProjectStore().appendInitChatStore('tea', 'task')?.chatStore.getState();
  await saveWorker(SCOUT);
  chat?.updateTask('task', { messages: [userMessage('Compare teas')] });
  await saveWorker({ ...SCOUT, name: 'Finder' });
  // `workers()[1]` is Finder. This save is an edit, and edits are not announced.
  await saveWorker({ ...SCOUT, name: 'Seeker' }, workers()[1]);
  // `saveWorker` doesn't wait for the announcement, so the requests need time to arrive.
  await settle();
  const told = services.asked.filter(({ name }) => name === 'POST /task/tea/add-agent');
  expect(told.map(({ body }) => body?.name)).toEqual(['Finder']);
});
