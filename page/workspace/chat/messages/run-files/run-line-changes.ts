import { skipToken, useQuery } from '@tanstack/react-query';
import { useEffect, useSyncExternalStore } from 'react';
import type { User } from '#api/user.ts';
import type { LineCounts } from '#page/files/index.ts';
import { useCurrentUser } from '#page/foundation/account/current-user.ts';
import { queryClient } from '#page/foundation/query-client.ts';
import { fetchRunChanges } from '#page/foundation/spaces/space-git.ts';
import { isLocalLegacySpaceId } from '#page/foundation/spaces/space-state.ts';
import { useSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { isUnfinishedRun, runProjectionStore } from '#page/run-engine/events/index.ts';
import { normalizeRelativePath } from '../../../run-reader/index.ts';

interface RunLineChanges {
  /** By the file's path in the Space. */
  counts: Map<string, LineCounts>;
  /** How many of the changed files the run has left. There may be even more. */
  remaining: number;
}

async function fetchCounts(
  runId: string,
  spaceId: string,
  user: User,
): Promise<RunLineChanges | null> {
  const changes = await fetchRunChanges(runId, spaceId, user);
  if (changes.available === false) return null;
  const counts: RunLineChanges['counts'] = new Map();
  for (const { path, added_lines: added, removed_lines: removed } of changes.files) {
    const relative = normalizeRelativePath(path);
    // Unknown for files that aren't text.
    if (!relative || added == null || removed == null) continue;
    counts.set(relative, { added, removed });
  }
  return { counts, remaining: changes.files.filter(({ status }) => status !== 'deleted').length };
}

/** The lines added and removed by a run, available once it has finished. All its cards share one request. */
export function useRunLineChanges(
  runId: string,
  projectId: string,
  isEnabled: boolean,
): RunLineChanges | null {
  const spaceId = useSpaceStore((state) => state.getProjectMeta(projectId)?.spaceId);
  const user = useCurrentUser();
  const isActive = useIsRunActive(projectId, runId);
  const canAsk = isEnabled && !isActive && user && spaceId && !isLocalLegacySpaceId(spaceId);
  const { data = null } = useQuery({
    queryKey: ['run-line-changes', spaceId, runId],
    queryFn: canAsk ? () => fetchCounts(runId, spaceId, user) : skipToken,
    staleTime: Number.POSITIVE_INFINITY,
    gcTime: Number.POSITIVE_INFINITY,
    retry: false,
  });
  useEffect(() => {
    // A resumed run changes more lines.
    if (isActive) queryClient.removeQueries({ queryKey: ['run-line-changes', spaceId, runId] });
  }, [isActive, spaceId, runId]);
  return isActive ? null : data;
}

function useIsRunActive(projectId: string, runId: string): boolean {
  return useSyncExternalStore(
    (listener) => runProjectionStore.subscribeProject(projectId, listener),
    () => isUnfinishedRun(runProjectionStore.getRun(projectId, runId)?.status),
  );
}
