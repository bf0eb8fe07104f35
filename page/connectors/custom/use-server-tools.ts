import { useQuery } from '@tanstack/react-query';
import type { UserConnector } from '#api/cloud.ts';
import { localGet } from '#page/foundation/requests/local-backend.ts';
import { at } from '#page/foundation/requests/paths.ts';
import { isConnectorEnabled, serverNameOf } from './custom-servers.ts';

const STARTING_POLL_MS = 1000;

/** What a server offers, or why it doesn't work. Asking starts it, which also spares the next task the wait. */
export function useServerTools(record: UserConnector) {
  const { data, isLoading } = useQuery({
    // A changed record is another server.
    queryKey: ['connector-tools', record],
    queryFn: () => localGet(at('/mcp/{name}/tools', { name: serverNameOf(record) })),
    enabled: isConnectorEnabled(record),
    refetchInterval: ({ state }) => Boolean(state.data?.isStarting) && STARTING_POLL_MS,
    retry: false,
    refetchOnWindowFocus: false,
  });
  return {
    tools: data?.tools ?? [],
    error: data?.error,
    isStarting: isLoading || data?.isStarting === true,
  };
}
