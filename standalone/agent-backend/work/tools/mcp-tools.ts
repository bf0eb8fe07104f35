import { createHash, randomUUID } from 'node:crypto';
import { extname, join } from 'node:path';
import querystring from 'node:querystring';
import type { Client } from '@modelcontextprotocol/sdk/client/index.js';
import type { ContentBlock } from '@modelcontextprotocol/sdk/types.js';
import type { JSONSchema7 } from 'ai';
import mime from 'mime';
import type { McpServer } from '#api/backend.ts';
import type { AccountId } from '#api/user.ts';
import { writeWholeFile } from '#disk/whole-file.ts';
import { say } from '../../../texts/index.ts';
import { countTokens } from '../../memory/notes.ts';
import { Connector, type Listed, PATIENCE_MS } from './connector.ts';
import type { LongTexts } from './long-text.ts';
import type { KeepFile } from './received-files.ts';
import { shortLine } from './short-line.ts';
import type { Tool } from './tool.ts';

const CALL_LIMIT_MS = 10 * 60_000;
const LONGEST_NAME = 64;
const LONGEST_LINE = 1000;
/** Of the tools that are left out. */
const MOST_NAMED = 10;
/** A search may return links to very many files. */
const MOST_LINKED = 10;

interface ServerUse {
  /** The session that hears of a problem with a server, which it does only once. */
  session: string;
  /** Its folder also gets the pictures that the tools return. */
  longTexts: LongTexts;
  /** Keeps other files that they return. */
  keepFile: KeepFile;
  /**
   * How long the descriptions of all tools may be together, if the model has a small context window.
   * `tell` receives which servers have more.
   */
  limit?: { tokens: number; tell(notice: string): void };
  /** Whether the server belongs to Quelix, which then vouches for what its tools do. */
  isOurs(server: McpServer): boolean;
  /** Says which server is missing, and why. The others remain available. */
  tell(notice: string): void;
  /** Receives a line for each thing that the agent should know besides the tools. */
  explain?(line: string): void;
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

/** A server that was used, with what the sessions know of its problems. */
interface Used {
  name: string;
  connector: Connector;
  told: Map<string, 'is late' | 'has failed'>;
}

/**
 * The MCP servers that an account's agents use. They keep running until the backend ends or their
 * configuration is removed.
 */
export class Connectors {
  /** By name and configuration. */
  private readonly used = new Map<string, Used>();

  constructor(
    private readonly variables: Record<string, string> = {},
    private readonly patience = PATIENCE_MS,
  ) {}

  async tools(servers: Record<string, McpServer>, use: ServerUse): Promise<Record<string, Tool>> {
    const entries = Object.entries(servers);
    const { limit } = use;
    const found = await Promise.all(
      entries.map(async ([name, server]) => {
        const tools = await this.toolsOf(name, server, use);
        if (!limit) return tools;
        const share = { ...limit, tokens: limit.tokens / entries.length };
        return withinShare(name, tools, share, use.explain);
      }),
    );
    return Object.assign({}, ...found);
  }

  /** Lists a server's tools for the user. */
  async describe(
    name: string,
    server: McpServer,
  ): Promise<{ name: string; description: string }[]> {
    const { tools } = await this.find(name, server).connector.look();
    return tools.map(({ name: tool, title, annotations, description = '' }) => ({
      name: title ?? annotations?.title ?? tool,
      description,
    }));
  }

  /** Call this when the configuration of the server with this name was changed or removed. */
  end(name: string): void {
    for (const [key, used] of this.used) {
      if (used.name !== name) continue;
      this.used.delete(key);
      used.connector.close().catch(() => {});
    }
  }

  async close(): Promise<void> {
    await Promise.allSettled([...this.used.values()].map(({ connector }) => connector.close()));
  }

  private find(name: string, server: McpServer): Used {
    const key = JSON.stringify([name, server]);
    const used = this.used.get(key) ?? {
      name,
      connector: new Connector(server, this.variables, this.patience),
      told: new Map(),
    };
    this.used.set(key, used);
    return used;
  }

