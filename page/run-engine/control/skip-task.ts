import { localPost } from '#page/foundation/requests/local-backend.ts';
import { at } from '#page/foundation/requests/paths.ts';

/** Ends the session's current task, so that the next message can follow. */
export async function skipTask(projectId: string): Promise<void> {
  await localPost(at('/chat/{projectId}/skip-task', { projectId }), { project_id: projectId });
}
