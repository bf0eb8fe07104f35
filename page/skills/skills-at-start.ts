import { getAuthStore } from '#page/foundation/account/auth-store.ts';
import { getConnectionConfig } from '#page/foundation/requests/connection.ts';
import { getSkillsStore } from './skills-store.ts';

/** Call the result whenever the backend is ready: it reads the skills once per user and backend. */
export function createSkillsReader(): () => Promise<void> {
  let readFor = '';
  return async () => {
    const { user_id } = getAuthStore();
    const { backendEndpoint } = getConnectionConfig();
    const key = `${user_id}:${backendEndpoint}`;
    if (user_id === null || !backendEndpoint || key === readFor) return;
    try {
      await getSkillsStore().syncFromDisk();
      readFor = key;
      console.log('[useInstallationSetup] Skills config synced for user', user_id);
    } catch (error) {
      console.warn('[useInstallationSetup] Failed to sync skills config on open:', error);
    }
  };
}
