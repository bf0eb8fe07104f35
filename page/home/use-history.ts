import { useQuery } from '@tanstack/react-query';
import type { GroupedHistoryProject } from '#api/cloud.ts';
import { useAuthStore } from '#page/foundation/account/auth-store.ts';
import { historyQuery } from '#page/foundation/spaces/grouped-history.ts';

const NO_SESSIONS: GroupedHistoryProject[] = [];
/** Coming back to the window within this time loads nothing. */
const FRESH_MS = 30_000;

/**
 * The cloud's history of all sessions. What was loaded before is shown at once and then renewed. The tasks,
 * of which there may be many, come only when they are asked for.
 */
export function useHistory({ includeTasks }: { includeTasks: boolean }) {
  const userId = useAuthStore((state) => state.user_id);
  const { data, isPending, isError, isPlaceholderData, refetch } = useQuery({
    ...historyQuery(userId, includeTasks),
    placeholderData: (last, query) => (query?.queryKey[1] === userId ? last : undefined),
    refetchOnMount: 'always',
    staleTime: FRESH_MS,
  });
  return {
    sessions: data ?? NO_SESSIONS,
    isLoading: isPending,
    /** Whether the tasks are still on their way. */
    isLoadingTasks: isPending || (includeTasks && isPlaceholderData),
    hasFailed: isError,
    reload: () => void refetch(),
  };
}
