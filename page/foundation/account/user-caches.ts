import { queryClient } from '../query-client.ts';

type ClearCache = (userId: number) => unknown;

const caches: ClearCache[] = [() => queryClient.clear()];

/** For whatever holds data of one user in memory or on disk, outside the session itself. */
export function registerUserCache(clear: ClearCache): void {
  caches.push(clear);
}

/** Returns at once: nobody waits for a cache to sign in or out. */
export function clearCachedUserData(userId: number): void {
  for (const clear of caches) {
    // Within the promise, a clear that throws doesn't keep the others from running.
    void new Promise((resolve) => resolve(clear(userId))).catch((error) =>
      console.error('Could not clear cached data of the last user:', error),
    );
  }
}
