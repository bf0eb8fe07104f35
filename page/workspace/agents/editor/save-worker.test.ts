import { beforeEach, expect, test, vi } from 'vitest';
import { authStore } from '#page/foundation/account/auth-store.ts';
import type { OwnWorker, SelectedTool } from '#page/foundation/account/workers.ts';
import { userMessage } from '#page/run-engine/chat/task/task.ts';
import { getProjectStore } from '#page/run-engine/projects/index.ts';
import { type Services, settle, startServices } from '#page/testing/services.ts';
import { findNameFault, saveWorker } from './save-worker.ts';

const EMAIL = 'ann@example.test';
const EXA = { id: 0, key: 'EXA Search', name: 'EXA Search', description: '' };
const BOOK = { id: 4, key: 'address-book', name: 'address book', description: '' };
const TOOLS: SelectedTool[] = [
  { ...EXA, toolkit: 'exa_toolkit', isLocal: true },
  { ...BOOK, mcp_name: 'address book', isLocal: false },
];
const SERVERS = { 'address-book': { command: 'book' }, other: { command: 'other' } };
const SCOUT = { name: 'Scout', description: 'Finds people', tools: TOOLS };

let services: Services;
const workers = () => authStore.getState().workerListData[EMAIL] ?? [];

beforeEach(() => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  authStore.setState({ email: EMAIL, workerListData: {} });
  services = startServices({
    'GET /mcp/list': { mcpServers: SERVERS },
    'POST /task/{projectId}/add-agent': {},
  });
});

test.each([
  ['', 'workforce.worker-name-cannot-be-empty'],
  ['  ', 'workforce.worker-name-cannot-be-empty'],
  ['Scout', 'workforce.worker-name-already-exists'],
  ['Scout ', 'workforce.worker-name-already-exists'],
  ['developer_agent', 'workforce.worker-name-already-exists'],
  ['coordinator_agent', 'workforce.worker-name-already-exists'],
  ['scout', null],
])('the name %j: %s', (name, fault) => {
  const scout: OwnWorker = { agent_id: 'Scout', name: 'Scout', type: 'Scout' };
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

  services.answer('GET /mcp/list', () => new Response(null, { status: 503 }));
  await saveWorker({ ...SCOUT, name: 'Finder' }, workers()[0]);
  expect(workers()).toMatchObject([{ type: 'Finder' }]);
  const { mcpServers } = workers()[0]?.workerInfo?.mcp_tools ?? {};
  expect(Object.keys(mcpServers ?? {})).toEqual(['address-book']);
});

test('only a task that has begun is told about a new worker', async () => {
  getProjectStore().createProject({ id: 'tea', name: 'Tea' });
  const chat = getProjectStore().appendInitChatStore('tea', 'task')?.chatStore.getState();
  await saveWorker(SCOUT);
  chat?.updateTask('task', { messages: [userMessage('Compare teas')] });
  await saveWorker({ ...SCOUT, name: 'Finder' });
  await saveWorker({ ...SCOUT, name: 'Seeker' }, workers()[1]);
  await settle();
  const told = services.asked.filter(({ name }) => name === 'POST /task/tea/add-agent');
  expect(told.map(({ body }) => body?.name)).toEqual(['Finder']);
});
