import { localGet, localPut } from '#page/foundation/requests/local-backend.ts';
import { at } from '#page/foundation/requests/paths.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { toast } from '#page/kit/components/toaster.tsx';
import { activeTaskOf } from '#page/run-engine/projects/nav-lead-sync.ts';
import { getProjectStore } from '#page/run-engine/projects/project-store.ts';
import { setProjectAchieved } from '../chat/panel/index.ts';
import { leaveSession } from './leave-session.ts';

/** Stops what runs in the session and marks it as complete; another message takes it up again. */
export async function endSession(projectId: string): Promise<void> {
  try {
    await stopSessionWork(projectId);
    await setProjectAchieved({ projectId, achieved: true });
    leaveSession(projectId);
    toast.success(translate('layout.project-ended-successfully'), { closeButton: true });
  } catch (error) {
    console.error('[SpaceSidebar] Failed to achieve project:', error);
    toast.error(translate('layout.failed-to-end-project'), { closeButton: true });
  }
}

/** Fails when the backend can't be told, and then the agents go on. */
export async function stopSessionWork(projectId: string): Promise<void> {
  const chat = getProjectStore().getActiveChatStore(projectId);
  const task = activeTaskOf(chat);
  const isAtWork = task
    ? task.status === 'running' || task.status === 'pause' || task.isPending
    : await isBackendAtWork(projectId);
  if (!isAtWork) return;
  await localPut(at('/task/{projectId}/take-control', { projectId }), { action: 'stop' });
  const { activeTaskId, stopTask, setIsPending } = chat?.getState() ?? {};
  if (!task || !activeTaskId) return;
  stopTask?.(activeTaskId);
  setIsPending?.(activeTaskId, false);
}

/** Its run may have been started before this page was loaded. */
async function isBackendAtWork(projectId: string): Promise<boolean> {
  const { has_lock, status } = await localGet(at('/chat/{projectId}/status', { projectId }));
  return has_lock && status !== 'done';
}
