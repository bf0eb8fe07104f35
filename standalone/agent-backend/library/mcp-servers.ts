import { setTimeout as sleep } from 'node:timers/promises';
import { isDeepStrictEqual } from 'node:util';
import type { BackendRequests, McpServer } from '#api/backend.ts';
import { normalizeConnectorArgs } from '#api/connectors.ts';
import type { Answer } from '#api/requests.ts';
import { createTurns } from '#api/turns.ts';
import { readTextIfAny, writeWholeFile } from '#disk/whole-file.ts';
import { Refused, requiredText } from '../../http/routes.ts';
import { say } from '../../texts/index.ts';
import type { BackendRoutes } from '../account.ts';

/** How long a request for a server's tools waits for the server to start. */
const PATIENCE_MS = 500;
/** How long the result for a slow server is kept for the page, which asks again every few seconds. */
const KEPT_MS = 60_000;

interface ConnectorsFile {
  mcpServers: Record<string, McpServer>;
}

async function read(file: string): Promise<ConnectorsFile> {
  const { mcpServers = {}, ...rest } = JSON.parse((await readTextIfAny(file)) ?? '{}');
  return { ...rest, mcpServers };
}

/** Tasks continue without connectors if the user has broken the file. */
export async function readConnectors(file: string): Promise<Record<string, McpServer>> {
  try {
    return (await read(file)).mcpServers;
  } catch (error) {
    console.error('The connectors could not be read:', error);
    return {};
  }
}

type ServerLook = Answer<BackendRequests, 'GET /mcp/{name}/tools'>;

/** The running servers, which depend on the connectors' configuration. */
interface RunningConnectors {
  describe(name: string, server: McpServer): Promise<{ name: string; description: string }[]>;
  end(name: string): void;
}

/** The user's MCP servers, in a file that other programs may also write. */
export function connectorRoutes(file: string, running: RunningConnectors): BackendRoutes {
  const inTurn = createTurns();
  /** The pending results for servers that are starting, for repeated requests. */
  const looks = new Map<string, Promise<ServerLook>>();

  function lookAt(name: string, server: McpServer): Promise<ServerLook> {
    const look = running.describe(name, server).then(
      (tools) => ({ tools }),
      (error: Error) => ({ tools: [], error: error.message }),
    );
    looks.set(name, look);
    const forget = () => looks.get(name) === look && looks.delete(name);
    void look.then(() => setTimeout(forget, KEPT_MS).unref());
    return look;
  }

  /** Changes run one after the other, so that none is lost. */
  function change(name: string, server: McpServer | null): Promise<{ success: true }> {
    return inTurn(async () => {
      const content = await read(file);
      const { [name]: before, ...others } = content.mcpServers;
      if (!before && !server) throw new Refused(404, say('There is no such connector'));
      if (isDeepStrictEqual(before, server)) return { success: true };
      // A changed connector keeps its position.
      content.mcpServers = server ? { ...content.mcpServers, [name]: server } : others;
      await writeWholeFile(file, `${JSON.stringify(content, null, 2)}\n`);
      running.end(name);
      looks.delete(name);
      return { success: true };
    });
  }

  return {
    'GET /mcp/list': async () => {
      const { mcpServers } = await read(file);
      const servers = Object.entries(mcpServers).map(([name, server]) => [name, clean(server)]);
      return { mcpServers: Object.fromEntries(servers) };
    },
    'GET /mcp/{name}/tools': async ({ parameters: { name } }) => {
      const server = (await read(file)).mcpServers[name];
      if (!server) throw new Refused(404, say('There is no such connector'));
      const look = looks.get(name) ?? lookAt(name, server);
      // A page can only open a few connections at a time, and some servers take minutes to start.
      const outcome = await Promise.race([look, sleep(PATIENCE_MS, null)]);
      if (!outcome) return { tools: [], isStarting: true };
      looks.delete(name);
      return outcome;
    },
    'POST /mcp/install': ({ body }) => change(requiredText(body, 'name'), clean(body.mcp)),
    'PUT /mcp/{name}': ({ parameters, body }) => change(parameters.name, clean(body)),
    'DELETE /mcp/{name}': ({ parameters }) => change(parameters.name, null),
    // This backend can't install integrations.
    'POST /install/tool/{tool}': () => ({ success: false, error: noTools() }),
    'GET /oauth/status/{tool}': () => ({ status: 'failed', error: noTools() }),
    'DELETE /uninstall/tool/{tool}': () => ({ success: true }),
    'POST /linkedin/save-token': () => {
      throw new Refused(501, noTools());
    },
  };
}

function noTools(): string {
  return say('The agent backend that comes with Quelix has no such integration.');
}

function clean(server: McpServer): McpServer {
  return server.args === undefined
    ? server
    : { ...server, args: normalizeConnectorArgs(server.args) };
}
