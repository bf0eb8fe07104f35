import { useQuery } from '@tanstack/react-query';
import { useAuthStore } from '#page/foundation/account/auth-store.ts';
import { answerInTime } from '#page/foundation/requests/answer-in-time.ts';
import { listTriggers, triggerKeys } from './trigger-queries.ts';

/** The user's automations in all Spaces. They are loaded while `isNeeded`. */
export function useAutomations(isNeeded = true) {
  const userId = useAuthStore((state) => state.user_id);
  const { data, isError, isFetching, failureCount, refetch } = useQuery({
    queryKey: [...triggerKeys.ofUser, userId],
    queryFn: () => answerInTime(listTriggers()),
    enabled: isNeeded,
  });
  return {
    /** Undefined until they are known. */
    automations: data,
    /** Those that were loaded before stay. */
    hasFailed: isError,
    /** From the first failure on, although they are asked for again. */
    isUnreachable: failureCount > 0 && !data,
    isLoading: isFetching,
    retry: () => void refetch(),
  };
}
