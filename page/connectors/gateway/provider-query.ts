import { getAuthStore } from '#page/foundation/account/auth-store.ts';
import { getGatewayProvider } from './gateway-client.ts';

/** One service with the user's connection to it. */
export function providerQuery(service: string) {
  return {
    queryKey: ['connectors', getAuthStore().email, 'provider', service],
    queryFn: async () => (await getGatewayProvider(service)) ?? null,
    retry: false,
  } as const;
}
