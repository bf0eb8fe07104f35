import { getSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { proxyUpdateSpaceProject } from '#page/foundation/spaces/spaces-api.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { getNotices } from '../chat/neighbours.ts';
import { getProjectStore } from '../projects/project-store.ts';
import { stopSession } from './stop-task.ts';

/** Stops what runs in the session and marks it as complete; another message takes it up again. */
export async function endSession(projectId: string): Promise<void> {
  await stopSession(projectId);
  await setProjectAchieved({ projectId, achieved: true });
}

/** Another message takes an ended session up again. */
export function reopenSession(projectId: string): void {
  if (!isSessionEnded(projectId)) return;
  setProjectAchieved({ projectId, achieved: false }).catch((error) => {
    console.error('[handleSend] Failed to resume achieved Project:', error);
    getNotices().error(translate('chat.resumed-session-save-failed'));
  });
}

export function isSessionEnded(projectId: string): boolean {
  return getSpaceStore().getProjectMeta(projectId)?.metadata?.status === 'completed';
}

interface SessionEnd {
  projectId: string;
  /** False takes the session up again. */
  achieved: boolean;
  achievedAt?: number;
}

/** At once on this page, then on the cloud. */
async function setProjectAchieved(end: SessionEnd): Promise<void> {
  const { projectId, achieved, achievedAt = Date.now() } = end;
  const { getProjectMeta, updateProjectMeta } = getSpaceStore();
  const before = getProjectMeta(projectId);
  if (!before?.spaceId) throw new Error('Project Space not found');

  const write = (metadata: Record<string, unknown>, status: string) => {
    if (getProjectStore().projects[projectId]) {
      getProjectStore().updateProject(projectId, { metadata });
    }
    updateProjectMeta(projectId, { metadata, status });
  };
  const metadata = achieved
    ? { status: 'completed', achievedAt }
    : { status: 'active', achievedAt: null };
  write(metadata, before.status);
  try {
    const { status } = await proxyUpdateSpaceProject(before.spaceId, projectId, { metadata });
    if (status) updateProjectMeta(projectId, { metadata, status });
  } catch (error) {
    write(
      { status: before.metadata?.status, achievedAt: before.metadata?.achievedAt },
      before.status,
    );
    throw error;
  }
}
