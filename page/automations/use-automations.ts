import { useQuery } from '@tanstack/react-query';
import { useAuthStore } from '#page/foundation/account/auth-store.ts';
import { triggerKeys } from './trigger-queries.ts';
import { fetchTriggers } from './triggers-api.ts';

/** The user's automations in all Spaces. They are loaded while `isNeeded`. */
export function useAutomations(isNeeded = true) {
  const userId = useAuthStore((state) => state.user_id);
  const { data, isError, isFetching, refetch } = useQuery({
    queryKey: [...triggerKeys.ofUser, userId],
    queryFn: () => fetchTriggers(),
    enabled: isNeeded,
  });
  return {
    /** Undefined until they are known. */
    automations: data,
    hasFailed: isError && !data,
    isLoading: isFetching,
    retry: () => void refetch(),
  };
}
