import { mkdir } from 'node:fs/promises';
import { setImmediate, setTimeout as sleep } from 'node:timers/promises';
import type { Client } from '@modelcontextprotocol/sdk/client/index.js';
import type { Transport } from '@modelcontextprotocol/sdk/shared/transport.js';
import type { Tool } from '@modelcontextprotocol/sdk/types.js';
import { z } from 'zod';
import type { McpServer } from '#api/backend.ts';
import { normalizeConnectorArgs } from '#api/connectors.ts';
import { currentLanguage, say } from '../../../../texts/index.ts';
import { hasWebPage, titleOf } from '../../failures/web-page-instead.ts';
import { hideInDescriptions } from '../secrets-in-results.ts';
import { userVariables } from '../terminal-environment.ts';
import { explainConnectorFailure, explainLostCall } from './connector-failure.ts';
import { CONNECTION_CLOSED, endIfCut } from './cut-connection.ts';
import { isNpx, removeHalfDownload } from './half-installed.ts';
import { type FilledServer, fillIn, placeholdersIn } from './variables-in-settings.ts';

const ANSWER_LIMIT_MS = 60_000;
/**
 * Some programs are downloaded the first time. Whoever ends them meanwhile may leave half a file behind, and then they
 * never start again.
 */
const START_LIMIT_MS = 10 * 60_000;
/** How long a task of the user's waits for a server. One that has failed would otherwise delay every task. */
export const PATIENCE_MS = { atFirst: 8000, afterFailure: 500 };
const LONGEST_OUTPUT = 4000;
/** Without this setting, npx keeps to itself why a package can't be installed. */
const TELLS_ALL = 'npm_config_foreground_scripts';

export type Listed = Omit<Tool, 'inputSchema' | 'outputSchema'> & { inputSchema?: unknown };

export interface Offer {
  client: Client;
  tools: Listed[];
}

/** An MCP server. Many take a while to start, so it keeps running for the next task. */
export class Connector {
  private client: Client | null = null;
  /** Shared by all who ask for the tools at the same time. */
  private looking: { since: number; offer: Promise<Offer> } | null = null;
  private latest: Offer | null = null;
  /** Why it couldn't be started, or asked for its tools, when that was last tried. */
  failure: Error | null = null;
  /** A call has failed as if the server had been restarted. */
  private isDoubtful = false;
  private isClosed = false;
  private endDownload = () => {};
  /** Grows whenever an agent at work should look at the server again. */
  changes = 0;
  /** The server has said that its tools are no longer the `latest`. */
  private isOutdated = false;
  /** An agent had to begin without the server. */
  private isMissed = false;
  /** As it was started last. */
  private filled: FilledServer;
  /** The end of what the server has written to its error output. */
  private output = '';
  /** The title or the address of a page that has answered in place of the server. */
  private page = '';

  /** `variables` are added to the environment of a server that runs on this computer. */
  constructor(
    private readonly server: McpServer,
    /** Whether the user has added it. Only then its configuration may name the user's variables. */
    private readonly isUsers: boolean,
    private readonly variables: Record<string, string>,
    private readonly patience: typeof PATIENCE_MS,
    /** Where such a server starts if its configuration names no folder. It stays when the server ends. */
    private readonly ownFolder?: string,
  ) {
    this.filled = { server, secrets: [], missing: [] };
  }

  /** The values of the user's variables that the server knows. Nobody else may read them. */
  get secrets(): string[] {
    return this.filled.secrets;
  }

  /** Whether the connection ended, so that the next call has to start the server again. */
  get isLost(): boolean {
    return !this.latest || this.isDoubtful;
  }

  /** Where the server saves files, if that is a folder of its own. */
  get folder(): string | undefined {
    const { command, cwd } = this.server;
    return command && !cwd ? this.ownFolder : undefined;
  }

  /** Starts the server unless it runs. Its tools are listed each time, because they may change. */
  look(): Promise<Offer> {
    this.looking ??= { since: Date.now(), offer: this.findOffer() };
    return this.looking.offer;
  }

  /** Returns null if the server needs more time. It then continues to start. `until` is for those who can wait longer. */
  async lookBriefly(until = 0): Promise<Offer | null> {
    const patience = this.failure ? this.patience.afterFailure : this.patience.atFirst;
    const looking = this.look();
    const usual = (this.looking?.since ?? 0) + patience;
    const rest = Math.max(usual, until) - Date.now();
    try {
      const offer = await Promise.race([looking, sleep(Math.max(0, rest), null, { ref: false })]);
      if (offer) return offer;
      if (this.failure) throw this.failure;
      return this.latest;
    } finally {
      this.isMissed ||= !this.latest || this.failure !== null;
    }
  }

