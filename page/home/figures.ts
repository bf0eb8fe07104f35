import { skipToken, useQuery } from '@tanstack/react-query';
import { useGatewayProviders } from '#page/connectors/index.ts';
import { useAuthStore } from '#page/foundation/account/auth-store.ts';
import { measureMemoryLeft } from '#page/memory/index.ts';

/** How many services the user has connected; undefined while that isn't known. */
export function useConnectorCount(): number | undefined {
  const isSignedIn = useAuthStore((state) => state.email !== null);
  const { data, isEnabled } = useGatewayProviders();
  return isSignedIn && isEnabled ? data?.length : 0;
}

/** In tokens; undefined while that isn't known. */
export function useMemoryLeft(): number | undefined {
  const userId = useAuthStore((state) => state.user_id);
  const { data } = useQuery({
    queryKey: ['memory', userId, 'left'],
    queryFn: userId === null ? skipToken : () => measureMemoryLeft(userId),
    retry: false,
  });
  return data;
}
