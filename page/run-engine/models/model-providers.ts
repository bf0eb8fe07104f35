import type { ModelProvider } from '#api/cloud.ts';
import { getAuthStore } from '#page/foundation/account/auth-store.ts';
import { queryClient } from '#page/foundation/query-client.ts';
import { cloudGet } from '#page/foundation/requests/cloud.ts';
import { listOf } from '#page/foundation/requests/service-response.ts';

/** Older clouds have the address in another field. */
type StoredProvider = ModelProvider & { api_url?: string };

export async function fetchModelProviders(query?: { prefer: boolean }): Promise<ModelProvider[]> {
  const stored = listOf<StoredProvider>(await cloudGet('/api/v1/providers', query));
  return stored.map(({ api_url = '', ...provider }) => ({
    ...provider,
    endpoint_url: provider.endpoint_url || api_url,
  }));
}

/** For the one list that all screens share. */
export function providersQuery(email: string | null) {
  return {
    queryKey: ['model-providers', email],
    queryFn: () =>
      fetchModelProviders().catch((error) => {
        console.error('Error fetching providers:', error);
        throw error;
      }),
    retry: false,
  };
}

/** Whether the user has deleted a provider, as far as the page knows. */
export function isProviderGone(id: number | undefined): boolean {
  const shown = shownProviders();
  return shown !== undefined && !shown.some((one) => one.id === id);
}

/** Returns what the screens show of a provider, which may be older than what the cloud has. */
export function findShownProvider(id: number): ModelProvider | undefined {
  return shownProviders()?.find((one) => one.id === id);
}

function shownProviders(): ModelProvider[] | undefined {
  return queryClient.getQueryData(providersQuery(getAuthStore().email).queryKey);
}