  /** Returns what is known by now, for an agent that has looked before. A server that has failed isn't started again. */
  async lookAgain(): Promise<Offer | null> {
    if (this.failure) throw this.failure;
    return this.latest && !this.isOutdated ? this.latest : this.lookBriefly();
  }

  /** Calls the server, which may have been restarted since its tools were listed. A call is never repeated. */
  async call<Answer>(use: (client: Client) => Promise<Answer>): Promise<Answer> {
    // `latest` holds no client that is still connecting.
    const known = this.isDoubtful ? null : this.latest;
    const { client } = known ?? (await this.look());
    try {
      return await use(client);
    } catch (error) {
      const isLost = error instanceof TypeError;
      // Also a lost connection may be the first sign of a restart.
      if (isForgotten(error) || isLost) this.isDoubtful = true;
      throw isLost ? explainLostCall(error, this.filled.server) : error;
    }
  }

  /** Some servers keep running without a client unless they are ended. */
  async close(): Promise<void> {
    this.isClosed = true;
    await this.client?.close();
  }

  private async findOffer(): Promise<Offer> {
    try {
      this.latest = await this.list();
      if (this.isOutdated) this.latest = await this.list();
      this.failure = null;
      this.isDoubtful = false;
      if (this.isMissed) this.changes++;
      this.isMissed = false;
      return this.latest;
    } catch (error) {
      // The last output of a server that has ended arrives a moment later.
      await setImmediate();
      const { output, page } = this;
      const { server, secrets, missing } = this.filled;
      // Agents at work still expect one that was only late.
      if (this.isMissed && !this.failure) this.changes++;
      this.failure = explainConnectorFailure(error as Error, server, {
        ...{ output, page, secrets, missing },
        placeholders: placeholdersIn(this.server),
      });
      throw this.failure;
    } finally {
      this.looking = null;
    }
  }

  private async list(): Promise<Offer> {
    this.isOutdated = false;
    const known = this.client;
    const tools = known && (await listIfKnown(known));
    if (tools) return { client: known, tools: hideInDescriptions(tools, this.secrets) };
    if (this.client === known) this.forgetClient();
    known?.close().catch(() => {});
    if (this.isUsers) this.filled = await fillIn(this.server);
    const client = await this.start(this.filled.server);
    return { client, tools: hideInDescriptions(await listTools(client), this.secrets) };
  }

  private forgetClient(): void {
    this.client = null;
    this.latest = null;
  }

  private async start(server: McpServer): Promise<Client> {
    const { Client } = await import('@modelcontextprotocol/sdk/client/index.js');
    const client = new Client({ name: 'quelix', version: '1' });
    const { ToolListChangedNotificationSchema } = await import(
      '@modelcontextprotocol/sdk/types.js'
    );
    client.setNotificationHandler(ToolListChangedNotificationSchema, () => {
      this.isOutdated = true;
      this.changes++;
    });
    client.onclose = () => {
      if (this.client === client) this.forgetClient();
    };
    try {
      const transport = await this.openTransport(server);
      if (this.isClosed) throw new Error(say('There is no such connector'));
      this.client = client;
      const timeout = server.command ? START_LIMIT_MS : ANSWER_LIMIT_MS;
      await client.connect(transport, { timeout });
      return client;
    } catch (error) {
      this.client = null;
      client.close().catch(() => {});
      const other = await this.otherWay(server, (error as { code?: unknown }).code);
      if (!other) throw error;
      return this.start(other).catch(() => {
        throw error;
      });
    } finally {
      this.endDownload();
    }
  }

