import { getAuthStore } from '#page/foundation/account/auth-store.ts';
import type { OwnWorker } from '#page/foundation/account/workers.ts';

/** The signed-in user's own workers, which every run takes along. */
export function ownWorkers(): OwnWorker[] {
  const { email, workerListData } = getAuthStore();
  return workerListData[email ?? ''] ?? [];
}

export function hasMcpTools(workers: OwnWorker[]): boolean {
  return workers.some(
    ({ workerInfo }) => Object.keys(workerInfo?.mcp_tools?.mcpServers ?? {}).length > 0,
  );
}
