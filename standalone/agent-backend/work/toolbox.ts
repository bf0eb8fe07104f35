import { dirname } from 'node:path';
import type { McpServer, NewAgent, PoolBrowser } from '#api/backend.ts';
import type { SkillSummary } from '#api/skills.ts';
import { splitTriggerContext } from '#api/trigger-context.ts';
import { digestOfRecord } from '../../bundles/manifest.ts';
import { say } from '../../texts/index.ts';
import type { RunChanges } from '../changes/run-changes.ts';
import { withOwnNames } from '../library/skills.ts';
import type { TaskMemory } from '../memory/task-memory.ts';
import { describeServer } from '../profiles/destinations.ts';
import type { Assignee, ProfileAtWork } from '../profiles/profile-at-work.ts';
import type { StartingServer } from '../profiles/profile-servers.ts';
import type { Asker, Run } from '../runs/run.ts';
import { describeConnectors } from './briefing.ts';
import { type ContextWindow, fitResults, fitSkills, shareOf } from './context-window.ts';
import type { Conversation } from './conversation.ts';
import type { Permissions } from './permissions.ts';
import { Browsers } from './tools/browsers.ts';
import { commandTools } from './tools/commands.ts';
import { type ConnectorProgram, findPrograms } from './tools/connector-programs.ts';
import { keyOfServer } from './tools/connector-tool.ts';
import type { ToolInput } from './tools/definitions.ts';
import { fileTools } from './tools/files.ts';
import { fillInAll } from './tools/filled-server.ts';
import { inFolder } from './tools/in-folder.ts';
import { findIntegrations } from './tools/integrations.ts';
import { LongTexts } from './tools/long-text.ts';
import { MadeFiles } from './tools/made-files.ts';
import { memoryTools } from './tools/memory.ts';
import { askAboutSecrets } from './tools/misdirected-secrets.ts';
import { MissingConnectors } from './tools/missing-connectors.ts';
import { describePrograms } from './tools/office-programs.ts';
import { OutsideWords } from './tools/outside-words.ts';
import { approvalToOpen } from './tools/page-approvals.ts';
import { pageTools } from './tools/pages.ts';
import { keepIn } from './tools/received-files.ts';
import { remoteAgentTools } from './tools/remote-agent.ts';
import { SavedFiles } from './tools/saved-files.ts';
import { hideInResults, hiderOf } from './tools/secrets-in-results.ts';
import { addressesSentIn } from './tools/sent-addresses.ts';
import { SessionPages } from './tools/session-pages.ts';
import { sitesInCommand } from './tools/sites-in-command.ts';
import { skillTools } from './tools/skills.ts';
import { type Approval, changeTools, createTool, inOne, type Tool } from './tools/tool.ts';
import { UserWords } from './tools/user-words.ts';
import { searchTools } from './tools/web-search.ts';
import { answersIn, keepAnswer } from './users-answers.ts';
import type { WorkLog } from './work-log.ts';
import type { Workplace } from './workplace.ts';

/** The page's names for them. */
export const ALL_KITS = ['Terminal Toolkit', 'File Toolkit', 'Browser Toolkit'];

interface ToolboxParts {
  run: Run;
  place: Workplace;
  folder: string;
  profile: ProfileAtWork;
  permissions: Permissions;
  changes: RunChanges;
  memory: TaskMemory;
  sessionLog: WorkLog;
  /** Receives what the user answers to an agent. */
  hear(asker: Asker, question: string, reply: string): void;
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

/** The tools that the agents of one run can use. */
export class Toolbox {
  private readonly browsers;
  private readonly pages;
  private readonly integrations;
  private readonly told = new Set<string>();
  private readonly madeFiles = new MadeFiles();
  private readonly programs: ConnectorProgram[] = [];
  private readonly savedFiles: SavedFiles;
  readonly user: UserWords;
  private readonly words: OutsideWords;
  /** The last page that each connector was given. Those with a browser go on there. */
  private readonly connectorPages = new Map<string, string>();
  readonly longTexts;
  readonly missingConnectors: MissingConnectors;

