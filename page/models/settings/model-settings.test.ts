/*
 * Runs the settings store's actions against services kept in memory, and checks what ends up
 * stored, which model is the default and what the store reports. The fake services read and write
 * `stored`, so a test can change it to play another tab or a lost answer. Answers that are held
 * back until the test gives them fix the order in which overlapping saves, resets and choices
 * finish. Each test starts with no providers, the cloud model as the default and a new store.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { ModelProvider, NewModelProvider } from '#api/cloud.ts';
import { authStore } from '#page/foundation/account/auth-store.ts';
import { queryClient } from '#page/foundation/query-client.ts';
import {
  heldAnswer,
  refusal,
  type Services,
  settle,
  startServices,
} from '#page/testing/services.ts';
import { LOCAL_MODEL_PLATFORMS, type LocalModelPlatform } from '../catalogue/local-platforms.ts';
import { CLOUD_MODEL_PROVIDERS, type CloudProviderEntry } from '../catalogue/providers.ts';
import { makeCloudDefault, makeDefault } from '../default-model.ts';
import { reloadModelProviders } from '../provider-records.ts';
import { setUpProvider } from '../set-up-provider.ts';
import { createModelSettings, openModelSettings } from './model-settings.ts';

/**
 * Both flags count: a model that is valid but can't call tools is turned down, as a test below
 * shows.
 */
