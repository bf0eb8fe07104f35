import type { ProjectMeta } from '#page/foundation/spaces/space-records.ts';
import { getSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { getPageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import type { WorkspaceTab } from '#page/foundation/tabs/workspace-tab.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { toast } from '#page/kit/components/toaster.tsx';
import { getProjectStore } from '#page/run-engine/projects/index.ts';
import { getDraft, isWritten } from '../drafts/session-drafts.ts';
import { getStartDraft } from '../drafts/start-draft.ts';
import { hasSessionContent, isListedSession } from './session-content.ts';

/** Until its history has loaded, a session looks empty. */
const opening = new Set<string>();

export function isSessionOpening(projectId: string): boolean {
  return opening.has(projectId);
}

/** Shows the session immediately and loads the rest of it afterwards. */
export async function openSession(projectId: string, tab: WorkspaceTab = 'project'): Promise<void> {
  getProjectStore().setActiveProject(projectId);
  getPageTabStore().setActiveWorkspaceTab(tab);
  if (isLoaded(projectId)) return;
  opening.add(projectId);
  try {
    await getProjectStore().hydrateProjectFromCloudHistory(projectId);
  } finally {
    opening.delete(projectId);
  }
  // The user may have moved on by now.
  const { activeProjectId, historyLoadIncompleteProjectIds: incomplete } = getProjectStore();
  if (activeProjectId !== projectId || getPageTabStore().activeWorkspaceTab !== 'project') return;
  if (incomplete[projectId] && !hasSessionContent(projectId)) {
    toast.error(translate('layout.session-panel-history-unavailable'));
  }
  if (incomplete[projectId] || isShownEmpty(projectId) || hasSessionContent(projectId)) return;
  getPageTabStore().setActiveWorkspaceTab('new-project');
}

/** Opens the session with the keyboard in its composer. */
export function goToSession(projectId: string): void {
  void openSession(projectId);
  getPageTabStore().requestWorkspaceChatFocus();
}

function isLoaded(projectId: string): boolean {
  const { getActiveChatStore, getProjectById, historyLoadIncompleteProjectIds } = getProjectStore();
  return (
    getActiveChatStore(projectId) !== null &&
    !historyLoadIncompleteProjectIds[projectId] &&
    getProjectById(projectId)?.metadata.remoteHistoryHydrationPending !== true
  );
}

/** Whether the session is shown although nothing has been said in it. */
export function isShownEmpty(projectId: string): boolean {
  // The request of a plan that was withdrawn, for example, waits in the session's composer.
  return isWritten(getDraft(projectId));
}

function findLastVisitedSession(spaceId: string): ProjectMeta | undefined {
  const { lastVisitedProjectBySpace, getProjectsForSpace } = getSpaceStore();
  const lastVisited = lastVisitedProjectBySpace[spaceId];
  return getProjectsForSpace(spaceId).find(({ id }) => id === lastVisited);
}

/**
 * The session for a screen that needs one while none is open: the last visited, or else the newest.
 */
export function findSessionToShow(spaceId: string | null): ProjectMeta | undefined {
  if (!spaceId) return undefined;
  return findLastVisitedSession(spaceId) ?? getSpaceStore().getProjectsForSpace(spaceId)[0];
}

let hasReopened = false;

/** Cancels `reopenLastSession`, for a user who was about to begin a new session. */
export function stayAtStart(): void {
  hasReopened = true;
}

/** Once per page load, returns the user to the session they left. */
export function reopenLastSession(): void {
  if (hasReopened) return;
  hasReopened = true;
  const { activeSpaceId } = getSpaceStore();
  if (!activeSpaceId || getProjectStore().activeProjectId) return;
  if (getPageTabStore().activeWorkspaceTab !== 'workforce') return;
  // Don't interrupt a user who was starting another session.
  if (isWritten(getStartDraft())) return;
  const session = findLastVisitedSession(activeSpaceId);
  if (session && isListedSession(session)) void openSession(session.id);
}
