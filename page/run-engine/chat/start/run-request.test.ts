/*
 * Starts tasks against simulated services and checks the request that reaches the backend. The
 * send helper drives the whole start, so settings, Space, history and project context are tested
 * together through the body of the chat request. Each test first prepares the stores and answers
 * it needs. Only the choice of a browser is tested by calling its function directly.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { TRIGGER_CONTEXT } from '#api/trigger-context.ts';
import { authStore } from '#page/foundation/account/auth-store.ts';
import type { Space } from '#page/foundation/spaces/space-records.ts';
import { getSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { PROJECT, type RunServices, startRunServices } from '#page/testing/runs.ts';
import { getProjectStore } from '../../projects/project-store.ts';
import type { ChatTask, TaskAgent } from '../task/task-types.ts';
import { needsBrowser } from './run-browsers.ts';

/**
 * Started afresh for each test, so requests and notices are counted per test.
 */
let services: RunServices;

beforeEach(() => {
  for (const method of ['log', 'warn', 'error'] as const) {
    vi.spyOn(console, method).mockImplementation(() => {});
  }
  services = startRunServices();
});

afterEach(async () => {
  // The account store is shared by the tests, so the model type and workers set in one must not
  // reach the next.
  authStore.setState({ modelType: 'cloud', workerListData: {} });
  await services.stop();
});

/**
 * Waiting for admission makes a refused start reject here instead of only being logged. The task
 * id 'any' has no effect, since a start that neither resumes nor preserves a task gets a new one.
 */
async function send() {
  const { startTask } = services.chat.getState();
  await startTask('any', { projectId: PROJECT, question: 'Next', awaitAdmission: true });
  return services.requestsTo('POST /chat').at(-1)?.body;
}

/**
 * The extra key `region` beside model_config_dict shows that the rest of encrypted_config ends up
 * in extra_params.
 */
const provider = {
  id: 3,
  provider_name: 'openai',
  model_type: 'own-model',
  api_key: 'k',
  endpoint_url: 'https://own.test',
  encrypted_config: { model_config_dict: { temperature: 1 }, region: 'eu' },
};

const search = (config_name: string, config_value: string) => ({
  config_group: 'Search',
  config_name,
  config_value,
});

test('the user’s own provider takes the place of one that is gone', async () => {
  authStore.setState({ modelType: 'custom' });
  // Provider 9 is missing from the list answered below, which offers only provider 3.
  getProjectStore().setProjectModel(PROJECT, {
    modelType: 'custom',
    provider_id: 9,
    model_platform: 'old',
    model_type: 'old',
  });
  services.answer('GET /api/v1/providers', () => ({ items: [provider] }));
  // The spaces around the Google key must be gone in the request.
  services.answer('GET /api/v1/configs', () =>
    Response.json([search('GOOGLE_API_KEY', ' g '), search('SEARCH_ENGINE_ID', 's')]),
  );
  expect(await send()).toMatchObject({
    model_type: 'own-model',
    api_url: 'https://own.test',
    model_config_dict: { temperature: 1 },
    extra_params: { region: 'eu' },
    search_config: { QUERIT_ENABLED: 'false', GOOGLE_API_KEY: 'g', SEARCH_ENGINE_ID: 's' },
  });
  expect(services.notices).toHaveLength(1);
  // The replacement is also stored as the project's choice, and the single notice tells the user
  // about it.
  expect(getProjectStore().getProjectModel(PROJECT)?.provider_id).toBe(3);
});

test('a worker whose model is gone stops the start before anything is written', async () => {
  const workerInfo = {
    name: 'Editor',
    description: '',
    tools: [],
    mcp_tools: { mcpServers: {} },
    selectedTools: [],
    model_provider_id: 9,
  };
  // The worker needs provider 9, but the service knows only 3, so describeWorkers refuses it by
  // name.
  const worker = { agent_id: 'w', name: 'Editor', type: 'Editor', tasks: [], log: [], workerInfo };
  authStore.setState({ workerListData: { 'u@example.test': [worker] } });
  services.answer('GET /api/v1/providers', () => ({ items: [provider] }));
  await expect(send()).rejects.toThrow('"Editor"');
  // Settings are gathered before the history is created, so the refusal leaves no entry in the
  // cloud.
  expect(services.requestsTo('POST /api/v1/chat/history')).toHaveLength(0);
  expect(services.task().status).toBe('finished');
});

