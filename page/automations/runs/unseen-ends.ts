import type { ExecutionChange } from '#api/automations.ts';
import type { RunRecord } from '#api/backend.ts';
import { ignoreGone } from '#page/foundation/requests/service-response.ts';
import { proxyFetchSpaceProjects } from '#page/foundation/spaces/spaces-api.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { fetchProjectRuns } from '#page/run-engine/events/index.ts';
import {
  cancelFollowUpRequest,
  listProjectFollowUps,
} from '#page/run-engine/follow-ups/follow-ups.ts';
import { getProjectStore } from '#page/run-engine/projects/project-store.ts';
import { findTrigger } from '../trigger-queries.ts';
import { followUpIdOf, listTriggerTasks, type TriggerTask } from './trigger-task-store.ts';

const LOOK_AGAIN_MS = 15_000;
/** A page that was closed too early begins the task within this time. */
const BEGUN_WITHIN_MS = 10 * 60_000;

/**
 * Finds the ends of runs that no page was following, as after a reload. Asks the backend only while
 * automations are at work. Returns a function that stops it.
 */
export function watchUnseenEnds(
  report: (executionId: string, end: ExecutionChange) => Promise<void>,
): () => void {
  /** Whoever follows a run can say more about its end, and gets until the next look to do so. */
  let seenEnded = new Set<string>();

  async function look(): Promise<void> {
    const open = listTriggerTasks().filter(({ event, end }) => !event && !end);
    const atWork = open.filter(({ chatTaskId }) => chatTaskId);
    const ended = new Set<string>();
    for (const projectId of new Set(atWork.map((task) => task.projectId ?? ''))) {
      const runs = await fetchProjectRuns(projectId).then(
        (list) => list.runs ?? [],
        () => null,
      );
      if (!runs) continue;
      for (const task of atWork) {
        const end = task.projectId === projectId && endOf(task, runs);
        if (!end) continue;
        if (seenEnded.has(task.executionId)) await report(task.executionId, end);
        else ended.add(task.executionId);
      }
    }
    for (const task of open) {
      if (task.chatTaskId || !(await isForgotten(task))) continue;
      if (seenEnded.has(task.executionId)) {
        await withdraw(task);
        await report(task.executionId, { status: 'cancelled' });
      } else ended.add(task.executionId);
    }
    seenEnded = ended;
  }

  let isLooking = false;
  const timer = setInterval(() => {
    if (isLooking) return;
    isLooking = true;
    look()
      .catch((error) => console.error('Failed to look after the runs of automations:', error))
      .finally(() => {
        isLooking = false;
      });
  }, LOOK_AGAIN_MS);
  return () => clearInterval(timer);
}

/**
 * Whether nothing is left of a task that was to wait in its session. The page may have been closed while the
 * user removed it, or another window has deleted the session at the same moment.
 */
async function isForgotten({ projectId, triggerId, executionId }: TriggerTask): Promise<boolean> {
  if (!projectId || !triggerId) return false;
  const project = getProjectStore().projects[projectId];
  if (project) {
    if (project.queuedMessages.some((one) => one.executionId === executionId)) return false;
    const waiting = await listProjectFollowUps(projectId);
    if (waiting.some(({ request_id }) => request_id === followUpIdOf(executionId))) return false;
    const { runs = [] } = await fetchProjectRuns(projectId);
    return !runs.some(({ run_id }) => run_id.endsWith(executionId));
  }
  const { space_id: spaceId } = (await findTrigger(triggerId)) ?? {};
  if (!spaceId) return false;
  const sessions = await proxyFetchSpaceProjects(spaceId);
  return !sessions.some(({ id, status }) => id === projectId && status !== 'archived');
}

async function withdraw({ projectId = '', executionId }: TriggerTask): Promise<void> {
  await cancelFollowUpRequest(projectId, followUpIdOf(executionId)).catch(ignoreGone);
}

function endOf({ chatTaskId, takenAt }: TriggerTask, runs: RunRecord[]): ExecutionChange | null {
  const run = runs.find(({ run_id }) => run_id === chatTaskId);
  const completed_at = new Date((run?.updated_at ?? 0) * 1000 || Date.now()).toISOString();
  switch (run?.status) {
    case 'completed':
    case 'cancelled':
      return { status: run.status, completed_at };
    case 'failed':
      return { status: 'failed', completed_at };
    case 'interrupted':
      return {
        status: 'failed',
        completed_at,
        error_message: translate('chat.run-interrupted-title'),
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
