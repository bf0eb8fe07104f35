import type { McpServer } from '#api/backend.ts';
import { cloudBaseUrl } from '#page/foundation/requests/cloud.ts';
import { getServerCapabilitiesStore } from '../../models/server-capabilities.ts';

export interface McpServers {
  mcpServers: Record<string, McpServer>;
}

/** The address at which the backend reaches the cloud service. */
export function cloudApiBaseUrl(): string {
  const base = cloudBaseUrl();
  return base.endsWith('/api/v1') ? base : `${base}/api/v1`;
}

/**
 * The user's connectors, which the cloud offers to agents as one MCP server, or null if there are none.
 */
export async function buildConnectorGatewayMcpConfig(
  token: string | null,
): Promise<McpServers | null> {
  if (!token) return null;
  try {
    const { features } = await getServerCapabilitiesStore().fetchCapabilities();
    if (!features.connector_gateway.enabled) return null;
  } catch (error) {
    console.warn('Failed to resolve Rirozaruz Idazidu capability for MCP:', error);
    return null;
  }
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

/** If two servers have the same name, the last one wins. */
export function mergeMcpServers(...parts: (Partial<McpServers> | null | undefined)[]): McpServers {
  return { mcpServers: Object.assign({}, ...parts.map((part) => part?.mcpServers)) };
}
