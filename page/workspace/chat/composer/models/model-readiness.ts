/*
 * Tells components whether a model is ready for use. The check asks a source that depends on the
 * chosen model type, writes the answer to the auth store and only then marks the config as loaded.
 * The returned `hasModel` is read separately, through the run engine's subscription. The check
 * runs on mount, when the model type changes, on entering or leaving the path '/', and when the
 * window regains focus.
 */
import { useEffect, useState, useSyncExternalStore } from 'react';
import { useLocation } from 'react-router';
import { getAuthStore, useAuthStore } from '#page/foundation/account/auth-store.ts';
import { getHost } from '#page/foundation/host.tsx';
import { cloudGet } from '#page/foundation/requests/cloud.ts';
import { listOf } from '#page/foundation/requests/service-response.ts';
import { followModels, hasModel } from '#page/run-engine/control/index.ts';
import { getCloudModelStore } from '#page/run-engine/models/index.ts';

/** Whether the session, or without one every new session, has a model. */
export function useHasModel(projectId?: string): boolean {
  return useSyncExternalStore(followModels, () => hasModel(projectId));
}

/** Whether new sessions have a model. Only meaningful once `isConfigLoaded` is true. */
export function useModelReadiness() {
  const modelType = useAuthStore((state) => state.modelType);
  const isOnWorkspace = useLocation().pathname === '/';
  const [isConfigLoaded, setIsConfigLoaded] = useState(false);

  // biome-ignore lint/correctness/useExhaustiveDependencies: settings change on the other pages.
  useEffect(() => {
    // Cleared on cleanup, so that an answer still in flight can't write to the store after the
    // model type or page has changed.
    let isCurrent = true;
    async function check(): Promise<void> {
      try {
        const isConfigured = await isModelConfigured(modelType);
        if (isCurrent) getAuthStore().setHasModelConfigured(isConfigured);
      } catch (error) {
        console.error('Failed to check model config:', error);
      }
      // Also reached after a failure: the stored flag then keeps its previous value, and callers
      // stop waiting.
      if (isCurrent) setIsConfigLoaded(true);
    }
    void check();
    window.addEventListener('focus', check);
    return () => {
      isCurrent = false;
      window.removeEventListener('focus', check);
    };
  }, [modelType, isOnWorkspace]);
  return { hasModel: useHasModel(), isConfigLoaded };
}

async function isModelConfigured(modelType: string): Promise<boolean> {
  const { token, email, cloud_model_type } = getAuthStore();
  switch (modelType) {
    case 'cloud': {
      if (!token) return false;
      await getCloudModelStore().fetchCloudModels();
      // The store is read again after the fetch, so that the type is resolved against what the
      // fetch left there.
      return getCloudModelStore().resolveCloudModel(cloud_model_type) !== null;
    }
    case 'codex_subscription': {
      // Falsy without an email or when the host has no `desktopApi`; both count as not configured.
      const status = email && (await getHost().desktopApi?.codexSubscriptionStatus(email));
      return status ? status.connected : false;
    }
    case 'local':
    case 'custom':
      return listOf(await cloudGet('/api/v1/providers', { prefer: true })).length > 0;
    default:
      return false;
  }
}
