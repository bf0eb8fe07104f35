import { useQuery } from '@tanstack/react-query';
import type { UserConnector } from '#api/cloud.ts';
import { useAuthStore } from '#page/foundation/account/auth-store.ts';
import { localGet } from '#page/foundation/requests/local-backend.ts';
import { at } from '#page/foundation/requests/paths.ts';
import { isNotFound } from '#page/foundation/requests/service-response.ts';
import { isConnectorEnabled, serverNameOf } from './custom-servers.ts';
import { fetchMcpServers } from './mcp-servers.ts';

const STARTING_POLL_MS = 500;
const ONCE = { retry: false, refetchOnWindowFocus: false };

export type ServerState = 'disabled' | 'starting' | 'working' | 'failed';

/** A server's tools and state. Listing the tools starts the server, so the next task needn't wait for it. */
export function useServerTools(record: UserConnector) {
  const name = serverNameOf(record);
  const isEnabled = isConnectorEnabled(record);
  const email = useAuthStore((state) => state.email);
  // Enabled on another computer, it isn't known to the agents of this one.
  const { data: servers, isLoading: isListing } = useQuery({
    queryKey: ['connectors', email, 'servers'],
    queryFn: fetchMcpServers,
    ...ONCE,
  });
  const isHere = servers !== undefined && Object.hasOwn(servers, name);
  const { data, isError, isLoading } = useQuery({
    // A changed record is another server.
    queryKey: ['connectors', 'tools', record],
    queryFn: () => fetchServerTools(name),
    enabled: isEnabled && isHere,
    refetchInterval: ({ state }) => Boolean(state.data?.isStarting) && STARTING_POLL_MS,
    ...ONCE,
  });

  function findState(): ServerState {
    if (!isEnabled) return 'disabled';
    if (isListing || isLoading || data?.isStarting) return 'starting';
    return isHere && !isError && !data?.error ? 'working' : 'failed';
  }
  return { state: findState(), tools: data?.tools ?? [], error: data?.error };
}

async function fetchServerTools(name: string) {
  try {
    return await localGet(at('/mcp/{name}/tools', { name }));
  } catch (error) {
    // Some backends can't list tools.
    if (isNotFound(error)) return { tools: [] };
    throw error;
  }
}
