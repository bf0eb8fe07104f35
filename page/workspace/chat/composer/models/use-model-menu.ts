import { useTranslation } from 'react-i18next';
import { useShallow } from 'zustand/react/shallow';
import type { ModelProvider } from '#api/cloud.ts';
import { getAuthStore, useAuthStore } from '#page/foundation/account/auth-store.ts';
import { openSettingsSection } from '#page/foundation/settings-request.ts';
import { useSpaceStore } from '#page/foundation/spaces/space-store.ts';
import {
  CODEX_SUBSCRIPTION_ID,
  findProvider,
  type ModelCategory,
  makeCloudDefault,
  makeDefault,
  modelTypeOf,
  useCodexStatus,
  useLatestCloudModels,
  useModelProviders,
} from '#page/models/index.ts';
import {
  getCloudModelStore,
  isUsableModel,
  useCloudModelStore,
} from '#page/run-engine/models/index.ts';
import {
  getProjectStore,
  type ModelSelection,
  useProjectStore,
} from '#page/run-engine/projects/index.ts';
import { describeCurrentModel } from './describe-model.ts';

/**
 * The available models, the current one, and a function that chooses another: for one session, or
 * for all new ones.
 */
export function useModelMenu(projectId: string | undefined) {
  const { t } = useTranslation();
  const defaults = useAuthStore(
    useShallow(({ modelType, cloud_model_type, codex_model_type }) => ({
      modelType,
      cloud_model_type,
      codex_model_type,
    })),
  );
  const { providers } = useModelProviders();
  const { connected: isSubscribed } = useCodexStatus();
  const cloud = useCloudModelStore((state) => state);
  useLatestCloudModels();
  const selection = useProjectSelection(projectId);

  const isConfigured = (category: ModelCategory, id: string) => {
    if (category === 'cloud') {
      return cloud.models.some((model) => model.id === id && isUsableModel(model));
    }
    if (id === CODEX_SUBSCRIPTION_ID) return isSubscribed;
    return findProvider(providers, id) !== undefined;
  };

  function choose(category: ModelCategory, id: string): void {
    const provider = findProvider(providers, id);
    if (category !== 'cloud' && !isConfigured(category, id)) {
      openSettingsSection('models');
    } else if (projectId) {
      getProjectStore().setProjectModel(projectId, toModelSelection(category, id, provider));
    } else if (category === 'cloud') {
      makeCloudDefault(id);
    } else if (provider) {
      void makeDefault(provider);
    } else {
      getAuthStore().setModelType('codex_subscription');
    }
  }

  return {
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
    const model = getCloudModelStore().models.find((one) => one.id === id);
    return {
      modelType: 'cloud',
      cloud_model_type: id,
      model_platform: model?.model_platform ?? '',
      model_type: model?.model_type ?? id,
    };
  }
  if (provider) {
    const { id: provider_id } = provider;
    const model_type = modelTypeOf(provider);
    return { modelType: category, provider_id, model_platform: id, model_type };
  }
  const model_type = getAuthStore().codex_model_type || 'gpt-5.5';
  return {
    modelType: 'codex_subscription',
    codex_model_type: model_type,
    model_platform: 'openai',
    model_type,
  };
}

function useProjectSelection(projectId: string | undefined): ModelSelection | null {
  // Re-renders when the model of a session changes that isn't open: only its Space knows it.
  useSpaceStore(({ getProjectMeta }) => getProjectMeta(projectId)?.metadata);
  return useProjectStore(({ getProjectModel }) => getProjectModel(projectId));
}