  private async toolsOf(
    name: string,
    server: McpServer,
    { session, longTexts, keepFile, isOurs, tell, explain }: ServerUse,
  ): Promise<Record<string, Tool>> {
    const { connector, told } = this.find(name, server);
    const tellOnce = (problem: 'is late' | 'has failed', notice: string) => {
      if (told.get(session) !== problem) tell(notice);
      told.set(session, problem);
      return {};
    };
    try {
      const offer = await connector.lookBriefly();
      if (!offer) {
        // The user may not even have connected anything to it.
        if (isOurs(server)) return {};
        const notice = say(
          'The connector {name} is still starting. Its tools come with the next task.',
          { name },
        );
        return tellOnce('is late', notice);
      }
      told.clear();
      const instructions = offer.client.getInstructions()?.trim();
      if (instructions) explain?.(`- ${name} says: ${shorten(longTexts.hide(instructions))}`);
      const kit = { name, isOurs: isOurs(server) };
      return Object.fromEntries(
        offer.tools.map((tool) => [
          toolName(name, tool.name),
          connectorTool(offer.client, kit, tool, { longTexts, keepFile }),
        ]),
      );
    } catch (error) {
      const { message: reason } = error as Error;
      return tellOnce(
        'has failed',
        say("The connector {name} doesn't work: {reason}", { name, reason }),
      );
    }
  }
}

/** Leaves out the last tools of a server that has too many for the model. */
function withinShare(
  name: string,
  tools: Record<string, Tool>,
  share: Required<ServerUse>['limit'],
  explain: ServerUse['explain'],
): Record<string, Tool> {
  let tokens = 0;
  const all = Object.entries(tools);
  const fitting = all.filter(([tool, { description, schema }]) => {
    tokens += countTokens(JSON.stringify([tool, description, schema]));
    return tokens <= share.tokens;
  });
  if (fitting.length < all.length) {
    const missing = all
      .slice(fitting.length)
      .map(([tool, { label }]) => label?.({}).method ?? tool);
    explain?.(`- There is no room for more tools of ${name}: ${shorten(missing.join(', '))}`);
    const names = missing.slice(0, MOST_NAMED).join(', ');
    share.tell(
      say(
        'The connector {name} has more tools than the model has room for. The agents get {count} of them. Left out: {names}',
        {
          name,
          count: fitting.length,
          names: missing.length > MOST_NAMED ? `${names}, …` : names,
        },
      ),
    );
  }
  return Object.fromEntries(fitting);
}

/** On one line and in quotation marks, so that nothing in it can seem to come from anybody else. */
function shorten(said: string): string {
  const text = said.length > LONGEST_LINE ? `${said.slice(0, LONGEST_LINE)}…` : said;
  return JSON.stringify(text);
}

/**
 * Model services accept only these characters, no digit at the beginning, and no long names. Names
 * that lose more than spaces and signs end with a mark, because several could become the same.
 */
function toolName(server: string, tool: string): string {
  const whole = `${server}__${tool}`;
  const name = whole.replace(/[^\w-]+/g, '_').replace(/^(?=[\d-])/, '_');
  if (name.length <= LONGEST_NAME && /^\p{ASCII}*$/u.test(whole)) return name;
  const mark = `_${createHash('sha256').update(whole).digest('hex').slice(0, 8)}`;
  return name.slice(0, LONGEST_NAME - mark.length) + mark;
}

/** The key of the user's approval of a server as a whole. */
export function keyOfServer(name: string): string {
  return `use ${name}`;
}

function connectorTool(
  client: Client,
  server: { name: string; isOurs: boolean },
  tool: Listed,
  places: Pick<ServerUse, 'longTexts' | 'keepFile'>,
): Tool {
  const { name, description = '', inputSchema, annotations } = tool;
  const method = annotations?.title ?? name;
  // Other servers could call themselves like one that the user trusts.
  const title = server.isOurs ? client.getServerVersion()?.title : undefined;
  const connector = title ?? server.name;
  // By this the page tells connectors from what else an agent uses.
  const kit = /mcp|connector/i.test(connector) ? connector : `${connector} MCP`;
  // Any server can claim anything about its tools, so the user has to trust it first.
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
            title: say('Use {name}', { name: connector }),
            question: say('Use {name}: {action}?', { name: connector, action: shortLine(method) }),
            details: JSON.stringify(input, null, 2),
            target: connector,
            key: onlyReads ? keyOfServer(server.name) : `call ${server.name} ${name}`,
            covers: onlyReads
              ? say('A yes for the task covers all tools of this connector that only read.')
              : say('A yes for the task covers every call of this tool.'),
            isAboutOther: onlyReads,
            changesSomething: !onlyReads,
            isRoutine: server.isOurs && annotations?.destructiveHint === false,
          },
    asksAhead: true,
    async use(input, { signal, wrote, longest }) {
      const call = { name, arguments: input as Record<string, unknown> };
      const result = await client.callTool(call, undefined, {
        signal,
        timeout: CALL_LIMIT_MS,
        resetTimeoutOnProgress: true,
      });
      const content = (result.content ?? []) as ContentBlock[];
      const { text, picture } = await readContent(await withLinked(content, client, signal), {
        name,
        longTexts: places.longTexts,
        longest,
        async keepFile(given, bytes) {
          const path = await places.keepFile(given, bytes);
          wrote(path);
          return path;
        },
      });
      if (result.isError) throw new Error(text);
      if (picture) return { text, picture };
      return text || JSON.stringify(result.structuredContent ?? 'Done, without an answer.');
    },
  };
}

