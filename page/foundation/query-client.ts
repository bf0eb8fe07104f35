import { QueryClient, type UseQueryResult } from '@tanstack/react-query';

/** The one cache of server data, also for code outside components. */
export const queryClient = new QueryClient({
  // Without the internet, the services of this computer still answer.
  defaultOptions: { queries: { networkMode: 'always' } },
});

/** Makes a query whose request has failed repeat it until the service is back. See also `hasFailed`. */
export const UNTIL_ANSWERED = {
  refetchInterval: ({ state }: { state: { status: string } }) => state.status === 'error' && 10_000,
} as const;

/** Unlike `isError`, stays true while the request is repeated, so that the screen doesn't flicker. */
export function hasFailed({
  isFetched,
  isSuccess,
}: Pick<UseQueryResult, 'isFetched' | 'isSuccess'>): boolean {
  return isFetched && !isSuccess;
}
