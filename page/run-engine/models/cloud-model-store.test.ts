import { beforeEach, expect, test, vi } from 'vitest';
import { i18n } from '#page/foundation/texts/translation.ts';
import { type Services, startServices } from '#page/testing/services.ts';
import {
  buildIfNoneMatchHeader,
  builtInCatalogue,
  humanizeModelId,
  normalizeCloudModelState,
} from './cloud-model-list.ts';
import { cloudModelStore, getCloudModelStore } from './cloud-model-store.ts';
import { parseServerCapabilities } from './server-capabilities.ts';

const MODELS = 'GET /api/v1/cloud-models';

/**
 * Has all the texts that a model must have to be accepted; more adds to or overrides them.
 */
const model = (id: string, more: object = {}) => ({
  id,
  display_name: id.toUpperCase(),
  model_type: id,
  model_platform: 'azure',
  provider_family: 'openai',
  ...more,
});

let services: Services;

beforeEach(() => {
  vi.spyOn(console, 'error').mockReturnValue();
  services = startServices();
  // Merges into the state, so the store's functions survive. It also puts lastFetchedAt back to 0,
  // which makes the next fetch wait for its answer.
  cloudModelStore.setState({ ...builtInCatalogue(), status: 'idle', error: null });
});

test('without a network there are still models to choose from', async () => {
  const models = await getCloudModelStore().fetchCloudModels();
  // As many as there are rows in the built-in list.
  expect(models).toHaveLength(15);
  expect(getCloudModelStore()).toMatchObject({
    defaultModelId: 'gpt-5.5',
    source: 'legacy',
    status: 'error',
  });
});

test('the catalogue of the cloud replaces what was known, and is asked for once', async () => {
  // The list is out of order on purpose. "picture" must go because of its kind, "half" because its
  // texts are missing, and the second retired entry because it has no id.
  services.answer(MODELS, () => ({
    models: [
      model('b', { sort_order: 2 }),
      model('a', { sort_order: 1 }),
      model('picture', { kind: 'image' }),
      { id: 'half' },
    ],
    retired: [{ id: 'old', replaced_by_model_id: 'b' }, { replaced_by_model_id: 'b' }],
    default_model_id: 'b',
    version: 'v1',
  }));
  const { fetchCloudModels } = getCloudModelStore();
  // The second call is forced but still joins the request in flight. The later unforced call finds
  // a fresh list, so the count below stays at one.
  await Promise.all([fetchCloudModels(), fetchCloudModels(true)]);
  const models = await fetchCloudModels();
  expect(models.map(({ id }) => id)).toEqual(['a', 'b']);
  expect(services.requestsTo(MODELS)).toHaveLength(1);

  const { resolveCloudModel, getModelDisplayName } = getCloudModelStore();
  const resolve = (id?: string) => {
    const { model: found, source } = resolveCloudModel(id) ?? {};
    return [found?.id, source];
  };
  expect(resolve('a')).toEqual(['a', 'selected']);
  expect(resolve('old')).toEqual(['b', 'replaced']);
  // No model is flagged as default, so "b" can only come from default_model_id; the first in the
  // list would be "a".
  expect(resolve('unknown')).toEqual(['b', 'default']);
  expect(resolve('')).toEqual(['b', 'default']);
  // An unknown id resolves to the default model, so that model's name is shown rather than the id
  // in words.
  expect(getModelDisplayName('unknown')).toBe('B');

  // An unchanged answer carries no models or version, so the known ones must survive it.
  services.answer(MODELS, () => Response.json({ not_modified: true }));
  await fetchCloudModels(true);
  expect(getCloudModelStore()).toMatchObject({ models, source: 'server', version: 'v1' });
  // An answer without models counts as a failure: the old list stays, but its source drops from
  // "server" to "cache".
  services.answer(MODELS, () => ({ models: [] }));
  await fetchCloudModels(true);
  expect(getCloudModelStore()).toMatchObject({
    models,
    source: 'cache',
    error: 'Cloud model API returned no chat models',
  });
});

test('names that arrive after a switch of the language are asked for again', async () => {
  // The language changes while the first answer is under way, so its names are outdated on
  // arrival. The second request starts in "de", where the switch changes nothing, and its names
  // are kept.
  services.answer(MODELS, async () => {
    const display_name = i18n.language;
    await i18n.changeLanguage('de');
    return { models: [model('a', { display_name })] };
  });
  expect(await getCloudModelStore().fetchCloudModels(true)).toMatchObject([{ display_name: 'de' }]);
  // The language is shared with the tests that follow.
  await i18n.changeLanguage('en-US');
});

test.each([
  ['legacy-fallback', undefined],
  ['', undefined],
  ['v1', '"v1"'],
  ['W/"v1"', '"v1"'],
])('version %s is asked for as %s', (version, tag) => {
  expect(buildIfNoneMatchHeader(version)?.['If-None-Match']).toBe(tag);
});

// "x" is dropped, and the default "gone" gives way to the first model left. The time 5 survives
// because neither source nor version marks the state as built in.
test('a catalogue of another version is read as far as it makes sense', () => {
  expect(normalizeCloudModelState('nonsense')).toEqual(builtInCatalogue());
  expect(
    normalizeCloudModelState({
      models: [model('a'), 'x'],
      defaultModelId: 'gone',
      source: 'cache',
      version: 'v1',
      lastFetchedAt: 5,
    }),
  ).toMatchObject({
    models: [{ id: 'a' }],
    defaultModelId: 'a',
    source: 'cache',
    lastFetchedAt: 5,
  });
});

test('an unknown model is shown by its id in words', () => {
  expect(humanizeModelId('some_model-2')).toBe('Some Model 2');
});

test('only a clear yes offers the connectors of the cloud', () => {
  const enabled = (answer: unknown) =>
    parseServerCapabilities({ features: { connector_gateway: { enabled: answer } } }).features
      .connector_gateway.enabled;
  // The text "true" is not enough; the value must be the boolean.
  expect([enabled(true), enabled('true'), enabled(undefined)]).toEqual([true, false, false]);
  expect(parseServerCapabilities(null).features.connector_gateway.enabled).toBe(false);
});