  constructor(
    private readonly parts: ToolboxParts,
    poolBrowsers: PoolBrowser[],
  ) {
    const { run, place, profile } = parts;
    this.longTexts = new LongTexts(place.resultsOf(run.request), profile.secrets);
    const messages = place
      .messagesOf(run.request)
      .map(({ question }) => splitTriggerContext(question).own);
    const answers = answersIn(parts.sessionLog);
    this.user = new UserWords(messages.slice(0, -1));
    for (const answer of answers) if (answer.task !== run.id) this.user.add(answer);
    // What this task is about comes after all that was said before it.
    for (const message of messages.slice(-1)) this.user.add({ text: message });
    for (const answer of answers) if (answer.task === run.id) this.user.add(answer);
    this.words = new OutsideWords(this.user, place.internetOf(run.request));
    this.words.hear(splitTriggerContext(run.request.question).context);
    this.browsers = new Browsers(run.request, poolBrowsers, {
      signal: run.signal,
      onFull: () =>
        this.tell(say('All browsers are in use. The agent waits until another task ends.')),
    });
    this.savedFiles = new SavedFiles(run.stored.created_at * 1000);
    this.pages = new SessionPages(parts.sessionLog);
    this.missingConnectors = new MissingConnectors(
      () => place.connectorsOf(run.request),
      place.isAutomation(run.request),
    );
    this.integrations = findIntegrations(run, place.services);
    // The failure is reported to the agents that need the integrations.
    this.integrations.catch(() => {});
  }

  get hasBrowser(): boolean {
    return this.browsers.isOffered;
  }

  /** `worker` is given for agents that the user added. */
  async equip(
    asker: Asker,
    {
      kits,
      assignee,
      worker,
      contextWindow,
      conversation,
    }: {
      kits: string[];
      assignee: Assignee;
      worker?: NewAgent;
      contextWindow: ContextWindow;
      conversation: Conversation;
    },
  ) {
    const { run, folder, profile } = this.parts;
    const skills = await this.skillsOf(asker.agent, assignee);
    const shared = run.request.installed_mcp?.mcpServers ?? {};
    const connected = worker ? worker.mcp_tools?.mcpServers : shared;
    const servers = { ...(await this.profileServers(asker, assignee)), ...connected };
    const ofUser = await fillInAll(await this.ownConnectors());
    for (const some of [ofUser, { ...shared, ...servers }]) {
      this.programs.push(...(await findPrograms(some, folder)));
    }
    const integrations = await this.integrationTools(worker?.tools);
    // Besides what all agents share, the user has chosen them among their own.
    const chosen =
      worker &&
      Object.keys(connected ?? {}).flatMap((name) => (Object.hasOwn(shared, name) ? [] : name));
    const ready = (tools: Record<string, Tool>) =>
      fitResults(hideInResults(tools, profile.secrets), contextWindow, this.longTexts);
    const connectors = await this.connectorTools(servers, { chosen, contextWindow, asker });
    const own = this.ownTools(asker, { kits, skills, conversation });
    return {
      skills: fitSkills(skills, contextWindow),
      tools: ready({ ...own, ...integrations, ...connectors.tools }),
      renewTools: this.renewal(connectors, {
        find: () => this.connectorTools(servers, { chosen, contextWindow, asker, isAgain: true }),
        ready,
        conversation,
      }),
      connectors: connectors.about,
      programs: kits.includes('Terminal Toolkit') ? await describePrograms() : '',
    };
  }

