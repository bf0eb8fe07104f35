import { getSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { getPageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { toast } from '#page/kit/components/toaster.tsx';
import { getProjectStore } from '#page/run-engine/projects/index.ts';
import { findSessionToShow } from './open-session.ts';

/** Shows the files of the active session, or else of the one last visited in the Space. */
export function openFilesTab(): boolean {
  const projects = getProjectStore();
  const projectId =
    projects.activeProjectId ?? findSessionToShow(getSpaceStore().activeSpaceId)?.id;
  if (!projectId) {
    toast.error(translate('layout.workspace-select-project'));
    return false;
  }
  if (projectId !== projects.activeProjectId) projects.setActiveProject(projectId);

  getPageTabStore().setActiveWorkspaceTab('files', { clearFilesForProjectId: projectId });
  // Does nothing if the session is already complete.
  void projects.hydrateProjectFromCloudHistory(projectId);
  return true;
}
