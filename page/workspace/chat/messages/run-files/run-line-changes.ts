import { useEffect, useState, useSyncExternalStore } from 'react';
import type { User } from '#api/user.ts';
import type { LineCounts } from '#page/files/index.ts';
import { useCurrentUser } from '#page/foundation/account/current-user.ts';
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

/** Keyed by Space and run, so that all cards of a run share one request. */
const fileChangeStatsCache = new Map<string, Promise<RunLineChanges | null>>();

function loadRunLineChanges(
  runId: string,
  spaceId: string,
  user: User,
): Promise<RunLineChanges | null> {
  const key = `${spaceId}:${runId}`;
  const known = fileChangeStatsCache.get(key);
  if (known) return known;
  const loading = fetchCounts(runId, spaceId, user).catch(() => {
    if (fileChangeStatsCache.get(key) === loading) fileChangeStatsCache.delete(key);
    return null;
  });
  fileChangeStatsCache.set(key, loading);
  return loading;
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

/** The lines added and removed by a run, available once it has finished. */
export function useRunLineChanges(
  runId: string,
  projectId: string,
  isEnabled: boolean,
): RunLineChanges | null {
  const spaceId = useSpaceStore((state) => state.getProjectMeta(projectId)?.spaceId);
  const user = useCurrentUser();
  const isActive = useIsRunActive(projectId, runId);
  const [changes, setChanges] = useState<RunLineChanges | null>(null);
  useEffect(() => {
    setChanges(null);
    if (!spaceId) return;
    // A resumed run changes more lines.
    if (isActive) fileChangeStatsCache.delete(`${spaceId}:${runId}`);
    if (isActive || !isEnabled || !user || isLocalLegacySpaceId(spaceId)) return;
    let isCurrent = true;
    void loadRunLineChanges(runId, spaceId, user).then((loaded) => {
      if (isCurrent) setChanges(loaded);
    });
    return () => {
      isCurrent = false;
    };
  }, [isEnabled, user, runId, spaceId, isActive]);
  return changes;
}

function useIsRunActive(projectId: string, runId: string): boolean {
  return useSyncExternalStore(
    (listener) => runProjectionStore.subscribeProject(projectId, listener),
    () => isUnfinishedRun(runProjectionStore.getRun(projectId, runId)?.status),
  );
}
