import type { McpServer, NewAgent } from '#api/backend.ts';
import { digestOfRecord } from '../../bundles/manifest.ts';
import { say } from '../../texts/index.ts';
import type { RunChanges } from '../changes/run-changes.ts';
import { describeServer } from '../profiles/destinations.ts';
import type { Assignee, ProfileAtWork } from '../profiles/profile-at-work.ts';
import type { StartingServer } from '../profiles/profile-servers.ts';
import type { Asker, Run } from '../runs/run.ts';
import { type ConnectorProgram, findPrograms } from './approvals/files-run-by-connectors.ts';
import type { Permissions } from './approvals/permissions.ts';
import { PreparedFiles } from './approvals/review/prepared-files.ts';
import { describeConnectors } from './briefing.ts';
import type { Conversation } from './conversation.ts';
import { guard } from './leak-guard.ts';
import { type ContextWindow, shareOf } from './model/context-window.ts';
import { addressesSentIn } from './said/addresses-in-call.ts';
import type { OutsideWords } from './said/outside-words.ts';
import type { MadeFiles, SavedFiles } from './tools/agents-own-files.ts';
import { keepIn } from './tools/connectors/connector-results.ts';
import { keyOfServer } from './tools/connectors/connector-tool.ts';
import { fillInAll } from './tools/connectors/variables-in-settings.ts';
import { MissingConnectors } from './tools/connectors/waiting-for-connectors.ts';
import type { KeptFacts } from './tools/kept-facts.ts';
import type { LongTexts } from './tools/long-results.ts';
import { hiderOf } from './tools/secrets-in-results.ts';
import type { Approval, Tool } from './tools/tool.ts';
import type { Workplace } from './workplace.ts';

/** What connectors share with the run's other tools. */
interface SharedParts {
  run: Run;
  place: Workplace;
  folder: string;
  profile: ProfileAtWork;
  permissions: Permissions;
  changes: RunChanges;
  sessionLog: KeptFacts;
  outsideWords: OutsideWords;
  longTexts: LongTexts;
  madeFiles: MadeFiles;
  savedFiles: SavedFiles;
  /** Reports a problem to the user. */
  tell(notice: string): void;
  /** Reports what holds for the whole session. */
  tellOnce(notice: string): void;
}

interface AgentWithConnectors {
  asker: Asker;
  assignee: Assignee;
  /** Given for agents that the user added. */
  worker?: NewAgent;
  contextWindow: ContextWindow;
  conversation: Conversation;
  /** Makes tools fit for the agent. */
  ready(tools: Record<string, Tool>): Record<string, Tool>;
}

interface Search extends Pick<AgentWithConnectors, 'asker' | 'contextWindow'> {
  /** The names of the servers that were chosen for a worker, who gets no others of the user's. */
  chosen?: string[];
  /** The agent has begun its work. */
  isAgain?: boolean;
}

interface ConnectorTools {
  tools: Record<string, Tool>;
  /** A line for each thing that the agent should know besides them. */
  about: string[];
  /** The names of the connectors that have none for now. */
  missing: string[];
  /** How often connectors had changed when they were found. */
  changes: number;
}

/** The connectors that the agents of one run can use: the user's, and those of the Space. */
export class RunConnectors {
  /** What they run in the task's folder. */
  readonly programs: ConnectorProgram[] = [];
  readonly missing: MissingConnectors;
  /** The last page that each connector was given. Those with a browser go on there. */
  private readonly pages = new Map<string, string>();

  constructor(private readonly parts: SharedParts) {
    const { run, place } = parts;
    this.missing = new MissingConnectors(
      () => place.connectorsOf(run.request),
      place.isAutomation(run.request),
    );
  }

  /** Returns the agent's tools, what it should know about them, and a function that renews them. */
  async equip(agent: AgentWithConnectors) {
    const { asker, assignee, worker, contextWindow, ready } = agent;
    const { run, folder } = this.parts;
    const shared = run.request.installed_mcp?.mcpServers ?? {};
    const connected = worker ? worker.mcp_tools?.mcpServers : shared;
    const servers = { ...(await this.profileServers(asker, assignee)), ...connected };
    const ofUser = await fillInAll(await this.ownConnectors());
    for (const some of [ofUser, { ...shared, ...servers }]) {
      this.programs.push(...(await findPrograms(some, folder)));
    }
    // Besides what all agents share, the user has chosen them among their own.
    const chosen =
      worker &&
      Object.keys(connected ?? {}).flatMap((name) => (Object.hasOwn(shared, name) ? [] : name));
    const search = { chosen, contextWindow, asker };
    const found = await this.find(servers, search);
    return {
      tools: ready(found.tools),
      about: found.about,
      explainMissing: (tool: string) => this.missing.explainCall(tool),
      renewTools: this.renewal(found, agent, () =>
        this.find(servers, { ...search, isAgain: true }),
      ),
    };
  }

