/*
 * Selects the workers saved under the session's e-mail.
 */
import { useAuthStore } from './auth-store.ts';
import type { OwnWorker } from './workers.ts';

/**
 * Shared, because a fresh array per read would make the store's hook re-render endlessly.
 */
const NO_WORKERS: OwnWorker[] = [];

/** The signed-in user's own workers. */
export function useWorkerList(): OwnWorker[] {
  return useAuthStore(({ email, workerListData }) => workerListData[email ?? ''] ?? NO_WORKERS);
}
