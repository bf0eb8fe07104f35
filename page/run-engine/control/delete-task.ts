import type { StoredHistory } from '#api/cloud.ts';
import { getAuthStore } from '#page/foundation/account/auth-store.ts';
import { getHost } from '#page/foundation/host.tsx';
import { ignoreGone } from '#page/foundation/requests/service-response.ts';
import { deleteTaskHistory } from '../chat/reporting/run-history.ts';
import { deleteTaskRecord } from '../chat/transcript/task-records.ts';
import { projectStore } from '../projects/project-store.ts';
import { forgetTask } from '../projects/shown-changes.ts';
import { endWork } from './stop-task.ts';
import { isAtWork } from './tell-agents.ts';

/** Stops the task if it is running, then removes it with its files. */
export async function deleteTask(task: StoredHistory): Promise<void> {
  const { task_id: taskId, project_id: projectId } = task;
  // An unreachable backend has no agents at work.
  if (await isAtWork(projectId, taskId).catch(() => false)) {
    await endWork(projectId, taskId).catch(ignoreGone);
  }
  await deleteTaskHistory(task);
  await deleteTaskFiles(task);
  // Other tabs learn it from the record.
  void deleteTaskRecord(taskId);
  forgetTask(projectStore, { projectId, taskId });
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
