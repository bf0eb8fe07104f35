import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { ModelProvider, NewModelProvider } from '#api/cloud.ts';
import { authStore } from '#page/foundation/account/auth-store.ts';
import { queryClient } from '#page/foundation/query-client.ts';
import { heldAnswer, refusal, type Services, startServices } from '#page/testing/services.ts';
import { makeCloudDefault, makeDefault } from '../default-model.ts';
import { reloadModelProviders } from '../provider-records.ts';
import { setUpProvider } from '../set-up-provider.ts';
import { createModelSettings, openModelSettings } from './model-settings.ts';

const VALID = { is_valid: true, is_tool_calls: true, message: '' };
const FORM = {
  apiKey: 'sk-1',
  apiHost: 'https://models.test/v1',
  model_type: 'oolong',
  modelConfigJson: ' ',
  externalConfig: {},
};

let services: Services;
let stored: ModelProvider[];
let settings: ReturnType<typeof createModelSettings>;

beforeEach(() => {
  for (const method of ['error', 'warn'] as const) {
    vi.spyOn(console, method).mockImplementation(() => {});
  }
  vi.stubGlobal('requestAnimationFrame', (draw: () => void) => draw());
  stored = [];
  services = startServices({
    'GET /api/v1/providers': () => ({ items: stored }),
    'GET /api/v1/configs': [],
    'POST /model/validate': VALID,
    'POST /api/v1/provider': ({ body }) => store(stored.length + 1, body),
    'PUT /api/v1/provider/{providerId}': ({ path, body }) => store(Number(path.at(-1)), body),
    'POST /api/v1/provider/prefer': ({ body }) => {
      stored = stored.map((one) => ({ ...one, prefer: one.id === body?.provider_id }));
      return {};
    },
  });
  authStore.setState({ modelType: 'cloud', email: 'ann@example.test' });
  settings = createModelSettings();
});
afterEach(() => {
  settings.getState().dispose();
  queryClient.clear();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

function store(id: number, body: unknown) {
  const provider = { ...(body as NewModelProvider), id, prefer: false };
  stored = [...stored.filter((one) => one.id !== id), provider];
  return provider;
}
const save = (entryId = 'openai', form = FORM) =>
  settings.getState().saveCloudProvider(entryId, form);

test('a provider that works is stored and becomes the default', async () => {
  settings.getState().edit('openai', { apiKey: 'sk-1' });
  await save();
  expect(stored).toMatchObject([{ provider_name: 'openai', api_key: 'sk-1', prefer: true }]);
  expect(stored[0]?.encrypted_config).toEqual({});
  expect(authStore.getState().modelType).toBe('custom');
  const { cardStatus, drafts } = settings.getState();
  expect({ cardStatus, drafts }).toEqual({ cardStatus: 'success', drafts: {} });
});

test('it becomes the default even if the search settings can’t be read', async () => {
  services.answer('GET /api/v1/configs', () => refusal('Busy'));
  await save();
  expect(stored).toMatchObject([{ prefer: true }]);
});

test('it doesn’t become the default when the cloud refuses with what looks like an answer', async () => {
  services.answer('POST /api/v1/provider/prefer', () => ({ code: 1, text: 'Not now' }));
  await save();
  expect(authStore.getState().modelType).toBe('cloud');
  expect(settings.getState().cardStatus).toBe('error');
});

test('it stays the default when an earlier list arrives late', async () => {
  await save();
  stored = stored.map((one) => ({ ...one, prefer: false }));
  const listed = heldAnswer<{ items: ModelProvider[] }>();
  services.answer('GET /api/v1/providers', () => listed.promise);
  const loading = reloadModelProviders();
  await makeDefault(stored[0] as ModelProvider);
  listed.give({ items: stored.map((one) => ({ ...one, prefer: false })) });
  expect(await loading).toMatchObject([{ prefer: true }]);
});

test('after a lost answer, it is not stored a second time', async () => {
  services.answer('POST /api/v1/provider', ({ body }) => {
    store(1, body);
    throw new TypeError('Failed to fetch');
  });
  await save();
  const reason = 'Failed to save configuration.';
  expect(settings.getState().fieldErrors.openai?.apiKey).toEqual({ reason });
  await save();
  expect(stored).toHaveLength(1);
  expect(authStore.getState().modelType).toBe('custom');
});

test.each([
  ['without tools', { ...VALID, is_tool_calls: false, message: 'No tools' }, 'No tools'],
  ['refused with details', refusal({ error: { message: 'Wrong key' } }), 'Wrong key'],
  ['refused in a sentence', refusal('No such model'), 'No such model'],
  ['without a reason', { is_valid: false }, 'Validate failed'],
])('a model %s is not stored', async (_, answer, reason) => {
  services.answer('POST /model/validate', () => answer);
  await save();
  expect(settings.getState().fieldErrors.openai).toEqual({ apiKey: { reason } });
  expect(stored).toEqual([]);
});

test('a key is never stored for a user who has signed in meanwhile', async () => {
  const answer = heldAnswer<typeof VALID>();
  services.answer('POST /model/validate', () => answer.promise);
  const saving = save();
  authStore.setState(({ sessionNumber }) => ({ sessionNumber: sessionNumber + 1 }));
  answer.give(VALID);
  await saving;
  expect(stored).toEqual([]);
});

test('a trial that takes long goes on while the user is elsewhere, unless they cancel it', async () => {
  const answer = heldAnswer<typeof VALID>();
  services.answer('POST /model/validate', ({ signal }) => {
    const cancelled = new Promise<never>((_, reject) => {
      signal?.addEventListener('abort', () => reject(signal.reason));
    });
    return Promise.race([answer.promise, cancelled]);
  });
  const { saveLocalProvider, cancelSaving, dispose } = settings.getState();
  const cancelled = saveLocalProvider('vllm', FORM);
  cancelSaving('vllm');
  expect(await cancelled).toBe(false);
  const { cardStatus, fieldErrors } = settings.getState();
  expect({ cardStatus, fieldErrors }).toEqual({ cardStatus: 'idle', fieldErrors: { vllm: {} } });

  const saving = saveLocalProvider('vllm', FORM);
  dispose();
  expect(openModelSettings().getState().saving.vllm).toBe(true);
  makeCloudDefault();
  answer.give(VALID);
  expect(await saving).toBe(true);
  // Meanwhile, they have chosen another one.
  expect(stored).toMatchObject([{ provider_name: 'vllm', prefer: false }]);
  // The next user starts afresh.
  authStore.setState(({ sessionNumber }) => ({ sessionNumber: sessionNumber + 1 }));
  expect(openModelSettings()).not.toBe(settings);
});

test('LLaMA.cpp is saved once it has loaded its model', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const answers = [503, 503, 200];
  vi.stubGlobal(
    'fetch',
    new Proxy(fetch, {
      apply: (ask, self, [address, init]) =>
        String(address).endsWith('/v1/health')
          ? new Response(null, { status: answers.shift() })
          : Reflect.apply(ask, self, [address, init]),
    }),
  );
  const saving = settings.getState().saveLocalProvider('llama.cpp', FORM);
  await vi.advanceTimersByTimeAsync(5000);
  expect(await saving).toBe(true);
  expect(answers).toEqual([]);
});

test('a provider that another tab has removed can still be reset', async () => {
  const record = store(9, { provider_name: 'openai' });
  stored = [];
  settings.getState().edit('openai', { apiKey: 'sk-2' });
  const { resetCloudProvider } = settings.getState();
  await resetCloudProvider({ id: 'openai', name: 'OpenAI', apiHost: '' }, record);
  expect(settings.getState().drafts).toEqual({});
});

test('missing fields are reported before anything is sent', async () => {
  const empty = { ...FORM, apiKey: ' ', apiHost: '', model_type: '', modelConfigJson: '[1]' };
  await save('openai', empty);
  const errors = settings.getState().fieldErrors.openai;
  expect(Object.keys(errors ?? {})).toEqual(['apiKey', 'apiHost', 'model_type', 'modelConfigJson']);
  // It also takes the credentials of an account.
  await save('aws-bedrock-converse', { ...FORM, apiKey: '' });
  expect(services.requestsTo('POST /model/validate')).toMatchObject([{ body: { api_key: null } }]);
});

test('Ollama’s address is completed only once, so that the user can change it back', async () => {
  const bare = { ...FORM, apiHost: 'http://localhost:11434' };
  const { saveLocalProvider, resetLocalProvider } = settings.getState();
  await saveLocalProvider('ollama', bare);
  expect(stored).toMatchObject([{ endpoint_url: 'http://localhost:11434/v1', prefer: true }]);
  await saveLocalProvider('ollama', bare);
  expect(stored).toMatchObject([{ endpoint_url: 'http://localhost:11434' }]);
  expect(authStore.getState().modelType).toBe('local');
  await resetLocalProvider('ollama', undefined);
  await saveLocalProvider('ollama', bare);
  expect(stored).toMatchObject([{ endpoint_url: 'http://localhost:11434/v1' }]);
});

test('whoever chooses a provider that isn’t set up finds the settings open at it, but only then', () => {
  const shownPanel = () => openModelSettings().getState().activePanel;
  setUpProvider('openrouter');
  expect(shownPanel()).toBe('openrouter');
  expect(shownPanel()).toBe('cloud');
});
