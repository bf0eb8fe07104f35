/*
 * Reads and changes the tool servers by single requests to the local backend, whose failures are
 * left to the caller.
 */
import type { McpServer } from '#api/backend.ts';
import {
  localDelete,
  localGet,
  localPost,
  localPut,
} from '#page/foundation/requests/local-backend.ts';
import { at } from '#page/foundation/requests/paths.ts';

/** The user's tool servers on the local backend, by name. */
export async function fetchMcpConfig(): Promise<{ mcpServers: Record<string, McpServer> }> {
  const answer = await localGet('/mcp/list');
  // An answer without servers becomes an empty record, so callers can list its names without a
  // check.
  return answer?.mcpServers ? answer : { mcpServers: {} };
}

export function installMcpServer(name: string, mcp: McpServer) {
  return localPost('/mcp/install', { name, mcp });
}

export function updateMcpServer(name: string, server: McpServer) {
  return localPut(at('/mcp/{name}', { name }), server);
}

export function removeMcpServer(name: string) {
  return localDelete(at('/mcp/{name}', { name }));
}
