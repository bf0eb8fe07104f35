import { cloudPut } from '#page/foundation/requests/cloud.ts';
import { at } from '#page/foundation/requests/paths.ts';
import { requireAccepted } from '#page/foundation/requests/service-response.ts';
import { shareChange } from '#page/foundation/spaces/shared-changes.ts';
import { projectStore } from '../projects/project-store.ts';
import { showSessionName } from '../projects/shown-changes.ts';

/** Shows the new name wherever the session is listed, once the cloud has taken it. */
export async function renameSession(projectId: string, name: string): Promise<void> {
  const path = at('/api/v1/chat/project/{projectId}/name', { projectId }, { new_name: name });
  requireAccepted(await cloudPut(path));
  showSessionName(projectStore, projectId, name);
  shareChange({ kind: 'session-renamed', projectId, name });
}
