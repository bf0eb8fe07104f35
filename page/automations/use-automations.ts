import { useQuery } from '@tanstack/react-query';
import type { CloudTrigger } from '#api/automations.ts';
import type { GroupedHistoryProject } from '#api/cloud.ts';
import { fetchTriggers, triggerKeys } from '#page/automations/index.ts';
import { useAuthStore } from '#page/foundation/account/auth-store.ts';

/** The user's automations in all Spaces. */
export function useAutomations() {
  const userId = useAuthStore((state) => state.user_id);
  const { data, isError, isFetching, refetch } = useQuery({
    queryKey: [...triggerKeys.ofUser, userId],
    queryFn: () => fetchTriggers(),
  });
  return {
    /** Undefined until they are known. */
    automations: data,
    hasFailed: isError && !data,
    isLoading: isFetching,
    retry: () => void refetch(),
  };
}

/** An automation without a Space of its own belongs to that of its session. */
export function automationsOfSpace(
  automations: readonly CloudTrigger[],
  spaceId: string,
  sessions: readonly GroupedHistoryProject[],
): CloudTrigger[] {
  const sessionIds = new Set(sessions.map(({ project_id }) => project_id));
  return automations.filter(({ space_id, project_id }) =>
    space_id ? space_id === spaceId : project_id && sessionIds.has(project_id),
  );
}