  /** Returns how to start the server again after an error with this code, if that may help. */
  private async otherWay(server: McpServer, code: unknown): Promise<McpServer | null> {
    const { command, args, url, type, env = {} } = server;
    if (!command) {
      // Older servers only support the first version of the protocol.
      const isOther = typeof code === 'number' && code >= 400 && code < 500;
      return url && !type && isOther ? { ...server, type: 'sse' } : null;
    }
    // The last output of a server that has ended arrives a moment later.
    await setImmediate();
    const hasEnded = code === CONNECTION_CLOSED && !this.output && !(TELLS_ALL in env);
    if (!hasEnded || ![command, ...normalizeConnectorArgs(args)].some(isNpx)) return null;
    return { ...server, env: { ...env, [TELLS_ALL]: 'true' } };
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
      this.endDownload = await removeHalfDownload([command, ...start.args], start.env);
      const { folder } = this;
      if (folder) await mkdir(folder, { recursive: true, mode: 0o700 });
      const given = typeof cwd === 'string' && cwd ? cwd : undefined;
      const transport = new StdioClientTransport({
        ...start,
        cwd: given ?? folder,
        stderr: 'pipe',
      });
      this.output = '';
      transport.stderr?.on('data', (text: Buffer) => {
        this.output = (this.output + text).slice(-LONGEST_OUTPUT);
      });
      return transport;
    }
    const address = new URL(url ?? '');
    const options = {
      requestInit: { headers: server.headers as Record<string, string> | undefined },
      fetch: async (given: string | URL, init?: RequestInit) => {
        this.page = '';
        const response = await fetchInLanguage(given, init);
        this.page = await pageIn(response);
        return endIfCut(response, init?.body);
      },
    };
    if (server.type === 'sse') {
      const { SSEClientTransport, SseError } = await import(
        '@modelcontextprotocol/sdk/client/sse.js'
      );
      const transport = new SSEClientTransport(address, options);
      // Such a server forgets the client, and all that it was asked for, with their connection.
      transport.onerror = (error) => {
        if (error instanceof SseError) void transport.close();
      };
      return transport;
    }
    const { StreamableHTTPClientTransport } = await import(
      '@modelcontextprotocol/sdk/client/streamableHttp.js'
    );
    return new StreamableHTTPClientTransport(address, options) as Transport;
  }
}

/** Returns null if the server doesn't know the client any more. Other tasks may be using one that is only slow. */
async function listIfKnown(client: Client): Promise<Listed[] | null> {
  try {
    return await listTools(client).catch((error) => {
      // The first request after a restart may still go through the old connection.
      if (error instanceof TypeError) return listTools(client);
      throw error;
    });
  } catch (error) {
    if (isForgotten(error)) return null;
    throw error;
  }
}

/** Whether the connection is closed, or the server has been restarted and doesn't know the client. */
function isForgotten(error: unknown): boolean {
  const { code, message } = error as { code?: unknown; message?: string };
  const isUnknown = code === 400 || code === 404 || /\(HTTP 40[04]\)/.test(message ?? '');
  return isUnknown || code === CONNECTION_CLOSED || message === 'Not connected';
}

/** Accepts schemas that break the protocol. They would cost the user all tools of the server. */
async function listTools(client: Client): Promise<Listed[]> {
  if (!client.getServerCapabilities()?.tools) return [];
  const { ListToolsResultSchema, ToolSchema } = await import('@modelcontextprotocol/sdk/types.js');
  const any = z.unknown().optional();
  const tool = ToolSchema.extend({ inputSchema: any, outputSchema: any });
  const result = ListToolsResultSchema.extend({ tools: z.array(tool) });
  const listed: Listed[] = [];
  let cursor: string | undefined;
  do {
    const request = { method: 'tools/list' as const, params: { cursor } };
    const page = await client.request(request, result, { timeout: ANSWER_LIMIT_MS });
    listed.push(...page.tools);
    cursor = page.nextCursor;
  } while (cursor);
  return listed;
}

/** Refusals of a proxy, and pages where the user should sign in first. */
const STATUS_OF_OTHERS = [200, 401, 403];

/** Returns the title or the address of a page to which the request was led, if it was. */
async function pageIn(response: Response): Promise<string> {
  const { status, headers, url } = response;
  const next = headers.get('location');
  if (next && status >= 300 && status < 400 && URL.canParse(next, url)) {
    const { origin, pathname } = new URL(next, url);
    return origin + pathname;
  }
  // Servers that want a sign-in say how.
  const isOther = STATUS_OF_OTHERS.includes(status) && !headers.has('www-authenticate');
  if (!isOther || !hasWebPage(response)) return '';
  return titleOf(await response.clone().text()) || `HTTP ${status}`;
}

/** Some servers translate the names of their tools, which the user sees. */
function fetchInLanguage(address: string | URL, init?: RequestInit): Promise<Response> {
  const headers = new Headers(init?.headers);
  if (!headers.has('accept-language')) headers.set('Accept-Language', currentLanguage());
  return fetch(address, { ...init, headers });
}
