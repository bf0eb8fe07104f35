import { authStore, getAuthStore } from '#page/foundation/account/auth-store.ts';
import { queryClient } from '#page/foundation/query-client.ts';
import { spaceStore } from '#page/foundation/spaces/space-store.ts';
import { isProviderGone } from '../models/model-providers.ts';
import { getProjectStore, projectStore } from '../projects/project-store.ts';

/**
 * Whether the session's next task has a model: the session's own or the user's default. Without a session, new
 * ones are meant.
 */
export function hasModel(projectId?: string): boolean {
  if (getAuthStore().hasModelConfigured) return true;
  const own = getProjectStore().getProjectModel(projectId);
  if (!own) return false;
  const isProvider = own.modelType === 'custom' || own.modelType === 'local';
  return !isProvider || !isProviderGone(own.provider_id);
}

/** Calls the listener whenever `hasModel` may have changed. Returns a function that ends this. */
export function followModels(listener: () => void): () => void {
  const stops = [
    authStore.subscribe(listener),
    projectStore.subscribe(listener),
    // Only its Space knows a session that isn't open.
    spaceStore.subscribe(listener),
    queryClient.getQueryCache().subscribe(listener),
  ];
  return () => {
    for (const stop of stops) stop();
  };
}
