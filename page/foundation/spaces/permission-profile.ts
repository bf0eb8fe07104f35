/*
 * Keeps one permission profile per Space for the whole page. A fetch joins a running request, else
 * takes the cached profile, else rethrows a recent failure, and only then asks the backend. Loaded
 * and updated profiles enter the store through one function, which also clears the Space's
 * failure. Changes are announced to the other tabs by Space id, and each tab reloads the profile
 * itself if it has one cached.
 */
import { createStore } from 'zustand/vanilla';
import type { PermissionProfile, PermissionProfileChange } from '#api/backend.ts';
import { localGet, localPut } from '../requests/local-backend.ts';
import { at } from '../requests/paths.ts';
import { changeVersion } from '../requests/saving.ts';
import { openTabChannel } from '../tab-channel.ts';

const PERMISSION_PROFILE_RETRY_MS = 3000;

/** By Space. All composers of the page show these. */
export const permissionProfileCache = createStore<Readonly<Record<string, PermissionProfile>>>(
  () => ({}),
);
const permissionProfileRequests = new Map<string, Promise<PermissionProfile>>();
const permissionProfileFailures = new Map<string, { error: unknown; retryAfter: number }>();

/**
 * A message leads to a reload, which posts nothing itself, so tabs don't keep waking each other.
 */
const otherTabs = openTabChannel<string>('permission-profiles', (spaceId) => void reload(spaceId));

export async function fetchPermissionProfile(
  spaceId: string,
  { refresh = false } = {},
): Promise<PermissionProfile> {
  // This comes before the check of the cache, so even a refresh joins a request that is already
  // running.
  const running = permissionProfileRequests.get(spaceId);
  if (running) return running;
  const cached = permissionProfileCache.getState()[spaceId];
  if (cached && !refresh) return cached;
  const failure = permissionProfileFailures.get(spaceId);
  if (failure && failure.retryAfter > Date.now()) throw failure.error;

  // The entry goes after a failure too; otherwise later callers would get the same rejected
  // promise for good.
  const request = load(spaceId).finally(() => permissionProfileRequests.delete(spaceId));
  permissionProfileRequests.set(spaceId, request);
  return request;
}

async function load(spaceId: string): Promise<PermissionProfile> {
  // Remembered to tell by identity whether an update stored another profile during the request.
  const before = permissionProfileCache.getState()[spaceId];
  try {
    const profile = check(await localGet(at('/spaces/{spaceId}/permission-profile', { spaceId })));
    // If an update stored revision 6 meanwhile, an answer with revision 5 is dropped. If the entry
    // is still the same object, the answer is taken whatever its revision.
    const known = permissionProfileCache.getState()[spaceId];
    // Changed here since the backend was asked.
    if (known && known !== before && known.revision > profile.revision) return known;
    return keep(spaceId, profile);
  } catch (error) {
    const retryAfter = Date.now() + PERMISSION_PROFILE_RETRY_MS;
    permissionProfileFailures.set(spaceId, { error, retryAfter });
    throw error;
  }
}

export async function updatePermissionProfile(
  spaceId: string,
  change: PermissionProfileChange,
): Promise<PermissionProfile> {
  const path = at('/spaces/{spaceId}/permission-profile', { spaceId });
  const changed = await changeVersion(
    async () => check(await localPut(path, change)),
    async () => {
      const now = check(await localGet(path));
      // Gives a profile only when the backend already has the wanted mode, whoever set it.
      return now.profile_name === change.profile_name ? now : undefined;
    },
  );
  const profile = keep(spaceId, changed);
  otherTabs.post(spaceId);
  return profile;
}

/** Call this when something else may have changed a Space's approval mode. */
export function noticePermissionChange(spaceId: string): void {
  void reload(spaceId);
  otherTabs.post(spaceId);
}

/** Only what a composer of this page has shown. */
async function reload(spaceId: string): Promise<void> {
  // Its answer may be from before the change.
  await permissionProfileRequests.get(spaceId)?.catch(() => {});
  if (!permissionProfileCache.getState()[spaceId]) return;
  // A failure from the last three seconds would otherwise be rethrown in place of a new request.
  permissionProfileFailures.delete(spaceId);
  await fetchPermissionProfile(spaceId, { refresh: true }).catch(() => {
    // Better none than a wrong one: the composers ask again.
    const { [spaceId]: _, ...others } = permissionProfileCache.getState();
    // Replaces the whole state, because a merge would leave the removed Space in it.
    permissionProfileCache.setState(others, true);
  });
}

function check(profile: PermissionProfile): PermissionProfile {
  // The backend also answers 200 to requests that it refuses.
  if (!profile?.profile_name) throw new Error('The backend gave no permission profile');
  return profile;
}

function keep(spaceId: string, profile: PermissionProfile): PermissionProfile {
  // This merges, so the profiles of other Spaces stay.
  permissionProfileCache.setState({ [spaceId]: profile });
  permissionProfileFailures.delete(spaceId);
  return profile;
}
