/*
 * Checks how the current model is labelled and which menu entry it points to, first for new
 * sessions, which follow the defaults, and then for sessions with a choice of their own. The
 * providers and the cloud store are small fixtures, chosen so that each way of finding a name is
 * taken.
 */
import { expect, test } from 'vitest';
import type { ModelProvider } from '#api/cloud.ts';
import type { ModelChoice } from '#page/foundation/account/auth-record.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import type { ModelSelection } from '#page/run-engine/models/index.ts';
import { describeCurrentModel } from './describe-model.ts';

const provider = (id: number, provider_name: string, more: Partial<ModelProvider> = {}) =>
  ({ id, provider_name, model_type: '', prefer: false, ...more }) as ModelProvider;

/**
 * Only the second is preferred, so it alone can become the default. The third keeps its model type
 * inside `encrypted_config`.
 */
const providers = [
  provider(1, 'openai', { model_type: 'large' }),
  provider(2, 'anthropic', { prefer: true }),
  provider(3, 'vllm', { encrypted_config: { model_platform: 'vllm', model_type: 'tiny' } }),
];
/** The retired model has a successor. */
const cloud = {
  // Both functions follow the retired model to its successor, but only the default's id is passed
  // through the second one.
  getModelDisplayName: (id?: string | null) => (id === 'retired' ? 'Successor' : `Model ${id}`),
  getEffectiveModelId: (id?: string | null) => (id === 'retired' ? 'successor' : (id ?? null)),
};

/**
 * Without a selection the defaults decide; with one, they are a cloud model that mustn't show
 * through.
 */
function describe(modelType: ModelChoice['modelType'], selection?: Partial<ModelSelection>) {
  const defaults = { modelType, cloud_model_type: 'retired', codex_model_type: 'c' };
  const chosen = selection ? (selection as ModelSelection) : null;
  return describeCurrentModel({ selection: chosen, defaults, providers, cloud }, translate);
}

test.each([
  ['cloud', { label: 'Successor', category: 'cloud', id: 'successor' }],
  ['custom', { label: 'Anthropic', category: 'custom', id: 'anthropic' }],
  ['local', { label: 'Ollama', category: 'local', id: 'ollama' }],
  [
    'codex_subscription',
    { label: 'Codex Subscription (c)', category: 'custom', id: 'codex-subscription' },
  ],
] as const)('new sessions with a %s model', (modelType, expected) => {
  // The local case yields Ollama although a vLLM provider exists, because that one isn't
  // preferred.
  expect(describe(modelType)).toEqual(expected);
});

test.each<[Partial<ModelSelection>, object]>([
  [
    { modelType: 'cloud', cloud_model_type: 'retired' },
    { label: 'Successor', category: 'cloud', id: 'retired' },
  ],
  [
    { modelType: 'custom', provider_id: 1 },
    { label: 'OpenAI (large)', category: 'custom', id: 'openai' },
  ],
  [
    { modelType: 'local', provider_id: 3 },
    { label: 'vLLM (tiny)', category: 'local', id: 'vllm' },
  ],
  // Its own was deleted, and another kind has taken its place.
  [
    { modelType: 'local', provider_id: 1 },
    { label: 'OpenAI (large)', category: 'custom', id: 'openai' },
  ],
  // Its record is gone.
  [
    { modelType: 'custom', provider_id: 9, model_platform: 'grok', model_type: 'fast' },
    { label: 'Grok (fast)' },
  ],
])('a session that chose %j', (selection, expected) => {
  // The retired cloud model keeps its own id here, while its label is the successor's. The last
  // case has no category or id, so it matches no menu entry.
  expect(describe('cloud', selection)).toEqual(expected);
});
