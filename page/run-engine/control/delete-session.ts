import type { StoredHistory } from '#api/cloud.ts';
import { getAuthStore } from '#page/foundation/account/auth-store.ts';
import { getHost } from '#page/foundation/host.tsx';
import { cloudDelete, cloudGet } from '#page/foundation/requests/cloud.ts';
import { localDelete } from '#page/foundation/requests/local-backend.ts';
import { at } from '#page/foundation/requests/paths.ts';
import { isNotFound } from '#page/foundation/requests/service-response.ts';
import { getSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { proxyUpdateSpaceProject } from '#page/foundation/spaces/spaces-api.ts';
import { getProjectStore } from '../projects/project-store.ts';
import { requireAccepted } from './refusal.ts';
import { stopSession } from './stop-work.ts';

/**
 * Removes all that is kept of the session, as far as the services can be reached. Returns whether its
 * history is gone too; fails when the session itself stays.
 */
export async function deleteSession(projectId: string): Promise<{ isHistoryGone: boolean }> {
  const { getProjectMeta, activeSpaceId } = getSpaceStore();
  const spaceId = getProjectMeta(projectId)?.spaceId ?? activeSpaceId;
  await stopSession(projectId).catch((error) =>
    console.warn(`[SpaceSidebar] Failed to stop the work of ${projectId}:`, error),
  );
  const isHistoryGone = await deleteHistory(projectId);
  await localDelete(at('/chat/{projectId}', { projectId })).catch(() => {});

  // Listed still, it would come back with the next sync: the user had better know and try again.
  if (spaceId) await archiveProject(spaceId, projectId);
  getProjectStore().removeProject(projectId);
  getSpaceStore().removeProjectMeta(projectId);
  return { isHistoryGone };
}

async function archiveProject(spaceId: string, projectId: string): Promise<void> {
  try {
    await proxyUpdateSpaceProject(spaceId, projectId, { status: 'archived' });
  } catch (error) {
    if (!isNotFound(error)) throw error;
  }
}

async function deleteHistory(projectId: string): Promise<boolean> {
  let tasks: StoredHistory[];
  try {
    const path = at('/api/v1/chat/histories/grouped/{projectId}', { projectId });
    tasks = (await cloudGet(path, { include_tasks: true })).tasks ?? [];
  } catch (error) {
    console.warn(`[SpaceSidebar] No grouped history for project ${projectId}:`, error);
    return isNotFound(error);
  }
  const deleted = await Promise.all(
    tasks.map(async (task) => {
      const [isDeleted] = await Promise.all([deleteRecord(task), deleteFiles(task, projectId)]);
      return isDeleted;
    }),
  );
  return deleted.every(Boolean);
}

async function deleteRecord({ id, task_id }: StoredHistory): Promise<boolean> {
  if (!id) return true;
  try {
    requireAccepted(await cloudDelete(at('/api/v1/chat/history/{historyId}', { historyId: id })));
    return true;
  } catch (error) {
    if (isNotFound(error)) return true;
    console.error(`[SpaceSidebar] Failed to delete history task ${task_id}:`, error);
    return false;
  }
}

async function deleteFiles({ task_id, project_id }: StoredHistory, projectId: string) {
  const { email } = getAuthStore();
  const { desktopIpc } = getHost();
  if (!task_id || !email || !desktopIpc) return;
  try {
    await desktopIpc.invoke('delete-task-files', email, task_id, project_id || projectId);
  } catch (error) {
    console.warn(`[SpaceSidebar] Local file cleanup failed for task ${task_id}:`, error);
  }
}
