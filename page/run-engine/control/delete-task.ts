import type { StoredHistory } from '#api/cloud.ts';
import { getAuthStore } from '#page/foundation/account/auth-store.ts';
import { getHost } from '#page/foundation/host.tsx';
import { cloudDelete } from '#page/foundation/requests/cloud.ts';
import { localPut } from '#page/foundation/requests/local-backend.ts';
import { at } from '#page/foundation/requests/paths.ts';
import { ignoreGone, requireAccepted } from '#page/foundation/requests/service-response.ts';
import { deleteTaskRecord, getTaskRecord } from '../chat/transcript/task-records.ts';
import { fetchProjectRuns, isUnfinishedRun } from '../events/index.ts';
import { projectStore } from '../projects/project-store.ts';
import { forgetTask } from '../projects/shown-changes.ts';

/** Stops the task if it is running, then removes it with its files. */
export async function deleteTask(task: StoredHistory): Promise<void> {
  const { task_id: taskId, project_id: projectId } = task;
  await stopIfAtWork(projectId, taskId);
  await deleteTaskHistory(task);
  await deleteTaskFiles(task);
  // Other tabs learn it from the record.
  void deleteTaskRecord(taskId);
  forgetTask(projectStore, { projectId, taskId });
}

/** Forgets a task that never started its work, also in the cloud's history, which may have it already. */
export function deleteUnstartedTask(taskId: string): void {
  const { historyId } = getTaskRecord(taskId) ?? {};
  void deleteTaskRecord(taskId);
  if (!historyId) return;
  deleteTaskHistory({ id: historyId }).catch((error) =>
    console.error(`Failed to delete the history record of task ${taskId}:`, error),
  );
}

async function stopIfAtWork(projectId: string, taskId: string): Promise<void> {
  // An unreachable backend has no agents at work.
  const { runs } = await fetchProjectRuns(projectId).catch(() => ({ runs: [] }));
  const run = runs?.find(({ run_id }) => run_id === taskId);
  if (!run || !isUnfinishedRun(run.status)) return;
  const path = at('/task/{projectId}/take-control', { projectId });
  await localPut(path, { action: 'stop' }).catch(ignoreGone);
}

export async function deleteTaskHistory({ id }: { id: string | number }): Promise<void> {
  if (!id) return;
  const path = at('/api/v1/chat/history/{historyId}', { historyId: id });
  await cloudDelete(path)
    .then((answer) => requireAccepted(answer))
    .catch(ignoreGone);
}

/** Never fails: only this computer can have some. */
export async function deleteTaskFiles({ task_id, project_id }: StoredHistory): Promise<void> {
  const { email } = getAuthStore();
  const { desktopIpc } = getHost();
  if (!task_id || !email || !desktopIpc) return;
  try {
    await desktopIpc.invoke('delete-task-files', email, task_id, project_id);
  } catch (error) {
    console.warn(`Local file cleanup failed for task ${task_id}:`, error);
  }
}
