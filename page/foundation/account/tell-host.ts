import { getHost } from '../host.tsx';
import { authStore, getAuthStore } from './auth-store.ts';

/**
 * Call once at each start, before any browser is needed. The host keeps the browsers' profiles and
 * cookies of each account apart.
 */
export function tellHostWhoIsSignedIn(): void {
  tell(getAuthStore().user_id);
  authStore.subscribe(({ user_id }, last) => {
    if (user_id !== last.user_id) tell(user_id);
  });
}

function tell(userId: number | null): void {
  getHost().desktopApi?.accountChanged(userId === null ? null : String(userId));
}