/** Agents can't open addresses that only the server knows, so what they lead to takes their place. */
async function withLinked(
  content: ContentBlock[],
  client: Client,
  signal: AbortSignal,
): Promise<ContentBlock[]> {
  let read = 0;
  const parts = content.map(async (part): Promise<ContentBlock[]> => {
    const isLink = part.type === 'resource_link' && !/^https?:/i.test(part.uri);
    if (!isLink || !client.getServerCapabilities()?.resources || ++read > MOST_LINKED)
      return [part];
    const { contents } = await client
      .readResource({ uri: part.uri }, { signal })
      .catch(() => ({ contents: [] }));
    if (contents.length === 0) return [part];
    return contents.map((resource) => ({ type: 'resource', resource }));
  });
  return (await Promise.all(parts)).flat();
}

/** Returns the first picture as one that the agent sees at once. It can read the others. */
async function readContent(
  content: ContentBlock[],
  {
    name,
    longTexts,
    longest,
    keepFile,
  }: Pick<ServerUse, 'longTexts' | 'keepFile'> & { name: string; longest?: number },
): Promise<{ text: string; picture?: string }> {
  const saved: string[] = [];
  const lines: string[] = [];
  for (const part of content) {
    if (part.type === 'text') lines.push(part.text);
    else if (part.type === 'resource_link') lines.push(part.uri);
    else if (part.type === 'image') {
      const picture = `${randomUUID()}.${mime.getExtension(part.mimeType) ?? 'png'}`;
      const path = join(longTexts.folder, picture);
      await writeWholeFile(path, Buffer.from(part.data, 'base64'));
      lines.push(`Picture: ${path}`);
      saved.push(path);
    } else if (part.type === 'audio') {
      const file = fileName(name, part.mimeType);
      lines.push(`File: ${await keepFile(file, Buffer.from(part.data, 'base64'))}`);
    } else if (part.type === 'resource') {
      const { resource } = part;
      if ('blob' in resource) {
        const file = fileName(resource.uri, resource.mimeType);
        lines.push(`File: ${await keepFile(file, Buffer.from(resource.blob, 'base64'))}`);
      } else lines.push(resource.text);
    }
  }
  return { text: await longTexts.beginningOf(lines.join('\n'), longest), picture: saved[0] };
}

/** Without its ending, no program would know what is in the file. */
function fileName(address: string, type = ''): string {
  const [path = ''] = address.split(/[?#]/);
  const name = querystring.unescape(path.replace(/^.*\//s, ''));
  // The list begins with a name that hardly anybody knows.
  const extension = type === 'audio/mpeg' ? 'mp3' : mime.getExtension(type);
  return extname(name) || !extension ? name : `${name}.${extension}`;
}
