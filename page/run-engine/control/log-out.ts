import type { NavigateFunction } from 'react-router';
import { getAuthStore } from '#page/foundation/account/auth-store.ts';
import { installationStore } from '#page/foundation/installation/installation-store.ts';
import { runAfterPendingSave } from '#page/foundation/navigation-state.ts';
import { getProjectStore } from '../projects/project-store.ts';

/** False when edits could not be saved: the user stays signed in. */
export function logOut(navigate: NavigateFunction): Promise<boolean> {
  return runAfterPendingSave(async () => {
    // Do this first: signing out forgets the chats, and their runs could no longer be stopped.
    getProjectStore().getActiveChatStore()?.getState().clearTasks();
    installationStore.getState().reset();
    getAuthStore().logout();
    // Do this last: it removes the return address that the guard adds, which isn't for the next user.
    await new Promise((resolve) => setTimeout(resolve));
    await navigate('/login', { replace: true });
  });
}
