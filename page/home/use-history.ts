import { useQuery, useQueryClient } from '@tanstack/react-query';
import type { GroupedHistoryProject } from '#api/cloud.ts';
import { useAuthStore } from '#page/foundation/account/auth-store.ts';
import { UNTIL_ANSWERED } from '#page/foundation/query-client.ts';
import { historyQuery } from '#page/foundation/spaces/grouped-history.ts';
import { isLegacySpace } from '#page/foundation/spaces/space-kinds.ts';
import type { Space } from '#page/foundation/spaces/space-records.ts';

const NO_SESSIONS: GroupedHistoryProject[] = [];
const WITHOUT_TASKS = { includeTasks: false };
/** Shows cached data immediately and refreshes it. */
const REFRESHING = {
  ...UNTIL_ANSWERED,
  refetchOnMount: 'always',
  staleTime: 30_000,
} as const;

/** The history of all sessions, without their tasks; undefined while it isn't known. */
export function useHistory(): GroupedHistoryProject[] | undefined {
  const userId = useAuthStore((state) => state.user_id);
  return useQuery({ ...historyQuery(userId, WITHOUT_TASKS), ...REFRESHING }).data;
}

/** The history of a Space's sessions with their tasks. */
export function useSpaceHistory(space: Space) {
  const userId = useAuthStore((state) => state.user_id);
  const client = useQueryClient();
  // The Space for sessions older than Spaces: the history doesn't assign them to any.
  const spaceId = isLegacySpace(space) ? undefined : space.id;
  const { data, isPending, isError, isPlaceholderData, refetch } = useQuery({
    ...historyQuery(userId, { includeTasks: true, spaceId }),
    ...REFRESHING,
    placeholderData: () =>
      client.getQueryData<GroupedHistoryProject[]>(historyQuery(userId, WITHOUT_TASKS).queryKey),
  });
  return {
    sessions: data ?? NO_SESSIONS,
    isLoading: isPending,
    /** The tasks may take longer than the sessions. */
    isLoadingTasks: isPending || isPlaceholderData,
    /** What was loaded before stays. */
    hasFailed: isError && !data,
    reload: () => void refetch(),
  };
}
