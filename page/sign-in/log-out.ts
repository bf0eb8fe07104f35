import type { NavigateFunction } from 'react-router';
import { getAuthStore } from '#page/foundation/account/auth-store.ts';
import { getHost } from '#page/foundation/host.tsx';
import { installationStore } from '#page/foundation/installation/installation-store.ts';
import { runAfterPendingSave } from '#page/foundation/pending-save.ts';

/** False when edits could not be saved: the user stays signed in. */
export function logOut(navigate: NavigateFunction): Promise<boolean> {
  return runAfterPendingSave(async () => {
    stopAgents();
    installationStore.getState().reset();
    getAuthStore().logout();
    // Do this last: it removes the return address that the guard adds, which isn't for the next user.
    await new Promise((resolve) => setTimeout(resolve));
    await navigate('/login', { replace: true });
  });
}

/** Nobody could see or stop what they do in any session once the user has left. */
function stopAgents(): void {
  getHost()
    .desktopApi?.restartBackend()
    .catch((error) => console.error('Failed to restart the backend for the next user:', error));
}