const VALID = { is_valid: true, is_tool_calls: true, message: '' };
/**
 * The blank `modelConfigJson` is allowed and is stored as an empty `encrypted_config`.
 */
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
  // Runs the callback at once, so nothing that waits for a frame is left over when a test looks at
  // the result.
  vi.stubGlobal('requestAnimationFrame', (draw: () => void) => draw());
  stored = [];
  services = startServices({
    'GET /api/v1/providers': () => ({ items: stored }),
    'GET /api/v1/configs': [],
    'POST /model/validate': VALID,
    'POST /api/v1/provider': ({ body }) => store(stored.length + 1, body),
    'PUT /api/v1/provider/{providerId}': ({ path, body }) => store(Number(path.at(-1)), body),
    'POST /api/v1/provider/prefer': ({ body }) => {
      // At most one record is preferred afterwards, since the flag is set anew on all of them.
      stored = stored.map((one) => ({ ...one, prefer: one.id === body?.provider_id }));
      return {};
    },
  });
  // Starting from 'cloud' makes a change of default visible: it turns to 'custom' or 'local'.
  authStore.setState({ modelType: 'cloud', email: 'ann@example.test' });
  settings = createModelSettings();
});
afterEach(() => {
  settings.getState().dispose();
  queryClient.clear();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

/**
 * Replaces the record with the same id, or adds one, and puts it last. It is never preferred at
 * first, so a test that finds `prefer: true` has seen the separate request for it succeed.
 */
function store(id: number, body: unknown) {
  const provider = { ...(body as NewModelProvider), id, prefer: false };
  stored = [...stored.filter((one) => one.id !== id), provider];
  return provider;
}
/**
 * Editing comes first because saving takes over only the fields that have a draft. Here, that is
 * the whole form.
 */
function save(entryId = 'openai', form = FORM): Promise<boolean> {
  const entry = CLOUD_MODEL_PROVIDERS.find(({ id }) => id === entryId) as CloudProviderEntry;
  settings.getState().edit(entryId, form);
  return settings.getState().saveCloudProvider(entry, form);
}
function saveLocal(platformId: string, form = FORM): Promise<boolean> {
  const platform = LOCAL_MODEL_PLATFORMS.find(({ id }) => id === platformId) as LocalModelPlatform;
  settings.getState().edit(platformId, form);
  return settings.getState().saveLocalProvider(platform, form);
}

test('a provider that works is stored and becomes the default', async () => {
  await save();
  expect(stored).toMatchObject([{ provider_name: 'openai', api_key: 'sk-1', prefer: true }]);
  expect(stored[0]?.encrypted_config).toEqual({});
  expect(authStore.getState().modelType).toBe('custom');
  const { cardStatus, drafts } = settings.getState();
  // Saving also drops the drafts, so the form goes back to what is stored.
  expect({ cardStatus, drafts }).toEqual({ cardStatus: 'success', drafts: {} });
});

test('it becomes the default even if the search settings can’t be read', async () => {
  services.answer('GET /api/v1/configs', () => refusal('Busy'));
  await save();
  expect(stored).toMatchObject([{ prefer: true }]);
});

test('it doesn’t become the default when the cloud refuses with what looks like an answer', async () => {
  // The refusal is an ordinary body with a `code` other than 0, so the request itself doesn't
  // fail. The provider is stored by then, but the default has to stay as it was.
  services.answer('POST /api/v1/provider/prefer', () => ({ code: 1, text: 'Not now' }));
  await save();
  expect(authStore.getState().modelType).toBe('cloud');
  expect(settings.getState().cardStatus).toBe('error');
});

test('it stays the default when an earlier list arrives late', async () => {
  await save();
  // Takes the preference away again, so that `makeDefault` below has something to change.
  stored = stored.map((one) => ({ ...one, prefer: false }));
  const listed = heldAnswer<{ items: ModelProvider[] }>();
  services.answer('GET /api/v1/providers', () => listed.promise);
  // The list is asked for before the choice and answered after it, with the old flags. The choice
  // has to be laid over that answer.
  const loading = reloadModelProviders();
  await makeDefault(stored[0] as ModelProvider);
  listed.give({ items: stored.map((one) => ({ ...one, prefer: false })) });
  expect(await loading).toMatchObject([{ prefer: true }]);
});

test('a provider of which only the answer was lost is saved all the same', async () => {
  // The record is stored before the request fails the way `fetch` does when the connection breaks.
  // Saving therefore has to find out that it is there instead of reporting a failure.
  services.answer('POST /api/v1/provider', ({ body }) => {
    store(1, body);
    throw new TypeError('Failed to fetch');
  });
  expect(await save()).toBe(true);
  expect(stored).toMatchObject([{ api_key: 'sk-1', prefer: true }]);
});

test('saving changes only what the user has changed', async () => {
  await save();
  const record = { ...(stored[0] as ModelProvider), endpoint_url: '', api_key: 'sk-2' };
  // Another tab has changed the key; the address is where another version keeps it.
  stored = [Object.assign(record, { api_url: 'https://own.test' })];
  // Only the model has a draft. The form passed below still says 'sk-1', but the stored 'sk-2' has
  // to survive, and the address is taken from `api_url` because `endpoint_url` is empty.
  settings.getState().edit('openai', { model_type: 'assam' });
  const [entry] = CLOUD_MODEL_PROVIDERS.filter(({ id }) => id === 'openai');
  await settings.getState().saveCloudProvider(entry as CloudProviderEntry, FORM);
  expect(stored).toMatchObject([
    { model_type: 'assam', api_key: 'sk-2', endpoint_url: 'https://own.test' },
  ]);
});

// What counts is when a save was started, not when its trial ended. Gemini is always saved second,
// so it wins even in the second row, where OpenAI's trial is the last to finish.
test.each([
  ['first', ['openai', 'gemini']],
  ['last', ['gemini', 'openai']],
])('the provider saved last becomes the default, also if it is tried %s', async (_, order) => {
  const trials = { openai: heldAnswer(), gemini: heldAnswer() };
  services.answer(
    'POST /model/validate',
    ({ body }) => trials[body?.model_platform as keyof typeof trials].promise,
  );
  const saving = { openai: save('openai'), gemini: save('gemini') };
  for (const id of order as (keyof typeof trials)[]) {
    trials[id].give(VALID);
    // Each save is finished before the next trial is answered, so the order is really the one in
    // the table.
    await saving[id];
  }
  const preferred = stored.filter(({ prefer }) => prefer);
  expect(preferred).toMatchObject([{ provider_name: 'gemini' }]);
});

test('the model chosen last becomes the default, however late the others are', async () => {
  await save('openai');
  await save('gemini');
  const [first, second] = stored as [ModelProvider, ModelProvider];
  // Taken before the answer is replaced, so the new one can hold back the first provider's request
  // and still reply as usual.
  const prefer = services.replyTo('POST /api/v1/provider/prefer');
  const late = heldAnswer();
  services.answer('POST /api/v1/provider/prefer', async (sent) => {
    if (sent.body?.provider_id === first.id) await late.promise;
    return prefer(sent) as object;
  });
  const choosing = [makeDefault(first), makeDefault(second)];
  await settle();
  late.give({});
  await Promise.all(choosing);
  expect(stored.find((one) => one.prefer)?.id).toBe(second.id);

  // The same for the cloud model: it is chosen while the request for the first provider is under
  // way, and that provider's late success mustn't switch `modelType` back.
  const overtaken = makeDefault(first);
  makeCloudDefault();
  await overtaken;
  expect(authStore.getState().modelType).toBe('cloud');
});

test('a key that is saved after a reset stays, however late the deletion is', async () => {
  await save();
  const [record] = stored;
  const deletion = heldAnswer();
  // The deletion empties `stored` whenever it is let through. A key stored before that would be
  // lost, so the new save has to wait for the reset to end.
  services.answer('DELETE /api/v1/provider/{providerId}', async () => {
    await deletion.promise;
    stored = [];
    return {};
  });
  const [entry] = CLOUD_MODEL_PROVIDERS.filter(({ id }) => id === 'openai');
  const resetting = settings.getState().resetCloudProvider(entry as CloudProviderEntry, record);
  expect(settings.getState().saving.openai).toBe('reset');
  const saving = save('openai', { ...FORM, apiKey: 'sk-new' });
  await settle();
  deletion.give({});
  await Promise.all([resetting, saving]);
  expect(stored).toMatchObject([{ api_key: 'sk-new' }]);
});

// Whatever form the refusal takes, its reason appears at the API key. An answer that gives none
// gets 'Validate failed'.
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

// The session number goes up while the named request is being answered. After the trial, nothing
// more may be sent for the former user; after the storing, the record exists but isn't made the
// default.
test.each([
  ['nothing is stored', 'POST /model/validate', []],
  ['no default is chosen', 'POST /api/v1/provider', [{ prefer: false }]],
] as const)('%s for a user who has signed in since %s', async (_, request, expected) => {
  const reply = services.replyTo(request);
  services.answer(request, (sent) => {
    authStore.setState(({ sessionNumber }) => ({ sessionNumber: sessionNumber + 1 }));
    return reply(sent) as object;
  });
  await save();
  expect(stored).toMatchObject(expected);
});

test('a trial that takes long goes on while the user is elsewhere, unless they cancel it', async () => {
  const answer = heldAnswer<typeof VALID>();
  // Rejects on abort, as `fetch` does, so a cancelled trial ends without the held answer.
  services.answer('POST /model/validate', ({ signal }) => {
    const cancelled = new Promise<never>((_, reject) => {
      signal?.addEventListener('abort', () => reject(signal.reason));
    });
    return Promise.race([answer.promise, cancelled]);
  });
  const { cancelSaving, dispose } = settings.getState();
  const cancelled = saveLocal('vllm');
  await settle();
  cancelSaving('vllm');
  expect(await cancelled).toBe(false);
  const { cardStatus, fieldErrors } = settings.getState();
  // Cancelling isn't a failure: the card is idle and no field has an error.
  expect({ cardStatus, fieldErrors }).toEqual({ cardStatus: 'idle', fieldErrors: { vllm: {} } });

  const saving = saveLocal('vllm');
  // Closing the page leaves the trial running, and reopening the settings finds it by its step.
  dispose();
  expect(openModelSettings().getState().saving.vllm).toBe('trial');
  // Choosing the cloud model during the trial is the later decision, so the provider is stored
  // without becoming the default.
  makeCloudDefault();
  answer.give(VALID);
  expect(await saving).toBe(true);
  // Meanwhile, they have chosen another one.
  expect(stored).toMatchObject([{ provider_name: 'vllm', prefer: false }]);
  // The next user starts afresh.
  authStore.setState(({ sessionNumber }) => ({ sessionNumber: sessionNumber + 1 }));
  expect(openModelSettings()).not.toBe(settings);
});

// The answer is good, but the cancellation comes before it is returned. Checking only whether the
// request was aborted in time wouldn't be enough.
test('whoever cancels just when the model answers has nothing saved', async () => {
  services.answer('POST /model/validate', () => {
    settings.getState().cancelSaving('openai');
    return VALID;
  });
  expect(await save()).toBe(false);
  expect([stored, settings.getState().cardStatus]).toEqual([[], 'idle']);
});

test('LLaMA.cpp is saved once it has loaded its model', async () => {
  // Only `setTimeout` is faked, since the health check waits with it between two questions. Two
  // answers of 503 mean two waits of 1000 ms, so 5000 ms are enough for it to reach the 200.
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const answers = [503, 503, 200];
  // Only the health address gets these answers; other requests go on to the `fetch` that was in
  // place.
  vi.stubGlobal(
    'fetch',
    new Proxy(fetch, {
      apply: (ask, self, [address, init]) =>
        String(address).endsWith('/v1/health')
          ? new Response(null, { status: answers.shift() })
          : Reflect.apply(ask, self, [address, init]),
    }),
  );
  const saving = saveLocal('llama.cpp');
  await vi.advanceTimersByTimeAsync(5000);
  expect(await saving).toBe(true);
  expect(answers).toEqual([]);
});

test('a provider that another tab has removed can still be reset', async () => {
  const record = store(9, { provider_name: 'openai' });
  // The page still holds record 9, but the list no longer has it. The reset has to finish and drop
  // the draft all the same.
  stored = [];
  settings.getState().edit('openai', { apiKey: 'sk-2' });
  const { resetCloudProvider } = settings.getState();
  await resetCloudProvider({ id: 'openai', name: 'OpenAI', apiHost: '' }, record);
  expect(settings.getState().drafts).toEqual({});
});

test('missing fields are reported before anything is sent', async () => {
  // A key of one space counts as missing, and '[1]' is refused although it is valid JSON, because
  // the settings have to be an object.
  const empty = { ...FORM, apiKey: ' ', apiHost: '', model_type: '', modelConfigJson: '[1]' };
  await save('openai', empty);
  const errors = settings.getState().fieldErrors.openai;
  expect(Object.keys(errors ?? {})).toEqual(['apiKey', 'apiHost', 'model_type', 'modelConfigJson']);
  // It also takes the credentials of an account.
  await save('aws-bedrock-converse', { ...FORM, apiKey: '' });
  // One request in all, so the first save sent none. The empty key goes out as null.
  expect(services.requestsTo('POST /model/validate')).toMatchObject([{ body: { api_key: null } }]);
});

// The first save turns the bare address into one ending in '/v1'. Entering the bare one again
// keeps it, as the store remembers having completed it. A reset clears that memory, so the third
// save adds '/v1' once more.
test('Ollama’s address is completed only once, so that the user can change it back', async () => {
  const bare = { ...FORM, apiHost: 'http://localhost:11434' };
  await saveLocal('ollama', bare);
  expect(stored).toMatchObject([{ endpoint_url: 'http://localhost:11434/v1', prefer: true }]);
  await saveLocal('ollama', bare);
  expect(stored).toMatchObject([{ endpoint_url: 'http://localhost:11434' }]);
  expect(authStore.getState().modelType).toBe('local');
  await settings.getState().resetLocalProvider('ollama', undefined);
  await saveLocal('ollama', bare);
  expect(stored).toMatchObject([{ endpoint_url: 'http://localhost:11434/v1' }]);
});

test('whoever chooses a provider that isn’t set up finds the settings open at it, but only then', () => {
  // Opens the settings anew on each call. The first opening uses up the request for 'openrouter',
  // so the second is back at 'cloud'.
  const shownPanel = () => openModelSettings().getState().activePanel;
  setUpProvider('openrouter');
  expect(shownPanel()).toBe('openrouter');
  expect(shownPanel()).toBe('cloud');
});
