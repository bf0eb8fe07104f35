import { shareChange } from '#page/foundation/spaces/shared-changes.ts';
import { getSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { proxyUpdateSpaceProject } from '#page/foundation/spaces/spaces-api.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { getNotices } from '../chat/neighbours.ts';
import { getProjectStore } from '../projects/project-store.ts';
import { stopSession } from './stop-task.ts';

/** Stops what runs in the session and marks it as complete; another message takes it up again. */
export async function endSession(projectId: string): Promise<void> {
  await stopSession(projectId);
  await setProjectAchieved(projectId, true);
}

/** Another message takes an ended session up again. */
export function reopenSession(projectId: string): void {
  if (!isSessionEnded(projectId)) return;
  setProjectAchieved(projectId, false).catch((error) => {
    console.error('[handleSend] Failed to resume achieved Project:', error);
    getNotices().error(translate('chat.resumed-session-save-failed'));
  });
}

export function isSessionEnded(projectId: string): boolean {
  return getSpaceStore().getProjectMeta(projectId)?.metadata?.status === 'completed';
}

/** At once on this page, then on the cloud. */
async function setProjectAchieved(
  projectId: string,
  achieved: boolean,
  achievedAt = Date.now(),
): Promise<void> {
  const session = getSpaceStore().getProjectMeta(projectId);
  if (!session) throw new Error('Project Space not found');
  const show = (metadata: Record<string, unknown>) =>
    getProjectStore().updateProject(projectId, { metadata });
  const metadata = achieved
    ? { status: 'completed', achievedAt }
    : { status: 'active', achievedAt: null };
  show(metadata);
  try {
    const { status } = await proxyUpdateSpaceProject(session.spaceId, projectId, { metadata });
    if (status) getSpaceStore().updateProjectMeta(projectId, { metadata, status });
    shareChange({ kind: 'session-set', projectId, metadata });
  } catch (error) {
    show({ status: session.metadata?.status, achievedAt: session.metadata?.achievedAt });
    throw error;
  }
}
