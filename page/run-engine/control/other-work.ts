import type { RunRecord } from '#api/backend.ts';
import { localPost } from '#page/foundation/requests/local-backend.ts';
import { at } from '#page/foundation/requests/paths.ts';
import { findSessionStream } from '../chat/stream/task-streams.ts';
import { findRecorded } from '../chat/task/recorded-tasks.ts';
import { getTaskRecord, isTaskDeleted } from '../chat/transcript/task-records.ts';
import { fetchProjectRuns, isUnfinishedRun } from '../events/index.ts';
import { getProjectStore } from '../projects/project-store.ts';

/**
 * Whether a run is at work that this page doesn't show yet, such as one from another tab. Also
 * loads its task.
 */
export async function isAtWorkElsewhere(projectId: string): Promise<boolean> {
  // Whatever begins in the session is told by its stream. A message need not wait for another answer.
  if (findSessionStream(projectId)) return false;
  const { runs = [] } = await fetchProjectRuns(projectId).catch(() => ({ runs: [] }));
  const unfinished = runs.filter(({ status }) => isUnfinishedRun(status));
  await Promise.all(unfinished.filter(isUnwanted).map(endRun));
  const isElsewhere = unfinished.some((run) => !isFollowed(run.run_id) && !isUnwanted(run));
  if (isElsewhere) {
    getProjectStore().setHistoryLoadIncomplete(projectId, true);
    void getProjectStore().hydrateProjectFromCloudHistory(projectId);
  }
  return isElsewhere;
}

/** The user has stopped or deleted it while the backend couldn't be told. */
function isUnwanted({ run_id }: RunRecord): boolean {
  return isTaskDeleted(run_id) || getTaskRecord(run_id)?.stoppedAt !== undefined;
}

/** The backend takes no other task before. If this fails, it refuses the next one, which tries again. */
async function endRun({ run_id: runId }: RunRecord): Promise<void> {
  const cancellation = { request_id: `cancel:${runId}`, reason: 'explicit_cancel_from_desktop_ui' };
  await localPost(at('/runs/{runId}/cancel', { runId }), cancellation).catch((error) =>
    console.warn(`Run ${runId} goes on, though its task is over:`, error),
  );
}

/** This page doesn't follow an interrupted run that another tab has just resumed. */
function isFollowed(runId: string): boolean {
  const task = findRecorded(runId)?.transcript.task;
  return task !== undefined && task.durableRunStatus !== 'interrupted';
}
