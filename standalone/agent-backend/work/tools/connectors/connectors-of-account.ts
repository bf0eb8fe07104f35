import { join } from 'node:path';
import type { McpServer } from '#api/backend.ts';
import type { AccountId } from '#api/user.ts';
import { accountFolderName } from '#disk/folder-names.ts';
import { digestOfRecord } from '../../../../bundles/manifest.ts';
import { say } from '../../../../texts/index.ts';
import { fitTools } from '../room-for-tools.ts';
import { hideInResults, hiderOf } from '../secrets-in-results.ts';
import { quoteBriefly } from '../shorten.ts';
import { changeTools, type Tool } from '../tool.ts';
import type { ResultPlaces } from './connector-results.ts';
import { connectorTool, fitName, toolName } from './connector-tool.ts';
import { Connector, PATIENCE_MS } from './running-connector.ts';

/** How long an agent waits at once for a server that its task needs. */
const LONGEST_WAIT_MS = 2 * 60_000;

export interface ServerProblem {
  reason: string;
  /** It couldn't be started again, and wasn't only lost during the call. */
  isLasting: boolean;
}

interface ServerUse extends ResultPlaces {
  /** The session that hears of a problem with a server, which it does only once. */
  session: string;
  /**
   * How long the descriptions of all tools may be together, if the model has a small context window.
   * `tell` receives which servers have more.
   */
  limit?: { tokens: number; tell(notice: string): void };
  /** Whether the server belongs to Quelix, which then vouches for what its tools do. */
  isOurs(server: McpServer): boolean;
  /** Whether the user has added the server, which then gets those of the user's variables that it names. */
  isUsers?(name: string): boolean;
  /** Until when the agent waits for slow servers if it has more time than users have. */
  until?: number;
  /** Whether the agent has begun its work, and only wants to know what has changed since. */
  isAgain?: boolean;
  /** Says which server is missing, and why. The others remain available. */
  tell(notice: string): void;
  /** Receives a line for each thing that the agent should know besides the tools. */
  explain?(line: string): void;
  /** Receives the name of each server whose tools are missing for now, and why they are. */
  miss?(name: string, reason: string): void;
  /** Told after each call of a server's tool what is wrong with the server, if anything is. */
  noteCall?(name: string, problem?: ServerProblem): void;
}

/** Accounts never share a server, even if they have the same configuration. */
export class ConnectorsByAccount {
  private readonly accounts = new Map<AccountId, Connectors>();

  /** `variables` are added to the environment of the servers that run on this computer. They start in `folder`. */
  constructor(
    private readonly variables: Record<string, string>,
    private readonly folder: string,
  ) {}

