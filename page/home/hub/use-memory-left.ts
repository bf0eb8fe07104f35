/*
 * Measures the memory left through a cached query. The user id is part of the key, so accounts
 * don't share an answer, and without an id nothing is asked.
 */
import { skipToken, useQuery } from '@tanstack/react-query';
import { useAuthStore } from '#page/foundation/account/auth-store.ts';
import { UNTIL_ANSWERED } from '#page/foundation/query-client.ts';
import { measureMemoryLeft } from '#page/memory/index.ts';

/** In tokens; undefined while that isn't known. */
export function useMemoryLeft(): number | undefined {
  const userId = useAuthStore((state) => state.user_id);
  const { data } = useQuery({
    queryKey: ['memory', userId, 'left'],
    queryFn: userId === null ? skipToken : () => measureMemoryLeft(userId),
    retry: false,
    ...UNTIL_ANSWERED,
  });
  return data;
}
