import { queryClient } from '../query-client.ts';

type ClearCache = (userId: number) => unknown;

const caches: ClearCache[] = [() => queryClient.clear()];

/** Registers a cache of one user's data, in memory or on disk. */
export function registerUserCache(clear: ClearCache): void {
  caches.push(clear);
}

/** Returns at once: nobody waits for a cache to sign in or out. */
export function clearCachedUserData(userId: number): void {
  for (const clear of caches) {
    // Inside the promise, because one that throws must not stop the others.
    void new Promise((resolve) => resolve(clear(userId))).catch((error) =>
      console.error('Could not clear cached data of the last user:', error),
    );
  }
}
