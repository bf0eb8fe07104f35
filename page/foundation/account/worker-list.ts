import type { TaskAgent } from '#page/run-engine/chat/task/task-types.ts';
import { useAuthStore } from './auth-store.ts';

const NO_WORKERS: TaskAgent[] = [];

/** The signed-in user's own workers. */
export function useWorkerList(): TaskAgent[] {
  return useAuthStore(({ email, workerListData }) => workerListData[email ?? ''] ?? NO_WORKERS);
}
