import type { RunRecord } from '#api/backend.ts';
import { findSessionStream } from '../chat/stream/task-streams.ts';
import { findRecorded } from '../chat/task/recorded-tasks.ts';
import { isTaskDeleted } from '../chat/transcript/task-records.ts';
import { fetchProjectRuns, isUnfinishedRun } from '../events/index.ts';
import { getProjectStore } from '../projects/project-store.ts';

/** How long a message waits for the list of runs. */
const LISTING_MS = 300;

/**
 * Whether a run is at work that this page doesn't show yet, such as one from another tab. Also
 * loads its task. The run of a deleted task doesn't count, because the next message ends it.
 */
export async function isAtWorkElsewhere(projectId: string): Promise<boolean> {
  // Whatever begins in the session is told by its stream. A message need not wait for another answer.
  if (findSessionStream(projectId)) return false;
  const listing = fetchProjectRuns(projectId).then(
    ({ runs }) => runs ?? [],
    () => [],
  );
  // The message must not wait for a backend that is still starting.
  const late = new Promise<RunRecord[]>((resolve) => setTimeout(() => resolve([]), LISTING_MS));
  const runs = await Promise.race([listing, late]);
  const isElsewhere = runs.some(
    ({ run_id, status }) =>
      isUnfinishedRun(status) && !isFollowed(run_id) && !isTaskDeleted(run_id),
  );
  if (isElsewhere) {
    getProjectStore().setHistoryLoadIncomplete(projectId, true);
    void getProjectStore().hydrateProjectFromCloudHistory(projectId);
  }
  return isElsewhere;
}

/** This page doesn't follow an interrupted run that another tab has just resumed. */
function isFollowed(runId: string): boolean {
  const task = findRecorded(runId)?.transcript.task;
  return task !== undefined && task.durableRunStatus !== 'interrupted';
}
