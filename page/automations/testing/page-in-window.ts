import { authStore } from '#page/foundation/account/auth-store.ts';
import { startOutbox } from '#page/foundation/requests/outbox.ts';
import { getSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { connectRuns } from '#page/run-engine/chat/index.ts';
import {
  deleteSession,
  removeQueuedMessage,
  startSending,
} from '#page/run-engine/control/index.ts';
import { getProjectStore, projectStore, startProjects } from '#page/run-engine/projects/index.ts';
import { deleteAutomation } from '../runs/delete-automation.ts';
import { findTriggerTask } from '../runs/trigger-task-store.ts';
import { startAutomations } from '../start-automations.ts';

export interface PageInWindow {
  start: typeof start;
  removeWaiting: typeof removeWaiting;
  deleteSession: typeof deleteSession;
  deleteAutomation: typeof deleteAutomation;
}

export { deleteAutomation, deleteSession };

/** What the application does when it opens for a signed-in user, without its screens. */
export function start(user: { token: string; user_id: number; email: string }): void {
  authStore.setState({ ...user, language: 'en-US', hasModelConfigured: true });
  startProjects();
  connectRuns({
    projects: projectStore,
    notices: { error() {}, warning() {} },
  });
  startSending();
  startAutomations();
  startOutbox();
  void getSpaceStore().hydrateFromServer();
}

/**
 * The user removes the last automation that waits in a session. Returns its execution's id, unless it had
 * begun a moment before.
 */
export async function removeWaiting(): Promise<string | undefined> {
  for (const { id, queuedMessages } of Object.values(getProjectStore().projects)) {
    const waiting = queuedMessages.findLast((one) => one.executionId && !one.processing);
    if (!waiting) continue;
    await removeQueuedMessage(id, waiting.task_id);
    const end = findTriggerTask(waiting.executionId ?? '')?.end;
    return end?.status === 'cancelled' ? waiting.executionId : undefined;
  }
  return undefined;
}