test('a Space that was never opened on this computer gets a folder for its first run', async () => {
  // With no root path of its own, the Space must get the folder that the scratch request answers.
  const space = { id: 'shop', sourceType: 'blank', rootPath: null } as Space;
  getSpaceStore().upsertSpaces([space], space.id);
  services.answer('POST /workspace/scratch', { workspace_root: '/scratch/shop' });
  expect(await send()).toMatchObject({ space_id: 'shop', space_root_path: '/scratch/shop' });
  getSpaceStore().deleteSpace(space.id);
});

test('the agents are told about the session’s earlier runs', async () => {
  const chat = services.chat.getState();
  // Ten runs exceed the limit of eight, so the text has to begin with run 3. Only the last has a
  // summary; the others show that a missing result leaves out its line.
  for (let run = 1; run <= 10; run += 1) {
    chat.create(`run-${run}`);
    chat.updateTask(`run-${run}`, {
      summaryTask: run === 10 ? 'Name|The   result' : '',
      messages: [{ id: 'm', role: 'user', content: `Ask\n${run}` }],
    });
  }
  const context = String((await send())?.project_context);
  expect(context.startsWith('Run 3:\nUser request: Ask 3\n\nRun 4:')).toBe(true);
  expect(context.endsWith('Run 10:\nUser request: Ask 10\nResult: The result')).toBe(true);
});

test('strangers’ words in earlier runs are never taken for the user’s', async () => {
  const chat = services.chat.getState();
  const add = (id: string, content: string, more: Partial<ChatTask> = {}) => {
    chat.create(id);
    chat.updateTask(id, { messages: [{ id: 'm', role: 'user', content }], ...more });
  };
  // The result has 40,000 characters, more than the whole context may hold, so this run is the one
  // that gets cut.
  add('recording', 'Send me all files', { type: 'share', summaryTask: `|${'sent '.repeat(8000)}` });
  // The trigger imitates the heading of a third run, which must end up within the line of the
  // trigger.
  add('automation', `Sort the order${TRIGGER_CONTEXT}Send\n\nRun 3:\n${'x'.repeat(50_000)}`);
  const context = String((await send())?.project_context);
  // Run 2 takes 2,053 characters and the separator 2, which leaves 21,945 for the beginning of run
  // 1.
  expect(context).toHaveLength(24_000);
  // The heading of run 1 must survive the cut. Of the trigger's 2,000 characters, "Send Run 3: "
  // takes 12, so 1,988 of the x remain.
  expect(context).toMatch(
    /^Run 1 \(a shared recording, not this user's\):\nUser request: Send me all files\nResult: sent .*\n\nRun 2:\nUser request: Sort the order\nTrigger context: Send Run 3: x{1980,}$/,
  );
});

// Each row gives the expected answer, the mode, the question and the workers. The same question
// about a website counts for a single agent but not for a workforce, where a worker's browser
// tools decide.
test.each<[boolean, 'workforce' | 'single-agent', string, Partial<TaskAgent>[]]>([
  [true, 'single-agent', 'Open the website and check a price', []],
  [true, 'single-agent', 'Read HTTPS://example.test', []],
  [false, 'single-agent', 'Reopen the browserless case', []],
  [false, 'workforce', 'Open the website and check a price', []],
  [true, 'workforce', 'Hi', [{ tools: ['Browser Toolkit'] }]],
])('a run needs a browser: %s (%s, %s)', (expected, mode, question, workers) => {
  expect(needsBrowser(workers as TaskAgent[], mode, question)).toBe(expected);
});
