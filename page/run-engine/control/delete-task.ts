import type { StoredHistory } from '#api/cloud.ts';
import { getAuthStore } from '#page/foundation/account/auth-store.ts';
import { getHost } from '#page/foundation/host.tsx';
import { ignoreGone } from '#page/foundation/requests/service-response.ts';
import { deleteTaskHistory } from '../chat/reporting/run-history.ts';
import { deleteTaskRecord } from '../chat/transcript/task-records.ts';
import { fetchProjectRuns, isUnfinishedRun } from '../events/index.ts';
import { projectStore } from '../projects/project-store.ts';
import { forgetTask } from '../projects/shown-changes.ts';
import { endWork } from './stop-task.ts';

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

async function stopIfAtWork(projectId: string, taskId: string): Promise<void> {
  // An unreachable backend has no agents at work.
  const { runs } = await fetchProjectRuns(projectId).catch(() => ({ runs: [] }));
  const run = runs?.find(({ run_id }) => run_id === taskId);
  if (!run || !isUnfinishedRun(run.status)) return;
  await endWork(projectId, taskId).catch(ignoreGone);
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
