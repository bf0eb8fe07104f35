import { useQuery } from '@tanstack/react-query';
import type { ModelProvider } from '#api/cloud.ts';
import { getAuthStore, useAuthStore } from '#page/foundation/account/auth-store.ts';
import { queryClient } from '#page/foundation/query-client.ts';
import { openTabChannel } from '#page/foundation/tab-channel.ts';
import { providersQuery } from '#page/run-engine/models/index.ts';
import { LOCAL_MODEL_PLATFORMS } from './catalogue/local-platforms.ts';

const NONE: ModelProvider[] = [];

/** The user's keys and model servers, as the cloud keeps them. All screens share one list. */
export function useModelProviders() {
  const email = useAuthStore((state) => state.email);
  const {
    data: providers = NONE,
    isPending,
    isFetching,
    error,
    refetch,
  } = useQuery(providersQuery(email));
  return { providers, isPending, isFetching, error, retry: () => void refetch() };
}

/** Loads the list again, for all screens. */
export async function reloadModelProviders(): Promise<ModelProvider[]> {
  const query = providersQuery(getAuthStore().email);
  // An answer that is on its way may be older than the last change.
  await queryClient.cancelQueries(query);
  return queryClient.fetchQuery({ ...query, staleTime: 0 });
}

const otherTabs = openTabChannel<null>('model-providers', () => {
  const { queryKey } = providersQuery(getAuthStore().email);
  void queryClient.invalidateQueries({ queryKey });
});

/** Call this when the user has changed a record, so that no other tab names a model that agents don't use. */
export function reloadProvidersInOtherTabs(): void {
  otherTabs.post(null);
}

/** Makes new runs use this one. */
export function showPreferred(providerId: number): void {
  const { queryKey } = providersQuery(getAuthStore().email);
  // An answer that is on its way may still name the previous one.
  void queryClient.cancelQueries({ queryKey });
  queryClient.setQueryData<ModelProvider[]>(queryKey, (known) =>
    known?.map((one) => ({ ...one, prefer: one.id === providerId })),
  );
}

/** The user's record for an entry of the catalogue. */
export function findProvider(
  providers: readonly ModelProvider[],
  entryId: string,
): ModelProvider | undefined {
  return providers.find((one) => entryIdOf(one) === entryId);
}

/** Records of local servers may name their platform in a field of its own. */
export function entryIdOf(provider: ModelProvider): string {
  return (isLocal(provider) && textOf(provider, 'model_platform')) || provider.provider_name;
}

export function modelTypeOf(provider: ModelProvider): string {
  return (isLocal(provider) && textOf(provider, 'model_type')) || provider.model_type || '';
}

export function isLocal({ provider_name }: ModelProvider): boolean {
  return LOCAL_MODEL_PLATFORMS.some(({ id }) => id === provider_name);
}

function textOf({ encrypted_config }: ModelProvider, field: string): string {
  const value = encrypted_config?.[field];
  return typeof value === 'string' ? value : '';
}
