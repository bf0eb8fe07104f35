import { untilAnswered } from '#page/foundation/requests/repeat-lost-request.ts';
import { fetchProjectRuns, isUnfinishedRun } from '../events/index.ts';

/**
 * Gives the session's agents an order that is meant only for the task at work. When its answer is lost, it is
 * given again as long as that task is still at work, because it would pause or end the next one as well.
 */
export function tellAgents(
  { projectId, taskId }: { projectId: string; taskId: string | undefined },
  order: () => Promise<unknown>,
  isStillWanted?: () => boolean,
): Promise<void> {
  return untilAnswered(async (isRepeated) => {
    if (!isRepeated || (await isAtWork(projectId, taskId))) await order();
  }, isStillWanted);
}

/** Without an id, any task of the session counts. */
export async function isAtWork(projectId: string, taskId: string | undefined): Promise<boolean> {
  const { runs = [] } = await fetchProjectRuns(projectId);
  return runs.some(
    ({ run_id, status }) => isUnfinishedRun(status) && (!taskId || run_id === taskId),
  );
}
