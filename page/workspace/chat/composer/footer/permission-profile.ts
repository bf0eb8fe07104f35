/*
 * Loads and changes the permission profiles of Spaces, with module-wide maps for known profiles,
 * running requests and recent failures. Both loading and updating pass their answer through
 * `keep`, which checks and stores it.
 */
import type { PermissionProfile, PermissionProfileChange } from '#api/backend.ts';
import { localGet, localPut } from '#page/foundation/requests/local-backend.ts';
import { at } from '#page/foundation/requests/paths.ts';

const PERMISSION_PROFILE_RETRY_MS = 3000;

// Keyed by Space, and shared by every composer on the page.
const permissionProfileCache = new Map<string, PermissionProfile>();
const permissionProfileRequests = new Map<string, Promise<PermissionProfile>>();
const permissionProfileFailures = new Map<string, { error: unknown; retryAfter: number }>();

export async function fetchPermissionProfile(
  spaceId: string,
  { refresh = false } = {},
): Promise<PermissionProfile> {
  // This comes before the cache, so a refresh joins a request that is already running.
  const running = permissionProfileRequests.get(spaceId);
  if (running) return running;
  const cached = permissionProfileCache.get(spaceId);
  if (cached && !refresh) return cached;
  // Applies to a refresh too, but a cached profile is returned before this unless a refresh is
  // asked for.
  const failure = permissionProfileFailures.get(spaceId);
  if (failure && failure.retryAfter > Date.now()) throw failure.error;

  // The entry goes whether the request succeeds or fails; otherwise a settled promise would answer
  // every later call.
  const request = load(spaceId).finally(() => permissionProfileRequests.delete(spaceId));
  permissionProfileRequests.set(spaceId, request);
  return request;
}

async function load(spaceId: string): Promise<PermissionProfile> {
  try {
    // `keep` is called inside the `try`, so an answer without a profile also starts the retry
    // delay.
    return keep(spaceId, await localGet(at('/spaces/{spaceId}/permission-profile', { spaceId })));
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
  return keep(spaceId, await localPut(path, change));
}

function keep(spaceId: string, profile: PermissionProfile): PermissionProfile {
  // The backend also answers 200 to requests that it refuses.
  if (!profile?.profile_name) throw new Error('The backend gave no permission profile');
  permissionProfileCache.set(spaceId, profile);
  // A successful update also ends the delay.
  permissionProfileFailures.delete(spaceId);
  return profile;
}
