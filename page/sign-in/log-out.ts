import { getAuthStore } from '#page/foundation/account/auth-store.ts';
import { getHost } from '#page/foundation/host.tsx';
import { installationStore } from '#page/foundation/installation/installation-store.ts';
import { flushPendingSave } from '#page/foundation/pending-save.ts';
import { buildLocalHeaders } from '#page/foundation/requests/connection.ts';
import { localPost } from '#page/foundation/requests/local-backend.ts';
import type { HeaderMap } from '#page/foundation/requests/typed-call.ts';

const RUN_CHECK_LIMIT_MS = 2500;
const INTERRUPT = '/runs/interrupt';

/** Whether logging out may interrupt agents. */
export async function areAgentsAtWork(): Promise<boolean> {
  const signal = AbortSignal.timeout(RUN_CHECK_LIMIT_MS);
  try {
    const { findActiveRuns } = await import('#page/run-engine/find-active-runs.ts');
    return (await findActiveRuns(signal)) !== 'idle';
  } catch (error) {
    console.warn('Could not find out what logging out would interrupt:', error);
    // A backend that is only slow may have some, unlike one that isn't there.
    return signal.aborted;
  }
}

/** False when edits could not be saved: the user stays signed in. */
export async function logOut(): Promise<boolean> {
  if (!(await flushPendingSave())) return false;
  // Afterwards, requests no longer name the account.
  const account = await buildLocalHeaders(INTERRUPT);
  const { token, user_id } = getAuthStore();
  // A second click, or another tab, was faster. An expired login still has its user.
  if (!token && user_id === null) return true;
  installationStore.getState().reset();
  getAuthStore().logout();
  // Not earlier, because this page would send the messages that wait for a task to end.
  stopAgents(account).catch((error) => console.error('Failed to stop the agents:', error));
  return true;
}

/** Nobody could see or stop what they do in any session once the user has left. */
async function stopAgents(account: HeaderMap): Promise<unknown> {
  const { desktopApi } = getHost();
  // A restart also stops the agents of a backend that doesn't answer, or doesn't know this request.
  return desktopApi ? desktopApi.restartBackend() : localPost(INTERRUPT, undefined, account);
}
