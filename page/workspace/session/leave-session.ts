import { getPageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import { getProjectStore } from '#page/run-engine/projects/project-store.ts';

/** Takes the user to where the next session begins, if they are still in this one. */
export function leaveSession(projectId: string): void {
  if (getProjectStore().activeProjectId !== projectId) return;
  getPageTabStore().setActiveWorkspaceTab('workforce');
  getPageTabStore().requestWorkspaceChatFocus();
}
