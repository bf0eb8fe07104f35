import { getAuthStore } from '#page/foundation/account/auth-store.ts';
import type { OwnWorker } from '#page/foundation/account/workers.ts';

/** The user's own workers, which take part in every run. */
export function ownWorkers(): OwnWorker[] {
  const { email, workerListData } = getAuthStore();
  return workerListData[email ?? ''] ?? [];
}

export function hasMcpTools(workers: OwnWorker[]): boolean {
  return workers.some(
    ({ workerInfo }) => Object.keys(workerInfo?.mcp_tools?.mcpServers ?? {}).length > 0,
  );
}
