import { keepPreviousData, useQuery, useQueryClient } from '@tanstack/react-query';
import { useEffect } from 'react';
import { useTranslation } from 'react-i18next';
import { useShallow } from 'zustand/react/shallow';
import type { ModelProvider } from '#api/cloud.ts';
import { getAuthStore, useAuthStore } from '#page/foundation/account/auth-store.ts';
import { useHost } from '#page/foundation/host.tsx';
import { cloudGet, cloudPost } from '#page/foundation/requests/cloud.ts';
import { listOf } from '#page/foundation/requests/service-response.ts';
import { openSettingsSection } from '#page/foundation/settings-request.ts';
import { useSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { toast } from '#page/kit/components/toaster.tsx';
import { fetchModelProviders } from '#page/run-engine/chat/start/run-model.ts';
import { getCloudModelStore, useCloudModelStore } from '#page/run-engine/models/cloud-models.ts';
import { getProjectStore, useProjectStore } from '#page/run-engine/projects/project-store.ts';
import type { ModelSelection } from '#page/run-engine/projects/project-types.ts';
import { isWebSearchConfigured } from '#page/run-engine/search-settings.ts';
import {
  describeCurrentModel,
  findProvider,
  type ModelCategory,
  modelTypeOf,
} from './current-model.ts';
import { CODEX_SUBSCRIPTION_ID } from './provider-catalogue.ts';

const NO_PROVIDERS: ModelProvider[] = [];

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
  const providers = useProviders(defaults.modelType);
  const isSubscribed = useCodexSubscription();
  const cloud = useCloudModelStore((state) => state);
  useEffect(() => void getCloudModelStore().fetchCloudModels(), []);
  const selection = useProjectSelection(projectId);

  const isConfigured = (category: ModelCategory, id: string) => {
    if (category === 'cloud') return true;
    if (id === CODEX_SUBSCRIPTION_ID) return isSubscribed;
    return findProvider(providers.list, category, id) !== undefined;
  };

  function choose(category: ModelCategory, id: string): void {
    const provider = findProvider(providers.list, category, id);
    if (!isConfigured(category, id)) {
      openSettingsSection('models');
    } else if (projectId) {
      getProjectStore().setProjectModel(projectId, toModelSelection(category, id, provider));
    } else {
      void setDefaultModel(category, id, provider);
    }
  }

  async function setDefaultModel(category: ModelCategory, id: string, provider?: ModelProvider) {
    const { setModelType, setCloudModelType } = getAuthStore();
    if (category === 'cloud') {
      setModelType('cloud');
      setCloudModelType(id);
      return;
    }
    if (!provider) return setModelType('codex_subscription');
    try {
      if (!(await checkWebSearchConfigured())) {
        toast(t('setting.warning-google-search-not-configured'), {
          description: t('setting.search-functionality-may-be-limited-without-google-api'),
          closeButton: true,
        });
      }
      await cloudPost('/api/v1/provider/prefer', { provider_id: provider.id });
      providers.prefer(provider.id);
      setModelType(category);
    } catch (error) {
      console.error('applyDefaultModelSelection failed:', error);
      toast.error(t('setting.validate-failed'));
    }
  }

  return {
    cloudModels: cloud.models,
    current: describeCurrentModel({ selection, defaults, providers: providers.list, cloud }, t),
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

/**
 * The user's keys and servers. Refetched when the kind of model changes, since the settings change
 * both.
 */
function useProviders(modelType: string) {
  const client = useQueryClient();
  const email = useAuthStore((state) => state.email);
  const queryKey = ['model-providers', email, modelType];
  const { data: list = NO_PROVIDERS } = useQuery({
    queryKey,
    placeholderData: keepPreviousData,
    queryFn: () =>
      fetchModelProviders().catch((error) => {
        console.error('Error fetching providers:', error);
        throw error;
      }),
    retry: false,
  });
  return {
    list,
    prefer: (providerId: number) =>
      client.setQueryData<ModelProvider[]>(queryKey, (known) =>
        known?.map((one) => ({ ...one, prefer: one.id === providerId })),
      ),
  };
}

function useCodexSubscription(): boolean {
  const { desktopApi, desktopIpc } = useHost();
  const email = useAuthStore((state) => state.email);
  const { data, refetch } = useQuery({
    queryKey: ['codex-subscription', email],
    queryFn: async () => {
      if (!email || !desktopApi) return false;
      return (await desktopApi.codexSubscriptionStatus(email)).connected;
    },
    retry: false,
  });
  useEffect(() => {
    const ask = () => void refetch();
    desktopIpc?.on('subscription-auth:codex-status-changed', ask);
    return () => desktopIpc?.off('subscription-auth:codex-status-changed', ask);
  }, [desktopIpc, refetch]);
  return data ?? false;
}

async function checkWebSearchConfigured(): Promise<boolean> {
  return isWebSearchConfigured(listOf(await cloudGet('/api/v1/configs')));
}
