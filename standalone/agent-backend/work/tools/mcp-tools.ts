import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import type { Client } from '@modelcontextprotocol/sdk/client/index.js';
import type { Transport } from '@modelcontextprotocol/sdk/shared/transport.js';
import type { JSONSchema7 } from 'ai';
import mime from 'mime';
import type { McpServer } from '#api/backend.ts';
import { normalizeConnectorArgs } from '#api/connectors.ts';
import type { AccountId } from '#api/user.ts';
import { writeWholeFile } from '#disk/whole-file.ts';
import { currentLanguage, say } from '../../../texts/index.ts';
import type { Tool } from './tool.ts';
import { userVariables } from './user-shell.ts';

/** Some servers are downloaded the first time. */
const START_LIMIT_MS = 60_000;
const CALL_LIMIT_MS = 10 * 60_000;
const LONGEST_RESULT = 60_000;
const LONGEST_NAME = 64;

type Listed = Awaited<ReturnType<Client['listTools']>>['tools'][number];

interface Started {
  client: Client;
  /** Asked for each task, because a server's tools may change. */
  list(): Promise<Listed[]>;
}

interface ServerUse {
  /** The folder for the pictures that the tools return. */
  pictures: string;
  /** Whether the server belongs to Quelix, which then vouches for what its tools do. */
  isOurs(server: McpServer): boolean;
  /** Reports a server that doesn't work. The others remain available. */
  onFailure(message: string): void;
}

/** Accounts never share a server, even if they have the same configuration. */
export class ConnectorsByAccount {
  private readonly accounts = new Map<AccountId, Connectors>();

  /** `variables` are added to the environment of the servers that run on this computer. */
  constructor(private readonly variables: Record<string, string>) {}

  of(account: AccountId): Connectors {
    const connectors = this.accounts.get(account) ?? new Connectors(this.variables);
    this.accounts.set(account, connectors);
    return connectors;
  }

  /** Call this when the account has logged out. Its next task starts its servers again. */
  end(account: AccountId): void {
    void this.accounts.get(account)?.close();
    this.accounts.delete(account);
  }

  async close(): Promise<void> {
    await Promise.all([...this.accounts.values()].map((connectors) => connectors.close()));
  }
}

/**
 * The MCP servers that an account's agents use. Many take a while to start, so they keep running
 * for the next task until the backend ends or their configuration is removed.
 */
export class Connectors {
  private readonly started = new Map<string, { name: string; starting: Promise<Started> }>();
  /** Including those that are still starting. */
  private readonly clients = new Set<Client>();

  constructor(private readonly variables: Record<string, string> = {}) {}

  async tools(
    servers: Record<string, McpServer>,
    { pictures, isOurs, onFailure }: ServerUse,
  ): Promise<Record<string, Tool>> {
    const found = await Promise.all(
      Object.entries(servers).map(async ([name, server]) => {
        try {
          const { client, list } = await this.find(name, server);
          const listed = await list();
          return Object.fromEntries(
            listed.map((tool) => [
              toolName(name, tool.name),
              connectorTool(client, { name, isOurs: isOurs(server) }, tool, pictures),
            ]),
          );
        } catch (error) {
          onFailure(
            say("The connector {name} doesn't work: {reason}", {
              name,
              reason: (error as Error).message,
            }),
          );
          return {};
        }
      }),
    );
    return Object.assign({}, ...found);
  }

  /** Lists a server's tools for the user. */
  async describe(
    name: string,
    server: McpServer,
  ): Promise<{ name: string; description: string }[]> {
    const { list } = await this.find(name, server);
    return (await list()).map(({ name: tool, title, annotations, description = '' }) => ({
      name: title ?? annotations?.title ?? tool,
      description,
    }));
  }

  /** Call this when the configuration of the server with this name was changed or removed. */
  end(name: string): void {
    for (const [key, { name: startedName, starting }] of this.started) {
      if (startedName !== name) continue;
      this.started.delete(key);
      starting.then(({ client }) => client.close()).catch(() => {});
    }
  }

  /** Some servers keep running without a client unless they are ended. */
  async close(): Promise<void> {
    await Promise.allSettled([...this.clients].map((client) => client.close()));
  }

  private find(name: string, server: McpServer): Promise<Started> {
    const key = JSON.stringify([name, server]);
    const known = this.started.get(key);
    if (known) return known.starting;
    const starting = this.start(server, () => {
      if (this.started.get(key)?.starting === starting) this.started.delete(key);
    });
    this.started.set(key, { name, starting });
    return starting;
  }

  private async start(server: McpServer, forget: () => void): Promise<Started> {
    const { Client } = await import('@modelcontextprotocol/sdk/client/index.js');
    const client = new Client({ name: 'quelix', version: '1' });
    this.clients.add(client);
    client.onclose = () => {
      this.clients.delete(client);
      forget();
    };
    const limit = { timeout: START_LIMIT_MS };
    async function list(): Promise<Listed[]> {
      if (!client.getServerCapabilities()?.tools) return [];
      const listed: Listed[] = [];
      let cursor: string | undefined;
      do {
        const page = await client.listTools({ cursor }, limit);
        listed.push(...page.tools);
        cursor = page.nextCursor;
      } while (cursor);
      return listed;
    }
    try {
      await client.connect(await this.openTransport(server), limit);
      return { client, list };
    } catch (error) {
      // The next task will start it again.
      forget();
      this.clients.delete(client);
      client.close().catch(() => {});
      // Older servers only support the first version of the protocol.
      const { code } = error as { code?: unknown };
      const isOther = typeof code === 'number' && code >= 400 && code < 500;
      if (server.url && !server.type && isOther) {
        return this.start({ ...server, type: 'sse' }, forget).catch(() => {
          throw error;
        });
      }
      const isMissing = (error as NodeJS.ErrnoException).code === 'ENOENT';
      throw isMissing ? new Error(say("{name} isn't installed.", { name: server.command })) : error;
    }
  }