  of(account: AccountId): Connectors {
    const folder = join(this.folder, accountFolderName(account));
    const connectors =
      this.accounts.get(account) ?? new Connectors(this.variables, PATIENCE_MS, folder);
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

interface LateServer {
  name: string;
  /** Whether the session has heard of it. */
  isKnown: boolean;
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
    /** Has a folder for each server, where it starts and saves files. */
    readonly folder?: string,
  ) {}

  /** Grows whenever agents at work should ask for the tools again: they have changed, or a late server is ready. */
  get changes(): number {
    return [...this.used.values()].reduce((sum, { connector }) => sum + connector.changes, 0);
  }

  async tools(servers: Record<string, McpServer>, use: ServerUse): Promise<Record<string, Tool>> {
    const late: LateServer[] = [];
    const found = await Promise.all(
      Object.entries(servers).map(
        async ([name, server]) => [name, await this.toolsOf(name, server, use, late)] as const,
      ),
    );
    const { limit, tell, explain } = use;
    if (late.length > 0) {
      const names = late.map(({ name }) => name).join(', ');
      explain?.(`- Still starting: ${names}. You get their tools as soon as they are ready.`);
    }
    const news = late.flatMap(({ name, isKnown }) => (isKnown ? [] : name));
    if (news.length > 0) {
      tell(
        say(
          'Connectors still starting: {names}. The agents get their tools as soon as they are ready.',
          { names: news.join(', ') },
        ),
      );
    }
    if (!limit) return Object.assign({}, ...found.map(([, tools]) => tools));
    const room = { tokens: limit.tokens, count: Number.POSITIVE_INFINITY };
    return fitTools(new Map(found), room, { tell: limit.tell, explain });
  }

  /** Waits for a server that an agent needs. One that has failed is started again. Returns false if it still isn't ready. */
  async wait(name: string, server: McpServer, isUsers: boolean): Promise<boolean> {
    const { connector } = this.find(name, server, isUsers);
    return (await connector.lookBriefly(Date.now() + LONGEST_WAIT_MS)) !== null;
  }

  /** Lists the tools of a server that the user has added. */
  async describe(
    name: string,
    server: McpServer,
  ): Promise<{ name: string; description: string }[]> {
    const { tools } = await this.find(name, server, true).connector.look();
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

  private find(name: string, server: McpServer, isUsers: boolean): Used {
    const key = JSON.stringify([name, server, isUsers]);
    const used = this.used.get(key) ?? {
      name,
      connector: new Connector(
        server,
        isUsers,
        this.variables,
        this.patience,
        this.folder && join(this.folder, fitName(name)),
      ),
      told: new Map(),
    };
    this.used.set(key, used);
    return used;
  }

  private async toolsOf(
    name: string,
    server: McpServer,
    {
      session,
      longTexts,
      keepFile,
      isOurs,
      isUsers,
      until,
      isAgain,
      tell,
      explain,
      miss,
      noteCall,
    }: ServerUse,
    late: LateServer[],
  ): Promise<Record<string, Tool>> {
    const { connector, told } = this.find(name, server, isUsers?.(name) ?? false);
    try {
      const offer = await (isAgain ? connector.lookAgain() : connector.lookBriefly(until));
      if (!offer) {
        // The user may not even have connected anything to it.
        if (isOurs(server)) return {};
        miss?.(name, describeDelay(name));
        late.push({ name, isKnown: told.get(session) === 'is late' });
        told.set(session, 'is late');
        return {};
      }
      told.clear();
      const { secrets } = connector;
      const hide = (text: string) => longTexts.hide(hiderOf(secrets)?.(text) ?? text);
      const instructions = offer.client.getInstructions()?.trim();
      if (instructions) explain?.(`- ${name} says: ${quoteBriefly(hide(instructions))}`);
      if (connector.folder) {
        explain?.(`- What ${name} saves without a whole path is in ${connector.folder}`);
      }
      const { title } = offer.client.getServerVersion() ?? {};
      const { command, args, url, cwd } = server;
      const definition = digestOfRecord([command, args, url, cwd]);
      const kit = { name, isOurs: isOurs(server), title, definition };
      const tools = offer.tools.map((tool) => [
        toolName(name, tool.name),
        connectorTool(connector, kit, tool, { longTexts, keepFile, hide }),
      ]);
      const noting = changeTools(Object.fromEntries(tools), (tool: Tool) => ({
        async use(input, how) {
          try {
            const result = await tool.use(input, how);
            noteCall?.(name);
            return result;
          } catch (error) {
            noteCall?.(name, problemOf(name, connector));
            throw error;
          }
        },
      }));
      return hideInResults(noting, secrets);
    } catch (error) {
      const { message: reason } = error as Error;
      const notice = describeFailure(name, error as Error);
      miss?.(name, notice);
      explain?.(`- ${name} doesn't work: ${quoteBriefly(longTexts.hide(reason))}`);
      // The connector's own page has the rest, such as five lines of a log.
      const [firstLine = notice] = notice.split('\n', 1);
      if (told.get(session) !== 'has failed') tell(firstLine);
      told.set(session, 'has failed');
      return {};
    }
  }
}

function problemOf(name: string, { failure, isLost }: Connector): ServerProblem | undefined {
  if (!isLost) return undefined;
  if (failure) return { reason: describeFailure(name, failure), isLasting: true };
  const silence = new Error(say('{host} does not answer.', { host: name }));
  return { reason: describeFailure(name, silence), isLasting: false };
}

export function describeFailure(name: string, { message: reason }: Error): string {
  return say("The connector {name} doesn't work: {reason}", { name, reason });
}

export function describeDelay(name: string): string {
  return say('The connector {name} has not started yet.', { name });
}
