import type { RunList } from '#api/backend.ts';
import { inParallel } from '#api/in-parallel.ts';
import { REQUESTS_AT_ONCE, resolveLocalBaseUrl } from '#page/foundation/requests/connection.ts';
import { getSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { taskStreams } from './chat/stream/task-streams.ts';
import { fetchUnfinishedRuns, isUnfinishedRun, runProjectionStore } from './events/index.ts';
import { getProjectStore } from './projects/project-store.ts';

/** Runs that the backend keeps ("canonical-durable"), a stream of this page ("legacy-stream"), or both. */
export type ExecutionClass = 'idle' | 'canonical-durable' | 'legacy-stream' | 'mixed';

/** What would be interrupted if the user left now: in all sessions, and whichever tab began it. */
export async function findActiveRuns(signal: AbortSignal): Promise<ExecutionClass> {
  // The backend hasn't started yet, and neither has any work.
  if (!(await resolveLocalBaseUrl())) return 'idle';
  const { projects } = getProjectStore();
  const openedIds = Object.keys(projects).filter((id) => projects[id]?.chat);
  // Tasks in the backend's journal go on without this page, so the backend is asked about them.
  const isInJournal = (taskId: string) =>
    openedIds.some((projectId) => runProjectionStore.getRun(projectId, taskId));
  return classifyActiveRuns({
    openedIds,
    listedIds: getSpaceStore()
      .getProjectsForSpace()
      .map(({ id }) => id),
    legacyActive: [...activeTaskIds(), ...streamedTaskIds()].some((id) => !isInJournal(id)),
    signal,
    fetchRuns: fetchUnfinishedRuns,
  });
}

function activeTaskIds(): string[] {
  const { activeTaskId, tasks } = getProjectStore().getActiveChatStore()?.getState() ?? {};
  const { type, status } = tasks?.[activeTaskId ?? ''] ?? {};
  return activeTaskId && !type && (status === 'running' || status === 'pause')
    ? [activeTaskId]
    : [];
}

function streamedTaskIds(): string[] {
  return [...taskStreams].flatMap(([id, { isPlayback }]) => (isPlayback ? [] : id));
}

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
  await inParallel(ids, REQUESTS_AT_ONCE, async (id) => {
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
