import type { RunList } from '#api/backend.ts';
import { inParallel } from '#page/foundation/requests/in-parallel.ts';
import { isUnfinishedRun } from '../events/index.ts';

/** Runs that the backend keeps ("canonical-durable"), a stream of this page ("legacy-stream"), or both. */
export type ExecutionClass = 'idle' | 'canonical-durable' | 'legacy-stream' | 'mixed';

/** The browser limits connections to the backend, and other requests need some too. */
const LOOKUPS_AT_ONCE = 4;

interface ActiveRunsSearch {
  /** Sessions with a chat in this page. */
  openedIds: string[];
  /** All that the user has. */
  listedIds: string[];
  /** Whether a task is streaming in this page. */
  legacyActive: boolean;
  signal: AbortSignal;
  /** Without a session, those of all. */
  fetchRuns(projectId: string | undefined, signal: AbortSignal): Promise<unknown>;
}

/** Fails when the backend has no answer. */
export async function classifyActiveRuns(search: ActiveRunsSearch): Promise<ExecutionClass> {
  const { legacyActive, openedIds, listedIds, signal, fetchRuns } = search;
  const look = async (projectId?: string) =>
    hasActiveDurableRuns(await fetchRuns(projectId, signal));
  // Some backends can't look through all sessions at once. They either refuse, and then every
  // session is asked about, or wrongly find nothing, so the few opened sessions are always asked
  // about.
  const isAnyActive = await look().catch(() => null);
  const ids = new Set([...openedIds, ...(isAnyActive === null ? listedIds : [])]);
  let isDurable = isAnyActive === true;
  await inParallel(ids, LOOKUPS_AT_ONCE, async (id) => {
    if (!isDurable && !signal.aborted && (await look(id))) isDurable = true;
  });
  signal.throwIfAborted();
  if (isDurable) return legacyActive ? 'mixed' : 'canonical-durable';
  return legacyActive ? 'legacy-stream' : 'idle';
}

/** Throws for an invalid answer, which must not count as "nothing is running". */
function hasActiveDurableRuns(answer: unknown): boolean {
  const { runs } = (answer ?? {}) as Partial<RunList>;
  if (!Array.isArray(runs)) {
    throw new Error('Canonical Run registry returned an invalid response');
  }
  const [run] = runs;
  if (!run) return false;
  const { status } = run;
  if (typeof status !== 'string') {
    throw new Error('Canonical Run registry returned an invalid status');
  }
  if (!isUnfinishedRun(status)) {
    throw new Error(`Canonical Run registry ignored its active-status filter: ${status}`);
  }
  return true;
}
