import type { StoredHistory } from '#api/cloud.ts';
import { answerInTime } from '#page/foundation/requests/answer-in-time.ts';
import { localDelete } from '#page/foundation/requests/local-backend.ts';
import { at } from '#page/foundation/requests/paths.ts';
import { untilAnswered } from '#page/foundation/requests/repeat-lost-request.ts';
import { ignoreGone, isNotFound } from '#page/foundation/requests/service-response.ts';
import { reloadHistory } from '#page/foundation/spaces/grouped-history.ts';
import { shareChange } from '#page/foundation/spaces/shared-changes.ts';
import { getSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { proxyUpdateSpaceProject } from '#page/foundation/spaces/spaces-api.ts';
import { deleteTaskHistory } from '../chat/reporting/run-history.ts';
import { deleteTaskRecords } from '../chat/transcript/task-records.ts';
import { fetchSessionHistory } from '../projects/history-actions.ts';
import { projectStore } from '../projects/project-store.ts';
import { forgetSession } from '../projects/shown-changes.ts';
import { reportRun } from '../reports.ts';
import { deleteTaskFiles } from './delete-task.ts';
import { withdrawQueue } from './message-queue.ts';
import { stopSession } from './stop-task.ts';

/**
 * Removes all that is kept of the session, as far as the services can be reached. Returns whether its
 * history is gone too; fails when the session itself stays. The Space is for a session that only the
 * history knows.
 */
export async function deleteSession(
  projectId: string,
  historySpaceId?: string | null,
): Promise<{ isHistoryGone: boolean }> {
  const { getProjectMeta, activeSpaceId } = getSpaceStore();
  const spaceId = getProjectMeta(projectId)?.spaceId ?? historySpaceId ?? activeSpaceId;
  // This comes first: if the cloud refuses, nothing has been deleted yet, and from here on no
  // automation can start a task in the session.
  if (spaceId) {
    const archived = proxyUpdateSpaceProject(spaceId, projectId, { status: 'archived' });
    await answerInTime(archived).catch(ignoreGone);
  }
  await reportRun('sessionsDeleted', { projectIds: [projectId] });
  // Once the work is stopped, the next waiting message would begin.
  await withdrawQueue(projectId);
  await stopSession(projectId).catch((error) =>
    console.warn(`[SpaceSidebar] Failed to stop the work of ${projectId}:`, error),
  );
  const isHistoryGone = await deleteHistory(projectId);
  await localDelete(at('/chat/{projectId}', { projectId })).catch(() => {});

  forgetSession(projectStore, projectId);
  shareChange({ kind: 'session-deleted', projectId });
  if (isHistoryGone) void deleteTaskRecords(projectId);
  // What remains is listed again, so that the user can see it and try again.
  else void reloadHistory();
  return { isHistoryGone };
}

async function deleteHistory(projectId: string): Promise<boolean> {
  let tasks: StoredHistory[];
  try {
    const history = await answerInTime(untilAnswered(() => fetchSessionHistory(projectId)));
    tasks = history.tasks;
  } catch (error) {
    console.warn(`[SpaceSidebar] No grouped history for project ${projectId}:`, error);
    return isNotFound(error);
  }
  const deleted = await Promise.all(
    tasks.map(async (task) => {
      const deletion = isHistoryDeleted(task);
      await deleteTaskFiles({ ...task, project_id: task.project_id || projectId });
      return deletion;
    }),
  );
  return deleted.every(Boolean);
}

async function isHistoryDeleted(task: StoredHistory): Promise<boolean> {
  try {
    await deleteTaskHistory(task);
    return true;
  } catch (error) {
    console.error(`[SpaceSidebar] Failed to delete history task ${task.task_id}:`, error);
    return false;
  }
}
