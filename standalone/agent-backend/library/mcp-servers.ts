import { setTimeout as sleep } from 'node:timers/promises';
import type { BackendRequests, McpServer } from '#api/backend.ts';
import { isRecord } from '#api/json.ts';
import type { Answer } from '#api/requests.ts';
import type { AccountId } from '#api/user.ts';
import { Refused, requiredText } from '../../http/routes.ts';
import { say } from '../../texts/index.ts';
import type { BackendRoutes } from '../account.ts';
import type { OwnConnectors } from './own-connectors.ts';

/** How long a request for a server's tools waits for the server to start. */
const PATIENCE_MS = 500;
/** How long the result for a slow server is kept for the page, which asks again every few seconds. */
const KEPT_MS = 60_000;

type ServerLook = Answer<BackendRequests, 'GET /mcp/{name}/tools'>;

/** An account's running servers, which depend on the connectors' configuration. */
interface RunningConnectors {
  describe(name: string, server: McpServer): Promise<{ name: string; description: string }[]>;
  end(name: string): void;
}

export function connectorRoutes(
  connectors: OwnConnectors,
  runningOf: (account: AccountId) => RunningConnectors,
): BackendRoutes {
  /** The pending results for servers that are starting, for repeated requests. */
  const looks = new Map<string, Promise<ServerLook>>();
  const lookKey = (caller: AccountId, name: string) => JSON.stringify([caller, name]);

  function lookAt(key: string, describing: Promise<ServerLook['tools']>): Promise<ServerLook> {
    const look = describing.then(
      (tools) => ({ tools }),
      (error: Error) => ({ tools: [], error: error.message }),
    );
    looks.set(key, look);
    const forget = () => looks.get(key) === look && looks.delete(key);
    void look.then(() => setTimeout(forget, KEPT_MS).unref());
    return look;
  }

  async function change(
    caller: AccountId,
    name: string,
    server: McpServer | null,
  ): Promise<{ success: true }> {
    if (await connectors.change(caller, name, server)) {
      runningOf(caller).end(name);
      looks.delete(lookKey(caller, name));
    }
    return { success: true };
  }

  return {
    'GET /mcp/list': async ({ caller }) => ({ mcpServers: await connectors.of(caller) }),
    'GET /mcp/{name}/tools': async ({ caller, parameters: { name } }) => {
      const server = (await connectors.of(caller))[name];
      if (!server) throw new Refused(404, say('There is no such connector'));
      const key = lookKey(caller, name);
      const look = looks.get(key) ?? lookAt(key, runningOf(caller).describe(name, server));
      // A page can only open a few connections at a time, and some servers take minutes to start.
      const outcome = await Promise.race([look, sleep(PATIENCE_MS, null)]);
      if (!outcome) return { tools: [], isStarting: true };
      looks.delete(key);
      return outcome;
    },
    'POST /mcp/install': ({ caller, body }) => {
      if (!isRecord(body.mcp)) throw new Refused(422, 'mcp is missing');
      return change(caller, requiredText(body, 'name'), body.mcp);
    },
    'PUT /mcp/{name}': ({ caller, parameters, body }) => change(caller, parameters.name, body),
    'DELETE /mcp/{name}': ({ caller, parameters }) => change(caller, parameters.name, null),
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
