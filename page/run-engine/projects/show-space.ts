import { getSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { getPageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import { getProjectStore } from './project-store.ts';

/** Makes the Space the active one, at the page that starts a session. */
export function showSpace(spaceId: string): void {
  getSpaceStore().setActiveSpace(spaceId);
  getProjectStore().setActiveProject(null);
  getPageTabStore().showWorkspaceStart();
}
