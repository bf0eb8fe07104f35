/*
 * Reads and changes the agents' MCP servers through the local backend. An answer can arrive and
 * still report a failure, so the changing calls pass it through `expectSuccess`, which turns that
 * into an error.
 */
import type { McpServer } from '#api/backend.ts';
import type { Success } from '#api/requests.ts';
import {
  localDelete,
  localGet,
  localPost,
  localPut,
} from '#page/foundation/requests/local-backend.ts';
import { at } from '#page/foundation/requests/paths.ts';
import { ignoreGone } from '#page/foundation/requests/service-response.ts';

/** The agents' tool servers, by name. */
export async function fetchMcpServers(): Promise<Record<string, McpServer>> {
  // No answer, or one without servers, counts as an empty list.
  return (await localGet('/mcp/list'))?.mcpServers ?? {};
}

export async function installMcpServer(name: string, mcp: McpServer): Promise<void> {
  expectSuccess(await localPost('/mcp/install', { name, mcp }));
}

export async function updateMcpServer(name: string, server: McpServer): Promise<void> {
  expectSuccess(await localPut(at('/mcp/{name}', { name }), server));
}

/** Also succeeds when there is none. */
export async function removeMcpServer(name: string): Promise<void> {
  // The check comes before the `catch`, so `ignoreGone` also receives failures reported inside an
  // answer.
  await localDelete(at('/mcp/{name}', { name })).then(expectSuccess).catch(ignoreGone);
}

/**
 * Only an explicit `false` is a failure; a null answer passes.
 */
function expectSuccess(answer: Success | null): void {
  if (answer?.success === false) throw new Error(answer.error);
}
