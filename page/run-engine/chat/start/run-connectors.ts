import type { McpServer } from '#api/backend.ts';
import { getAuthStore } from '#page/foundation/account/auth-store.ts';
import { getCloudBaseUrl } from '#page/foundation/requests/cloud.ts';
import { getServerCapabilitiesStore } from '../../models/server-capabilities.ts';

export interface McpServers {
  mcpServers: Record<string, McpServer>;
}

/** The address at which the backend reaches the cloud service. */
export function cloudApiBaseUrl(): string {
  const base = getCloudBaseUrl();
  return base.endsWith('/api/v1') ? base : `${base}/api/v1`;
}

/** The user's connectors, which the cloud offers to agents as one MCP server. */
export async function loadConnectors(): Promise<McpServers> {
  const { token } = getAuthStore();
  if (!token) return { mcpServers: {} };
  const { features } = await getServerCapabilitiesStore().fetchCapabilities();
  const { status, error } = getServerCapabilitiesStore();
  // The store then counts all features as unavailable.
  if (status === 'error') throw new Error(error ?? undefined);
  if (!features.connector_gateway.enabled) return { mcpServers: {} };
  return {
    mcpServers: {
      connector_gateway: {
        type: 'streamable_http',
        url: `${cloudApiBaseUrl()}/connectors/mcp`,
        headers: { Authorization: `Bearer ${token}` },
        timeout: 180,
      },
    },
  };
}
