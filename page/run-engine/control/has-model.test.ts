/*
 * Checks how `hasModel` judges a session's own model while the user has no default one. Each row
 * may give the session a model and seed the cached provider list, then compares the answers with
 * and without a session.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { authStore } from '#page/foundation/account/auth-store.ts';
import { queryClient } from '#page/foundation/query-client.ts';
import { PROJECT, type RunServices, startRunServices } from '#page/testing/runs.ts';
import { providersQuery } from '../models/model-providers.ts';
import type { ModelSelection } from '../models/model-selection.ts';
import { getProjectStore } from '../projects/project-store.ts';
import { hasModel } from './has-model.ts';

let services: RunServices;
beforeEach(() => {
  services = startRunServices();
  // As after the default model was deleted.
  authStore.setState({ hasModelConfigured: false });
});
afterEach(async () => {
  // The cache outlives a row: a list of [1] left behind would make provider 2 count as deleted in
  // the row whose list is still loading.
  queryClient.clear();
  await services.stop();
});

const MODEL = { model_platform: 'ollama', model_type: 'qwen3' };

test.each<[string, Partial<ModelSelection> | null, number[] | null, boolean]>([
  ['has none', null, [1], false],
  ['has one that is still there', { modelType: 'local', provider_id: 1 }, [1], true],
  ['has one that was deleted, too', { modelType: 'custom', provider_id: 2 }, [1], false],
  ['has one, and the list is still loading', { modelType: 'custom', provider_id: 2 }, null, true],
  ['has one of the cloud', { modelType: 'cloud', cloud_model_type: 'a' }, [], true],
])(
  'without a default model a session needs its own, and this one %s',
  (_, own, known, expected) => {
    const { queryKey } = providersQuery('u@example.test');
    // Null leaves the cache without a list, as during loading, whereas an empty array is a loaded
    // list with no providers.
    if (known)
      queryClient.setQueryData(
        queryKey,
        known.map((id) => ({ id })),
      );
    if (own) getProjectStore().setProjectModel(PROJECT, { ...MODEL, ...own } as ModelSelection);
    expect(hasModel(PROJECT)).toBe(expected);
    // Without a session, new ones are meant, and the model of an existing session doesn't count
    // for them.
    expect(hasModel()).toBe(false);
  },
);
