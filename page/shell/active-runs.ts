import type { RunList } from '#api/backend.ts';
import { isUnfinishedRun } from '#page/run-engine/events/index.ts';

/** Runs that the backend keeps ("canonical-durable"), a stream of this page ("legacy-stream"), or both. */
export type ExecutionClass = 'idle' | 'canonical-durable' | 'legacy-stream' | 'mixed';

/** The browser limits connections to the backend, and other requests need some too. */
const LOOKUPS_AT_ONCE = 4;

interface ActiveRunsSearch {
  projectIds: string[];
  /** Whether a task is streaming in this page. */
  legacyActive: boolean;
  signal: AbortSignal;
  fetchRuns(projectId: string, signal: AbortSignal): Promise<unknown>;
}

/** Fails when the backend has no answer. */
export async function classifyActiveRuns(search: ActiveRunsSearch): Promise<ExecutionClass> {
  const { legacyActive, signal, fetchRuns } = search;
  const waiting = [...new Set(search.projectIds)].filter(Boolean);
  let isDurable = false;
  async function lookUp(): Promise<void> {
    for (let id = waiting.pop(); id && !signal.aborted; id = waiting.pop()) {
      if (hasActiveDurableRuns(await fetchRuns(id, signal))) isDurable = true;
    }
  }
  await Promise.all(Array.from({ length: LOOKUPS_AT_ONCE }, lookUp));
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
