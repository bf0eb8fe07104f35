/*
 * Gathers the state behind the model menu and applies what the user picks in it. With a project
 * ID, a choice is stored for that project; without one, it changes the defaults for new sessions.
 * Picking a provider that isn't set up yet hands over to `setUpProvider` and selects nothing. The
 * hook subscribes to the stores for display, while the actions read the stores afresh when they
 * write.
 */
import { useTranslation } from 'react-i18next';
import type { ModelProvider } from '#api/cloud.ts';
import { getAuthStore, useAuthStore } from '#page/foundation/account/auth-store.ts';
import { useSpaceStore } from '#page/foundation/spaces/space-store.ts';
import {
  CODEX_SUBSCRIPTION_ID,
  findProvider,
  type ModelCategory,
  makeCloudDefault,
  makeDefault,
  modelTypeOf,
  setUpProvider,
  useCodexStatus,
  useLatestCloudModels,
  useModelProviders,
} from '#page/models/index.ts';
import {
  getCloudModelStore,
  isUsableModel,
  type ModelSelection,
  type ThinkingEffort,
  useCloudModelStore,
} from '#page/run-engine/models/index.ts';
import { getProjectStore, useProjectStore } from '#page/run-engine/projects/index.ts';
import { describeCurrentModel } from './describe-model.ts';

/** What a session works with, or without one every new session, and how the user changes it. */
export function useModelMenu(projectId: string | undefined) {
  const { t } = useTranslation();
  // The whole state is selected, so every change in the auth store renders the menu again.
  const defaults = useAuthStore((state) => state);
  const { providers } = useModelProviders();
  const { connected: isSubscribed } = useCodexStatus();
  const cloud = useCloudModelStore((state) => state);
  useLatestCloudModels();
  // Re-renders when a session changes that isn't open: only its Space knows it.
  useSpaceStore(({ getProjectMeta }) => getProjectMeta(projectId)?.metadata);
  const selection = useProjectStore(({ getProjectModel }) => getProjectModel(projectId));
  const effort = useProjectStore((state) =>
    projectId ? state.getProjectThinkingEffortOverride(projectId) : state.composerThinkingEffort,
  );

  // A cloud model must be listed and usable. The Codex subscription goes by its connection status,
  // not by the list of providers, so its test has to come before the general lookup.
  const isConfigured = (category: ModelCategory, id: string) => {
    if (category === 'cloud') {
      return cloud.models.some((model) => model.id === id && isUsableModel(model));
    }
    if (id === CODEX_SUBSCRIPTION_ID) return isSubscribed;
    return findProvider(providers, id) !== undefined;
  };

  // The order of the branches matters. Setup comes first, so the later branches see a category
  // other than cloud only when it is configured. The project comes next, so that a choice made in
  // a session leaves the defaults alone.
  function choose(category: ModelCategory, id: string): void {
    const provider = findProvider(providers, id);
    if (category !== 'cloud' && !isConfigured(category, id)) {
      setUpProvider(id);
    } else if (projectId) {
      getProjectStore().setProjectModel(projectId, toModelSelection(category, id, provider));
    } else if (category === 'cloud') {
      makeCloudDefault(id);
    } else if (provider) {
      void makeDefault(provider);
    } else {
      // Only the connected Codex subscription is left here: it counts as configured without having
      // a provider.
      getAuthStore().setModelType('codex_subscription');
    }
  }

  // Writes to the side that `effort` is read from: the project's override, or the composer's value
  // when there is no project.
  function chooseEffort(chosen: ThinkingEffort | undefined): void {
    const { setProjectThinkingEffort, setComposerThinkingEffort } = getProjectStore();
    if (projectId) setProjectThinkingEffort(projectId, chosen);
    else setComposerThinkingEffort(chosen);
  }

  return {
    effort,
    chooseEffort,
    cloudModels: cloud.models,
    current: describeCurrentModel({ selection, defaults, providers, cloud }, t),
    isConfigured,
    choose,
  };
}

/** What the session remembers of the choice. */
function toModelSelection(
  category: ModelCategory,
  id: string,
  provider: ModelProvider | undefined,
): ModelSelection {
  if (category === 'cloud') {
    // The model can be missing from the store's list. An ID 'abc' that isn't found is kept as both
    // `cloud_model_type` and `model_type`, with an empty platform.
    const model = getCloudModelStore().models.find((one) => one.id === id);
    return {
      modelType: 'cloud',
      cloud_model_type: id,
      model_platform: model?.model_platform ?? '',
      model_type: model?.model_type ?? id,
    };
  }
  if (provider) {
    // Two IDs are kept apart: `provider_id` is that of the provider found, while the ID that was
    // picked becomes the platform.
    const { id: provider_id } = provider;
    const model_type = modelTypeOf(provider);
    return { modelType: category, provider_id, model_platform: id, model_type };
  }
  // Without a provider, `choose` lets only the connected Codex subscription get this far. An empty
  // or missing model in the auth store is replaced by the fixed one.
  const model_type = getAuthStore().codex_model_type || 'gpt-5.5';
  return {
    modelType: 'codex_subscription',
    codex_model_type: model_type,
    model_platform: 'openai',
    model_type,
  };
}
