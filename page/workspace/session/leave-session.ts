import { noticeLeaving } from '#page/foundation/account/auth-store.ts';
import { isUserOccupied, noticeMovingOn } from '#page/foundation/moving-on.ts';
import { getPageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { toast } from '#page/kit/components/toaster.tsx';
import { deleteSession, endSession, isSessionEnded } from '#page/run-engine/control/index.ts';
import { getProjectStore } from '#page/run-engine/projects/index.ts';

/** Ends and leaves the session, and reports the result to the user. */
export async function endAndLeaveSession(projectId: string): Promise<void> {
  const hasMovedOn = noticeMovingOn();
  const hasLeft = noticeLeaving();
  try {
    await endSession(projectId);
  } catch (error) {
    console.error('[SpaceSidebar] Failed to achieve project:', error);
    if (!hasLeft()) toast.error(translate('layout.failed-to-end-project'));
    return;
  }
  // The user may have taken it up again while the cloud was slow.
  if (hasLeft() || !isSessionEnded(projectId)) return;
  const isShown = getProjectStore().activeProjectId === projectId;
  if (isShown && !hasMovedOn() && !isUserOccupied()) getPageTabStore().showWorkspaceStart();
  toast.success(translate('layout.project-ended-successfully'));
}

/** Deletes the session, and reports the result. `spaceId` is needed if it is only in the history. */
export async function deleteAndLeaveSession(
  projectId: string,
  spaceId?: string | null,
): Promise<void> {
  const hasLeft = noticeLeaving();
  let isHistoryGone: boolean;
  try {
    ({ isHistoryGone } = await deleteSession(projectId, spaceId));
  } catch (error) {
    console.error(`[SpaceSidebar] Failed to archive server project ${projectId}:`, error);
    if (!hasLeft()) toast.error(translate('layout.failed-to-delete-project'));
    return;
  }
  if (hasLeft()) return;
  if (isHistoryGone) toast.success(translate('layout.delete-project'));
  else toast.error(translate('layout.project-history-not-deleted'));
}
