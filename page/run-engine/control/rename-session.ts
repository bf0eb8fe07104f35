import { shareSessionName } from '#page/foundation/spaces/session-names.ts';
import { projectStore } from '../projects/project-store.ts';
import { showSessionName } from '../projects/shown-changes.ts';

/** Shows the new name at once, wherever the session is listed. */
export function renameSession(projectId: string, name: string): void {
  showSessionName(projectStore, projectId, name);
  shareSessionName(projectId, name);
}