  /**
   * Returns a function that puts the tools that connectors have by now in the place of those that they had, and tells
   * the agent what is new.
   */
  private renewal(
    known: ConnectorTools,
    {
      find,
      ready,
      conversation,
    }: {
      find(): Promise<ConnectorTools>;
      ready(tools: Record<string, Tool>): Record<string, Tool>;
      conversation: Conversation;
    },
  ): (tools: Record<string, Tool>) => Promise<void> {
    const connectors = this.parts.place.connectorsOf(this.parts.run.request);
    const told = new Set(known.about);
    let before = known;
    return async (tools) => {
      if (connectors.changes === before.changes) return;
      const now = await find();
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

  close(): Promise<void> {
    return this.browsers.leave();
  }

  private async skillsOf(agent: string, assignee: Assignee): Promise<SkillSummary[]> {
    const { run, place, profile } = this.parts;
    const own = await profile.skillsOf(assignee);
    return withOwnNames([...own, ...(await place.skillsOf(run.request, agent))]);
  }

  private profileServers(asker: Asker, assignee: Assignee): Promise<Record<string, McpServer>> {
    return this.parts.profile.serversOf(assignee, {
      tell: (notice) => this.tell(notice),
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
      // Its tools ask for the same, but know less of the server.
      permissions.allow(approval);
      return true;
    } catch {
      // The agents work without the server.
      run.signal.throwIfAborted();
      return false;
    }
  }

  /** Tools that can't work in this run aren't offered, such as those for pages without a browser. */
  private ownTools(
    asker: Asker,
    {
      kits,
      skills,
      conversation,
    }: { kits: string[]; skills: SkillSummary[]; conversation: Conversation },
  ): Record<string, Tool> {
    const { browsers, pages: session, words, longTexts, savedFiles } = this;
    const { run, place, folder, profile, permissions } = this.parts;
    const { search_config, remote_sub_agent_config, session_mode } = run.request;
    const isWatched = session_mode === 'workforce';
    const attached = place.messagesOf(run.request).flatMap(({ attaches = [] }) => attaches);
    const skillFolders = skills.map(({ path }) => dirname(path));
    const readable = [longTexts.folder, ...skillFolders, ...profile.readable];
    return {
      ...inFolder(folder, {
        ...(kits.includes('Terminal Toolkit') &&
          askAboutSecrets(
            commandTools({
              folder,
              variables: { ...profile.variables, ...permissions.variables },
              programs: place.programsOf(run.request),
              longTexts,
              connectorPrograms: this.programs,
              user: words.user,
            }),
            words.user,
            (input) =>
              sitesInCommand(
                (input as ToolInput<'run_command'>).command,
                (text) => words.user.secretsIn(text).length > 0,
              ),
          )),
        ...words.to(
          fileTools({
            folder,
            attached,
            readable,
            results: longTexts.folder,
            madeFiles: this.madeFiles,
            programs: this.programs,
            user: words.user,
            progress: () => conversation,
            savedFiles,
            readDocument: place.readDocument,
          }),
        ),
      }),
      ...askAboutSecrets(words.from(searchTools(search_config, place.services)), words.user),
      ...(kits.includes('Browser Toolkit') &&
        this.hasBrowser &&
        pageTools({
          run,
          isWatched,
          session,
          browsers,
          permissions,
          asker,
          words,
          longTexts,
          savedFiles,
        })),
      ...(skills.length > 0 && skillTools(skills)),
      ...this.memoryTools(asker.agent),
      ...askAboutSecrets(remoteAgentTools(remote_sub_agent_config, longTexts), words.user),
      ask_user: this.askTool(asker),
    };
  }

  /** Workers only get the integrations in `chosen`. Other agents get all of them. */
  private async integrationTools(chosen?: string[]): Promise<Record<string, Tool>> {
    const kits = Object.entries(await this.integrations);
    const own = kits.filter(([name]) => !chosen || chosen.includes(name));
    const tools = Object.assign({}, ...own.map(([, tools]) => tools));
    return askAboutSecrets(this.words.from(tools), this.user);
  }

  /**
   * Workers only get the servers chosen for them, whose names are `chosen`. Other agents get all that the user has
   * connected. `isAgain` is for an agent that has begun its work.
   */
  private async connectorTools(
    servers: Record<string, McpServer>,
    {
      chosen,
      contextWindow,
      asker,
      isAgain,
    }: {
      chosen?: string[];
      contextWindow: ContextWindow;
      asker: Asker;
      isAgain?: boolean;
    },
  ): Promise<ConnectorTools> {
    const { run, place, folder, permissions, changes } = this.parts;
    const { madeFiles, longTexts, programs, missingConnectors } = this;
    const results = longTexts.folder;
    const about: string[] = [];
    const missing: string[] = [];
    const own = chosen ? {} : await this.ownConnectors();
    const all = { ...own, ...servers };
    const isUsers = (name: string) =>
      chosen ? chosen.includes(name) : !Object.hasOwn(servers, name);
    const connectors = place.connectorsOf(run.request);
    const { changes: found } = connectors;
    if (connectors.folder) await this.savedFiles.addFrom(connectors.folder);
    const { server_url } = run.request;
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
        }),
        limit: { tokens: shareOf(contextWindow), tell: (notice) => this.tellOnce(notice) },
        isOurs: ({ url }) => Boolean(server_url && url?.startsWith(`${server_url}/`)),
        isUsers,
        until: missingConnectors.until,
        isAgain,
        tell: (notice) => this.tell(notice),
        explain: (line) => about.push(line),
        miss: (name) => missing.push(name),
      }),
    );
    const tools = await missingConnectors.explain(looking, (notice) => this.tell(notice));
    this.words.hear(about.join('\n'));
    const asking = changeTools(tools, (tool) => ({
      approval: (input) => this.approvalToUse(tool, input),
    }));
    const careful = askAboutSecrets(asking, this.user, this.findPages);
    const waiting = missingConnectors.tools(
      missing.map((name) => ({ name, server: all[name] ?? {}, isUsers: isUsers(name) })),
    );
    return {
      tools: { ...this.words.from(this.words.to(careful)), ...waiting },
      about,
      missing,
      changes: found,
    };
  }

  /** Whoever allows a connector that fetches pages hasn't allowed it to tell others anything. */
  private async approvalToUse(tool: Tool, input: unknown): Promise<Approval | null> {
    const toOpen = addressesSentIn(input).map((one) => approvalToOpen(one, this.words));
    return inOne([await tool.approval?.(input), ...toOpen]);
  }

  private readonly findPages = (input: unknown, connector: string): (string | null)[] => {
    const given = addressesSentIn(input);
    const last = given.at(-1) ?? this.connectorPages.get(connector);
    if (last) this.connectorPages.set(connector, last);
    return given.length > 0 ? given : [last ?? null];
  };

  /** Reports what holds for the whole session, and therefore only once in it. */
  tellOnce(notice: string): void {
    const { sessionLog } = this.parts;
    const fact = `told: ${notice}`;
    if (sessionLog.recall(fact)) return;
    sessionLog.remember(fact, true);
    this.tell(notice);
  }

  /** Reports each problem only once, because every agent would run into it. */
  tell(notice: string): void {
    if (!this.told.has(notice)) this.parts.run.step('notice', { process_task_id: '', notice });
    this.told.add(notice);
  }

  memoryTools(agent: string): Record<string, Tool> {
    const { run, place, memory } = this.parts;
    const isAutomation = place.isAutomation(run.request);
    return memoryTools(memory, { agent, user: this.user, isAutomation });
  }

  askTool(asker: Asker): Tool {
    return createTool('ask_user', {
      label: ({ question }) => ({
        kit: 'Human Toolkit',
        method: 'ask human via gui',
        input: question,
      }),
      use: async ({ question }) => {
        const { reply } = await this.parts.run.ask({
          interaction_type: 'question',
          ...asker,
          question,
        });
        if (!reply) return 'The user gave no answer.';
        const { run, sessionLog } = this.parts;
        const answer = { text: reply, question, task: run.id };
        this.user.add(answer);
        keepAnswer(sessionLog, answer);
        this.parts.permissions.forgetRefusals();
        this.parts.hear(asker, question, reply);
        return reply;
      },
      canBeginAgain: true,
    });
  }
}
