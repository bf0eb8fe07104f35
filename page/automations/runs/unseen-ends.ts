import type { ExecutionChange } from '#api/automations.ts';
import type { RunRecord } from '#api/backend.ts';
import { proxyFetchSpaceProjects } from '#page/foundation/spaces/spaces-api.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { fetchProjectRuns, stepTimestampMs } from '#page/run-engine/events/index.ts';
import { listProjectFollowUps } from '#page/run-engine/follow-up-requests.ts';
import { getProjectStore } from '#page/run-engine/projects/index.ts';
import { findTrigger } from '../trigger-queries.ts';
import {
  changeTriggerTask,
  followUpIdOf,
  listTriggerTasks,
  type TriggerTask,
} from './trigger-task-store.ts';
import { withdrawRun } from './withdraw-run.ts';

const LOOK_AGAIN_MS = 15_000;
/** A task that has no run after this time will never get one. */
const BEGUN_WITHIN_MS = 10 * 60_000;

/**
 * Finds the ends of runs that no page was following, for example after a reload. Asks the backend only while
 * automations are at work.
 */
export function watchUnseenEnds(report: (executionId: string, end: ExecutionChange) => void): void {
  /**
   * A page that follows a run knows more about its end than the backend's list, so it has until the next
   * look to report it first.
   */
  let endedBefore = new Set<string>();

  async function look(): Promise<void> {
    const ended = new Set<string>();
    const runLists = new Map<string, Promise<RunRecord[] | null>>();
    for (const task of listTriggerTasks()) {
      if (task.event || task.end) continue;
      const end = task.chatTaskId ? await findEnd(task, runLists) : await findCancellation(task);
      if (!end) continue;
      if (!endedBefore.has(task.executionId)) {
        ended.add(task.executionId);
        continue;
      }
      if (task.chatTaskId) report(task.executionId, end);
      else await withdrawRun(task);
    }
    endedBefore = ended;
  }

  let isLooking = false;
  setInterval(() => {
    if (isLooking) return;
    isLooking = true;
    look()
      .catch((error) => console.error('Failed to look after the runs of automations:', error))
      .finally(() => {
        isLooking = false;
      });
  }, LOOK_AGAIN_MS);
}

/** `runLists` has the runs of each session that was already asked for. */
async function findEnd(
  task: TriggerTask,
  runLists: Map<string, Promise<RunRecord[] | null>>,
): Promise<ExecutionChange | null> {
  const { projectId = '' } = task;
  const list =
    runLists.get(projectId) ??
    fetchProjectRuns(projectId).then(
      ({ runs = [] }) => runs,
      () => null,
    );
  runLists.set(projectId, list);
  const runs = await list;
  return runs && endOf(task, runs);
}

async function findCancellation(task: TriggerTask): Promise<ExecutionChange | null> {
  return (await isForgotten(task)) ? { status: 'cancelled' } : null;
}

/**
 * Whether a queued task is gone without having started. The page may have been closed while the user removed
 * the task, or another window may have deleted the session or the automation.
 */
async function isForgotten({ projectId, triggerId, executionId }: TriggerTask): Promise<boolean> {
  if (!projectId || !triggerId) return false;
  const trigger = await findTrigger(triggerId);
  if (trigger === null) return true;
  const project = getProjectStore().projects[projectId];
  if (project) {
    if (project.queuedMessages.some((one) => one.executionId === executionId)) return false;
    const waiting = await listProjectFollowUps(projectId);
    if (waiting.some(({ request_id }) => request_id === followUpIdOf(executionId))) return false;
    return !(await hasBegun(projectId, executionId));
  }
  if (!trigger?.space_id) return false;
  const sessions = await proxyFetchSpaceProjects(trigger.space_id);
  return !sessions.some(({ id, status }) => id === projectId && status !== 'archived');
}

/** Also records it, because the browser had no room for that at the time. */
async function hasBegun(projectId: string, executionId: string): Promise<boolean> {
  const { runs = [] } = await fetchProjectRuns(projectId);
  const run = runs.find(({ run_id }) => run_id.endsWith(executionId));
  if (run) changeTriggerTask(executionId, { chatTaskId: run.run_id });
  return run !== undefined;
}

function endOf(
  { chatTaskId, takenAt, isInterrupted }: TriggerTask,
  runs: RunRecord[],
): ExecutionChange | null {
  const run = runs.find(({ run_id }) => run_id === chatTaskId);
  const completed_at = new Date(stepTimestampMs(run?.updated_at) || Date.now()).toISOString();
  switch (run?.status) {
    case 'completed':
    case 'cancelled':
      return { status: run.status, completed_at };
    case 'failed':
      return { status: 'failed', completed_at };
    case 'interrupted':
      if (isInterrupted) return null;
      return {
        status: 'failed',
        completed_at,
        error_message: translate('chat.run-interrupted-title'),
        is_resumable: true,
      };
    case undefined: {
      if (Date.now() - takenAt < BEGUN_WITHIN_MS) return null;
      const error_message = translate('chat.run-no-final-response');
      return { status: 'failed', completed_at, error_message };
    }
    default:
      return null;
  }
}
