/*
 * Answers requests that list, add, replace and remove the connector servers in a JSON file, and
 * hands the same servers to other code. Nothing is cached, so whatever needs the servers reads the
 * file again. Changes pass through one queue, in which the file is read, altered in memory and
 * written back. A file that can't be parsed makes the routes fail, while `readConnectors` logs the
 * error and returns no servers.
 */
import type { BackendRequests, McpServer } from '#api/backend.ts';
import { normalizeConnectorArgs } from '#api/connectors.ts';
import { createTurns } from '#api/turns.ts';
import { readTextIfAny, writeWholeFile } from '#disk/whole-file.ts';
import { Refused, type Routes, requiredText } from '../../http/routes.ts';

const NO_TOOLS = 'The standalone agent backend has no integrations.';

interface ConnectorsFile {
  mcpServers: Record<string, McpServer>;
}

async function read(file: string): Promise<ConnectorsFile> {
  // A null text counts as `{}`, but an empty one makes `JSON.parse` throw. `rest` holds the other
  // top-level keys, which `change` would otherwise drop when it writes the whole object back.
  const { mcpServers = {}, ...rest } = JSON.parse((await readTextIfAny(file)) ?? '{}');
  return { ...rest, mcpServers };
}

/** A file that can't be read is its owner's to mend: tasks go on without it. */
export async function readConnectors(file: string): Promise<Record<string, McpServer>> {
  try {
    return (await read(file)).mcpServers;
  } catch (error) {
    console.error('The connectors could not be read:', error);
    return {};
  }
}

/** The user's connector servers, in a file that other programs may write too. */
export function connectorRoutes(file: string): Routes<BackendRequests, null> {
  const inTurn = createTurns();

  /** One change after the other, so that none is lost. */
  function change(act: (servers: Record<string, McpServer>) => void): Promise<{ success: true }> {
    return inTurn(async () => {
      // Reading within the turn lets `act` see what the change before it has written. If `act`
      // throws, as for an unknown name in DELETE, the file isn't written.
      const content = await read(file);
      act(content.mcpServers);
      await writeWholeFile(file, `${JSON.stringify(content, null, 2)}\n`);
      return { success: true };
    });
  }

  return {
    'GET /mcp/list': async () => {
      const { mcpServers } = await read(file);
      const servers = Object.entries(mcpServers).map(([name, server]) => [name, clean(server)]);
      return { mcpServers: Object.fromEntries(servers) };
    },
    'POST /mcp/install': ({ body }) => {
      const name = requiredText(body, 'name');
      return change((servers) => {
        servers[name] = clean(body.mcp);
      });
    },
    'PUT /mcp/{name}': ({ parameters, body }) =>
      change((servers) => {
        // This also adds the server if the name is new.
        servers[parameters.name] = clean(body);
      }),
    // Nothing can be installed here, and nothing pretends to be.
    'POST /install/tool/{tool}': () => ({ success: false, error: NO_TOOLS }),
    'GET /oauth/status/{tool}': () => ({ status: 'failed', error: NO_TOOLS }),
    'DELETE /uninstall/tool/{tool}': () => ({ success: true }),
    'DELETE /mcp/{name}': ({ parameters }) =>
      change((servers) => {
        if (!(parameters.name in servers)) throw new Refused(404, 'There is no such connector');
        delete servers[parameters.name];
      }),
  };
}

function clean(server: McpServer): McpServer {
  return server.args === undefined
    ? server
    : { ...server, args: normalizeConnectorArgs(server.args) };
}
