import type { GroupedHistoryProject } from '#api/cloud.ts';
import { getSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { getProjectStore } from './project-store.ts';

/** Shows a session that the user picked from the history. Throws before navigating if that fails. */
export async function openProjectFromHistory(
  project: GroupedHistoryProject,
  navigate: (path: string) => unknown,
): Promise<void> {
  const { space_id: spaceId } = project;
  if (spaceId) {
    if (!getSpaceStore().spaces[spaceId]) await getSpaceStore().hydrateFromServer();
    // If the Space no longer exists, the session opens in the current one.
    if (getSpaceStore().spaces[spaceId]) getSpaceStore().setActiveSpace(spaceId);
  }
  await getProjectStore().loadProjectFromHistory(project);
  await navigate('/');
}
