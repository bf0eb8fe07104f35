import { getAuthStore } from '#page/foundation/account/auth-store.ts';
import { getConnectionConfig } from '#page/foundation/requests/connection.ts';
import { followSkillsOfOtherTabs, getSkillsStore } from './skills-store.ts';

/** How long a result is reused. Several screens ask for one when the page starts. */
const NEW_MS = 5000;

let latest: { for: string; at: number; reading: Promise<void> } | null = null;

/** Reads the skills from the backend, unless that has just been done. */
export function readSkills(): Promise<void> {
  const reader = currentReader();
  if (latest?.for !== reader || Date.now() - latest.at > NEW_MS) {
    latest = { for: reader, at: Date.now(), reading: getSkillsStore().syncFromDisk() };
  }
  return latest.reading;
}

/** Makes the next call ask the backend in any case. */
export function expireSkills(): void {
  latest = null;
}

/** Call the result whenever the backend is ready: it reads the skills once per user and backend. */
export function createSkillsReader(): () => Promise<void> {
  followSkillsOfOtherTabs();
  let readFor = '';
  return async () => {
    const { user_id } = getAuthStore();
    const reader = currentReader();
    if (user_id === null || !getConnectionConfig().backendEndpoint || reader === readFor) return;
    try {
      await readSkills();
      readFor = reader;
      console.log('[useInstallationSetup] Skills config synced for user', user_id);
    } catch (error) {
      console.warn('[useInstallationSetup] Failed to sync skills config on open:', error);
    }
  };
}

function currentReader(): string {
  return `${getAuthStore().user_id}:${getConnectionConfig().backendEndpoint}`;
}
