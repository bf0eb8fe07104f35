import { cloudPut } from '../requests/cloud.ts';
import { openOutbox } from '../requests/outbox.ts';
import { at } from '../requests/paths.ts';
import { requireAccepted } from '../requests/service-response.ts';
import { shareChange } from './shared-changes.ts';

const unsentNames = openOutbox<{ name: string }>('project name', async (projectId, { name }) => {
  const path = at('/api/v1/chat/project/{projectId}/name', { projectId }, { new_name: name });
  requireAccepted(await cloudPut(path));
});

/** Call this when the page shows the session's new name. */
export function shareSessionName(projectId: string, name: string): void {
  void unsentNames.put(projectId, { name });
  shareChange({ kind: 'session-renamed', projectId, name });
}

/** The cloud may still list the session by an earlier name. */
export function newestSessionName<Name>(projectId: string, listed: Name): Name | string {
  return unsentNames.find(projectId)?.name ?? listed;
}