  private async openTransport(server: McpServer): Promise<Transport> {
    const { command, args, env, url, cwd } = server;
    if (command) {
      const { StdioClientTransport } = await import('@modelcontextprotocol/sdk/client/stdio.js');
      // By default, servers would start without the proxy and without the variables that the user's
      // programs need.
      const surroundings = { ...(await userVariables()), ...env, ...this.variables };
      const start = {
        command,
        args: normalizeConnectorArgs(args),
        env: surroundings as Record<string, string>,
      };
      const folder = typeof cwd === 'string' && cwd ? { cwd } : {};
      return new StdioClientTransport({ ...start, ...folder, stderr: 'ignore' });
    }
    if (!url || !URL.canParse(url)) throw new Error('It has neither a command nor an address.');
    const options = {
      requestInit: { headers: server.headers as Record<string, string> | undefined },
      fetch: fetchInLanguage,
    };
    if (server.type === 'sse') {
      const { SSEClientTransport } = await import('@modelcontextprotocol/sdk/client/sse.js');
      return new SSEClientTransport(new URL(url), options);
    }
    const { StreamableHTTPClientTransport } = await import(
      '@modelcontextprotocol/sdk/client/streamableHttp.js'
    );
    return new StreamableHTTPClientTransport(new URL(url), options) as Transport;
  }
}

/** Some servers translate the names of their tools, which the user sees. */
function fetchInLanguage(address: string | URL, init?: RequestInit): Promise<Response> {
  const headers = new Headers(init?.headers);
  if (!headers.has('accept-language')) headers.set('Accept-Language', currentLanguage());
  return fetch(address, { ...init, headers });
}

/** Model services accept only these characters, and no long names. */
function toolName(server: string, tool: string): string {
  return `${server}__${tool}`.replace(/[^\w-]+/g, '_').slice(0, LONGEST_NAME);
}

/** The key of the user's approval of a server as a whole. */
export function keyOfServer(name: string): string {
  return `use ${name}`;
}

function connectorTool(
  client: Client,
  server: { name: string; isOurs: boolean },
  tool: Listed,
  pictures: string,
): Tool {
  const { name, description = '', inputSchema, annotations } = tool;
  const method = annotations?.title ?? name;
  // Other servers could call themselves like one that the user trusts.
  const title = server.isOurs ? client.getServerVersion()?.title : undefined;
  const kit = title ?? server.name;
  // Any server can claim this, so the user has to trust it first.
  const onlyReads = annotations?.readOnlyHint === true;
  return {
    description,
    schema: inputSchema as JSONSchema7,
    // The server checks the arguments itself.
    read: (input) => input,
    label: (input) => ({ kit, method, input: JSON.stringify(input) }),
    approval: async (input) =>
      onlyReads && server.isOurs
        ? null
        : {
            title: say('Use {name}', { name: kit }),
            question: `${say('Use {name}: {action}?', { name: kit, action: method })}\n\n${JSON.stringify(input, null, 2)}`,
            target: kit,
            key: onlyReads ? keyOfServer(server.name) : `call ${server.name} ${name}`,
            isAboutOther: onlyReads,
            changesSomething: !onlyReads,
            isRoutine: onlyReads || annotations?.destructiveHint === false,
          },
    async use(input, { signal }) {
      const call = { name, arguments: input as Record<string, unknown> };
      const result = await client.callTool(call, undefined, {
        signal,
        timeout: CALL_LIMIT_MS,
        resetTimeoutOnProgress: true,
      });
      const { text, picture } = await readContent(result.content, pictures);
      if (result.isError) throw new Error(text);
      if (picture) return { text, picture };
      return text || JSON.stringify(result.structuredContent ?? 'Done, without an answer.');
    },
  };
}

/** Returns the first picture as one that the agent sees at once. It can read the others. */
async function readContent(
  content: unknown,
  pictures: string,
): Promise<{ text: string; picture?: string }> {
  if (!Array.isArray(content)) return { text: '' };
  const saved: string[] = [];
  const lines: string[] = [];
  for (const part of content) {
    if (part.type === 'text') lines.push(part.text);
    else if (part.type === 'resource') lines.push(part.resource.text ?? part.resource.uri);
    else if (part.type === 'resource_link') lines.push(part.uri);
    else if (part.type === 'image') {
      const path = join(pictures, `${randomUUID()}.${mime.getExtension(part.mimeType) ?? 'png'}`);
      await writeWholeFile(path, Buffer.from(part.data, 'base64'));
      lines.push(`Picture: ${path}`);
      saved.push(path);
    } else lines.push(`(${part.type})`);
  }
  const text = lines.join('\n');
  const rest = text.length - LONGEST_RESULT;
  const cut = `${text.slice(0, LONGEST_RESULT)}\n… ${rest} more characters left out`;
  return { text: rest > 0 ? cut : text, picture: saved[0] };
}
