import { getAuthStore } from '#page/foundation/account/auth-store.ts';
import type { TaskAgent } from '../task/task-types.ts';

/** The signed-in user's own workers, which every run takes along. */
export function ownWorkers(): TaskAgent[] {
  const { email, workerListData } = getAuthStore();
  return workerListData[email ?? ''] ?? [];
}

export function hasMcpTools(workers: TaskAgent[]): boolean {
  return workers.some(
    ({ workerInfo }) => Object.keys(workerInfo?.mcp_tools?.mcpServers ?? {}).length > 0,
  );
}
