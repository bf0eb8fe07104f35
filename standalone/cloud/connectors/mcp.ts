import { say } from '../../texts/index.ts';
import type { Account } from '../accounts.ts';
import type { Gateway } from './gateway.ts';

/** Offers everything that the user has connected to agents, as one MCP server. */
export async function answerAgents(
  gateway: Gateway,
  account: Account,
  request: Request,
): Promise<Response> {
  // Every request stands alone, so there are no sessions to resume or end.
  if (request.method !== 'POST') return new Response(null, { status: 405 });
  const { McpServer } = await import('@modelcontextprotocol/sdk/server/mcp.js');
  const { WebStandardStreamableHTTPServerTransport } = await import(
    '@modelcontextprotocol/sdk/server/webStandardStreamableHttp.js'
  );
  const server = new McpServer(
    { name: 'connectors', title: say('Connectors'), version: '1' },
    // Agents that connect before the user has connected anything must still ask for tools later.
    { capabilities: { tools: {} } },
  );
  for (const [service, { about, actions }] of Object.entries(gateway.services)) {
    const connection = gateway.connectionOf(account, service);
    if (!connection) continue;
    for (const [id, action] of Object.entries(actions)) {
      const { name, description, input, changesSomething, act } = action;
      server.registerTool(
        `${service}_${id}`,
        {
          description,
          inputSchema: input.shape,
          annotations: {
            title: `${about.displayName}: ${say(name)}`,
            readOnlyHint: !changesSomething,
            destructiveHint: changesSomething,
          },
        },
        async (given) => {
          const text = await act(given as Record<string, string>, connection);
          return { content: [{ type: 'text' as const, text }] };
        },
      );
    }
  }
  const transport = new WebStandardStreamableHTTPServerTransport({ enableJsonResponse: true });
  await server.connect(transport);
  return transport.handleRequest(request);
}
