import type { NavigateFunction } from 'react-router';
import { getAuthStore } from '#page/foundation/account/auth-store.ts';
import { installationStore } from '#page/foundation/installation/installation-store.ts';
import { runAfterPendingSave } from '#page/foundation/navigation-state.ts';
import { getProjectStore } from '#page/run-engine/projects/project-store.ts';

/** False when edits could not be saved: the user stays signed in. */
export function logOut(navigate: NavigateFunction): Promise<boolean> {
  return runAfterPendingSave(async () => {
    // Before the session ends: signing out forgets the chats, whose runs nobody could stop then.
    getProjectStore().getActiveChatStore()?.getState().clearTasks();
    installationStore.getState().reset();
    getAuthStore().logout();
    // After the guard has sent the user off with the way back, which isn't for whoever comes next.
    await new Promise((resolve) => setTimeout(resolve));
    await navigate('/login', { replace: true });
  });
}