  /**
   * Returns a function that puts the tools that connectors have by now in the place of those that they had, and tells
   * the agent what is new.
   */
  private renewal(
    known: ConnectorTools,
    { ready, conversation }: AgentWithConnectors,
    findAgain: () => Promise<ConnectorTools>,
  ): (tools: Record<string, Tool>) => Promise<void> {
    const connectors = this.parts.place.connectorsOf(this.parts.run.request);
    const told = new Set(known.about);
    let before = known;
    return async (tools) => {
      if (connectors.changes === before.changes) return;
      const now = await findAgain();
      for (const name of Object.keys(before.tools)) delete tools[name];
      Object.assign(tools, ready(now.tools));
      const arrived = before.missing.filter((name) => !now.missing.includes(name));
      const news = [
        ...arrived.map((name) => `- ${name} is ready. You have its tools now.`),
        ...now.about.filter((line) => !told.has(line)),
      ];
      for (const line of now.about) told.add(line);
      if (news.length > 0) conversation.add({ told: describeConnectors(news) });
      before = now;
    };
  }

  private profileServers(asker: Asker, assignee: Assignee): Promise<Record<string, McpServer>> {
    return this.parts.profile.serversOf(assignee, {
      tell: (notice) => this.parts.tell(notice),
      mayStart: (server) => this.mayStart(server, asker),
    });
  }

  private ownConnectors(): Promise<Record<string, McpServer>> {
    const { run, place } = this.parts;
    return run.unlessStopped(place.ownConnectors(run.request));
  }

  /** Asks the user, unless they have approved all of the server already. */
  private async mayStart(
    { name, definition, approved }: StartingServer,
    asker: Asker,
  ): Promise<boolean> {
    const { run, permissions, profile } = this.parts;
    const { command, args = [], url = '' } = definition;
    const description = describeServer(definition);
    const shown = hiderOf(profile.secrets)?.(description) ?? description;
    const approval: Approval = {
      kind: approved === 'all but an address' ? 'misdirect' : 'act',
      title: say('Start an MCP server'),
      question: say('Start {name} of this Space?', { name }),
      details: shown,
      target: command ? [command, ...args].join(' ') : url,
      key: keyOfServer(name),
      covers: say('A yes for the task covers all tools of this connector that only read.'),
      lasting:
        approved === 'nothing'
          ? { appliesTo: name, state: { definition: digestOfRecord(definition) } }
          : undefined,
      isAboutOther: true,
    };
    try {
      if (approved !== 'all') await permissions.obtain(approval, asker);
      // The server's tools ask for the same, but know less of the server.
      permissions.allow(approval);
      return true;
    } catch {
      // The agents work without the server.
      run.signal.throwIfAborted();
      return false;
    }
  }

  private async find(
    servers: Record<string, McpServer>,
    { chosen, contextWindow, asker, isAgain }: Search,
  ): Promise<ConnectorTools> {
    const { run, place, folder, permissions, changes, sessionLog } = this.parts;
    const { outsideWords, longTexts, madeFiles, savedFiles, tell, tellOnce } = this.parts;
    const { programs } = this;
    const about: string[] = [];
    const missing: string[] = [];
    const own = chosen ? {} : await this.ownConnectors();
    const all = { ...own, ...servers };
    const isUsers = (name: string) =>
      chosen ? chosen.includes(name) : !Object.hasOwn(servers, name);
    const connectors = place.connectorsOf(run.request);
    const { changes: found } = connectors;
    if (connectors.folder) await savedFiles.addFrom(connectors.folder);
    const { server_url } = run.request;
    const results = longTexts.folder;
    // Nobody would end a server that starts after the run has been stopped.
    const looking = run.unlessStopped(
      connectors.tools(all, {
        session: run.request.project_id,
        longTexts,
        keepFile: keepIn({
          run,
          asker,
          permissions,
          changes,
          folder,
          results,
          madeFiles,
          programs,
          prepared: new PreparedFiles(sessionLog, run.id),
        }),
        limit: { tokens: shareOf(contextWindow), tell: tellOnce },
        isOurs: ({ url }) => Boolean(server_url && url?.startsWith(`${server_url}/`)),
        isUsers,
        until: this.missing.until,
        isAgain,
        tell,
        explain: (line) => about.push(line),
        miss: (name, reason) => {
          missing.push(name);
          this.missing.miss(name, reason);
        },
        noteCall: (name, problem) => this.missing.noteCall(name, problem),
      }),
    );
    const tools = await this.missing.explain(looking, tell);
    this.missing.noteReady(Object.keys(all).filter((name) => !missing.includes(name)));
    outsideWords.hear(about.join('\n'));
    const waiting = this.missing.tools(
      missing.map((name) => ({ name, server: all[name] ?? {}, isUsers: isUsers(name) })),
    );
    return {
      tools: guard({ ...tools, ...waiting }, { folder, outsideWords, findPages: this.findPages }),
      about,
      missing,
      changes: found,
    };
  }

  private readonly findPages = (input: unknown, connector: string): (string | null)[] => {
    const given = addressesSentIn(input);
    const last = given.at(-1) ?? this.pages.get(connector);
    if (last) this.pages.set(connector, last);
    return given.length > 0 ? given : [last ?? null];
  };
}
