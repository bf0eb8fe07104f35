/*
 * Turns one chat run into agents, each with instructions, tools, a conversation and a model, and
 * hands them to a `carryOut` callback that does the work. `openOffice` settles the model first and
 * gives no office without one; `lead` then chooses between a single agent and a coordinator whose
 * plan passes tasks on to members. The agents share the log, permissions, browsers and memory, and
 * also the answers about starting servers, so nobody is asked twice about the same one. A
 * conversation that the log already holds is continued and not begun again. `close` comes last,
 * because it leaves the browsers and removes that log.
 */
import type {
  ChatRunRequest,
  McpServer,
  NewAgent,
  PoolBrowser,
  SkillSummary,
} from '#api/backend.ts';
import type { McpDestination } from '#api/bundle-installs.ts';
import type { TaskMemory } from '../memory/task-memory.ts';
import type { OutsideServices } from '../outside-services.ts';
import { everybody, type Holder, type ProfileAtWork } from '../profiles/profile-at-work.ts';
import type { Run } from '../runs/run.ts';
import type { EarlierRun } from '../runs/run-store.ts';
import type { Agent } from './agent.ts';
import { Appearance, TodoList } from './appearance.ts';
import {
  describeTask,
  instructionsForCoordinator,
  instructionsForMember,
  instructionsForOne,
  type Member,
} from './briefing.ts';
import { literalModel } from './model/literal-model.ts';
import { connectModel, type Model } from './model/model.ts';
import { type SubscriptionAccess, subscriptionModel } from './model/subscription-model.ts';
import { type Allowed, Permissions } from './permissions.ts';
import { type Task, Team } from './team.ts';
import { commandTools } from './tools/commands.ts';
import type { Connectors } from './tools/connectors.ts';
import { fileTools } from './tools/files.ts';
import { hideSecrets } from './tools/hide-secrets.ts';
import { findIntegrations } from './tools/integrations.ts';
import { memoryTools } from './tools/memory.ts';
import { Browsers, pageTools } from './tools/pages.ts';
import { remoteAgentTools } from './tools/remote-agent.ts';
import { skillTools } from './tools/skills.ts';
import { createTool, type Tool } from './tools/tool.ts';
import { searchTools } from './tools/web-search.ts';
import { TOOLS_OF, type ToolName } from './tools.ts';
import { type Conversation, type Entry, WorkLog } from './work-log.ts';

/**
 * Shown when no subscription was chosen, no model could be connected and the literal model found
 * nothing in the question either.
 */
const NEEDS_MODEL =
  'This needs a model, and none is connected. Choose one in Agents > Models and send your message again. Without a model Quelix only does what a message names literally: "Run `ls`", or "Open https://example.com".';

/** What the backend knows and the agents of a run need. */
export interface Workplace {
  folderOf(request: ChatRunRequest): Promise<string>;
  permissionOf(request: ChatRunRequest): Allowed;
  profileOf(request: ChatRunRequest): Promise<ProfileAtWork>;
  skillsOf(request: ChatRunRequest, agent: string): Promise<SkillSummary[]>;
  /**
   * Passed to the file tools as a readable path, beside the attachments and what the profile makes
   * readable.
   */
  skillFolder: string;
  subscription: SubscriptionAccess;
  /**
   * Called once for each office; the memory tools of its agents and the `notes` in their
   * instructions then work on the same object.
   */
  memoryOf(request: ChatRunRequest): TaskMemory;
  connectors: Connectors;
  /** Those that the user added to the backend itself. */
  ownConnectors(): Promise<Record<string, McpServer>>;
  services: OutsideServices;
  /** Those that the user connected, beside the views of a run. */
  poolBrowsers(): Promise<PoolBrowser[]>;
  /** The file in which a run keeps what it needs to go on after it was cut off. */
  logOf(runId: string): string;
  /** What was said in the session before, the newest last. */
  earlier(run: Run): EarlierRun[];
}

/**
 * Resolves to the agent's answer as text. In a team it serves the coordinator as well as each task
 * that `Team` gives out.
 */
type CarryOut = (agent: Agent) => Promise<string>;

/** As the page names them. */
const ALL_KITS = ['Terminal Toolkit', 'File Toolkit', 'Browser Toolkit'];

/**
 * `tools` holds the names of kits that are announced in `create_agent`. What an agent can really
 * call is looked up in `TOOLS_OF` by its name, so a change here alone doesn't give or take a tool.
 */
const MEMBERS: (Member & { tools: string[] })[] = [
  {
    name: 'developer_agent',
    description: 'writes and runs code and commands, works with files and data of any kind.',
    tools: ['Terminal Toolkit', 'File Toolkit'],
  },
  {
    name: 'browser_agent',
    description: 'opens web pages, reads them, clicks and fills in forms; also writes files.',
    tools: ALL_KITS,
  },
  {
    name: 'document_agent',
    description: 'reads and compares documents, writes texts, tables, reports and web pages.',
    tools: ['File Toolkit', 'Terminal Toolkit'],
  },
];

/** Null when there is nothing that the agents could do; the user has been told why then. */
export async function openOffice(
  run: Run,
  place: Workplace,
  folder: string,
): Promise<Office | null> {
  const { question, auth_source } = run.request;
  // With `auth_source` set, only the subscription is tried, and `connectModel` isn't called as a
  // second choice.
  const own = auth_source
    ? subscriptionModel(run.request, place.subscription)
    : await connectModel(run.request);
  // The literal model steps in for either way of connecting, so even a failed subscription ends in
  // an error only if the question names nothing literally.
  const model = own ?? literalModel(question);
  if (model) {
    // Neither needs the other's result, so they load side by side; if one fails, opening the
    // office fails.
    const [profile, browsers] = await Promise.all([
      place.profileOf(run.request),
      place.poolBrowsers(),
    ]);
    return new Office({ run, place, folder, model, profile }, browsers);
  }
  const message = auth_source
    ? "The agents can't use your subscription here. Choose another model in Agents > Models."
    : NEEDS_MODEL;
  run.step('error', { message, retryable: false, settings: 'models' });
  return null;
}

interface OfficeParts {
  run: Run;
  place: Workplace;
  folder: string;
  model: Model;
  profile: ProfileAtWork;
}

/** What the agents of one run share, and who they are. */
class Office {
  private readonly run;
  private readonly place;
  private readonly folder;
  private readonly model;
  private readonly profile;
  private readonly log;
  private readonly permissions;
  private readonly browsers;
  private readonly earlier;
  private readonly memory;
  private readonly told = new Set<string>();
  /** Whether servers of the profile may be started, by their ids. */
  private readonly starts = new Map<string, Promise<boolean>>();
  private readonly integrations;

  /**
   * Nothing is awaited here. The integrations start loading at once, and each agent later awaits
   * the same promise, so they are looked up once for the run.
   */
  constructor({ run, place, folder, model, profile }: OfficeParts, poolBrowsers: PoolBrowser[]) {
    this.run = run;
    this.place = place;
    this.folder = folder;
    this.model = model;
    this.profile = profile;
    this.log = new WorkLog(place.logOf(run.id));
    this.permissions = new Permissions(run, place.permissionOf(run.request));
    this.browsers = new Browsers(run.request, poolBrowsers);
    this.earlier = place.earlier(run);
    this.integrations = findIntegrations(run, place.services);
    // The failure is reported to the agents that need them.
    this.integrations.catch(() => {});
    this.memory = place.memoryOf(run.request);
  }

  /** Works out the user's request; `isDirect` tells that a team answered it without a plan. */
  lead(carryOut: CarryOut): Promise<{ answer: string; isDirect: boolean }> {
    // Any other mode, also a missing one, leads to the single agent.
    const isTeam = this.run.request.session_mode === 'workforce';
    return isTeam ? this.leadTeam(carryOut) : this.leadOne(carryOut);
  }

  async close(): Promise<void> {
    // If this rejects, the log stays where it is, because the next line isn't reached.
    await this.browsers.leave();
    this.log.remove();
  }

  /**
   * Gathers the profile's skills and servers, then builds the tools, then runs the only agent on
   * the question itself. It uses `everybody` as the holder where a member of a team would give its
   * own name.
   */
  private async leadOne(carryOut: CarryOut) {
    const { run, folder, model, permissions } = this;
    const { question, installed_mcp } = run.request;
    const name = 'single_agent';
    const id = `${run.id}:${name}`;
    run.step('create_agent', { agent_name: name, agent_id: id, tools: ALL_KITS });
    const todos = new TodoList(run, id, question, this.log);
    // From here on the user can stop it.
    todos.begin();
    const skills = await this.skillsOf(name, everybody);
    // The later spread wins: a server in the request replaces one of the profile with the same
    // name.
    const servers = {
      ...(await this.profileServers(name, everybody)),
      ...installed_mcp?.mcpServers,
    };
    // The order decides between tools of the same name: integrations replace own tools, connectors
    // replace both, and `update_todos` comes last so that nothing can take its place.
    const tools = {
      ...this.ownTools(name, TOOLS_OF.single_agent, skills),
      ...(await this.integrationTools()),
      ...(await this.connectorTools(servers)),
      update_todos: createTool('update_todos', {
        async use({ items }) {
          todos.replace(items);
          return 'The user sees the list.';
        },
        canBeginAgain: true,
      }),
    };
    const conversation = this.log.of(name);
    // A run that goes on after it was cut off finds its entries in the log; beginning again would
    // add the question a second time.
    if (conversation.isEmpty) await this.begin(conversation);
    const answer = await carryOut({
      name,
      task: question,
      instructions: instructionsForOne({
        folder,
        skills,
        notes: this.notes,
        profile: await this.profile.instructionsOf(everybody),
      }),
      model,
      tools: hideSecrets(tools, this.profile.secrets),
      conversation,
      appearance: new Appearance(run, { id, name, folder }, () => todos.current),
      permissions,
    });
    // Reached only if `carryOut` resolved; after an error or a stop the list isn't finished.
    todos.finish();
    return { answer, isDirect: false };
  }

  private async leadTeam(carryOut: CarryOut) {
    const { run, folder, model, permissions } = this;
    const { question } = run.request;
    const name = 'coordinator_agent';
    // The members are announced before the coordinator starts, under the same ids that `member`
    // later uses for their appearance.
    for (const { name: agent_name, tools } of this.members()) {
      run.step('create_agent', { agent_name, agent_id: this.idOf(agent_name), tools });
    }
    const conversation = this.log.of(name);
    const team = new Team({
      run,
      log: this.log,
      conversation,
      idOf: (member) => this.idOf(member),
      // Looks the members up at each call, so that a worker whom the user added meanwhile is
      // found.
      hasMember: (member) => this.members().some((one) => one.name === member),
      // The way from plan to work: `Team` gives a task and the texts that it needs, `member` makes
      // an agent of them, and the same callback as for the coordinator runs it.
      carryOut: async (task, needed) => carryOut(await this.member(task, needed)),
    });
    if (conversation.isEmpty) await this.begin(conversation);
    // Notes and profile are read once and stay as they are for the coordinator, while the getter
    // below lists the members anew each time it is read.
    const { notes } = this;
    const members = () => this.members();
    const profile = await this.profile.instructionsOf(name);
    const answer = await carryOut({
      name,
      task: question,
      // The user may add workers on the way.
      get instructions() {
        return instructionsForCoordinator(members(), { folder, notes, profile });
      },
      model,
      tools: {
        make_plan: team.planTool,
        ask_user: this.askTool(name),
        ...memoryTools(this.memory, name),
      },
      conversation,
      appearance: new Appearance(run, { id: this.idOf(name), name, folder }, () =>
        team.hasPlan ? '' : null,
      ),
      permissions,
      onCall: (tool, json) => team.showPlan(tool, json),
    });
    // Without a plan no task was given out, so the answer is the coordinator's own.
    return { answer, isDirect: !team.hasPlan };
  }

  /** A member of the team with one task of the plan. */
  private async member({ agent: name, id, content }: Task, needed: string[]): Promise<Agent> {
    const { run, folder } = this;
    const worker = this.worker(name);
    const skills = await this.skillsOf(name, name);
    // A worker gets the servers chosen for it and not those of the request, even if it has none.
    // Everyone else gets the request's.
    const connected = worker ? worker.mcp_tools : run.request.installed_mcp;
    const servers = { ...(await this.profileServers(name, name)), ...connected?.mcpServers };
    const tools = {
      ...this.ownTools(name, this.toolNamesOf(name), skills),
      ...(await this.integrationTools(worker?.tools)),
      ...(await this.connectorTools(servers, worker !== undefined)),
    };
    // Kept by task and not by name, so a member with two tasks has two separate conversations, and
    // each can be continued on its own.
    const conversation = this.log.of(`task ${id}`);
    if (conversation.isEmpty) {
      // The task's own words come first, then what it needs from others, with a blank line between
      // the parts.
      conversation.add(await this.describe([content, ...needed].join('\n\n')));
    }
    const description = this.members().find((one) => one.name === name)?.description ?? '';
    // A worker's own model is used if it can be connected; with no setting, or when connecting
    // yields nothing, the run's model takes over.
    const ownModel = worker?.custom_model_config;
    return {
      name,
      task: content,
      instructions: instructionsForMember(
        { name, description },
        {
          folder,
          skills,
          notes: this.notes,
          profile: await this.profile.instructionsOf(name),
        },
      ),
      model: (ownModel && (await connectModel(ownModel))) || this.model,
      tools: hideSecrets(tools, this.profile.secrets),
      conversation,
      appearance: new Appearance(run, { id: this.idOf(name), name, folder }, () => id),
      permissions: this.permissions,
    };
  }

  /** Read for each agent, because an earlier one may have added notes. */
  private get notes(): string {
    return this.memory.brief().text;
  }

  /**
   * Profile members come first, but only under names that nobody else has. A profile member called
   * `developer_agent` is left out here, while its skills, servers and instructions still reach the
   * built-in agent, because `member` asks the profile by name.
   */
  private members(): typeof MEMBERS {
    const others = [...MEMBERS, ...this.run.request.new_agents];
    // Under a name that is known, the profile only adds to what that agent has.
    const own = this.profile.members.filter(
      (member) => !others.some(({ name }) => name === member.name),
    );
    return [...own.map((member) => ({ ...member, tools: ALL_KITS })), ...others];
  }

  /**
   * `holder` selects in the profile and `agent` in the workplace. They differ for the single
   * agent, which passes `everybody` and its name.
   */
  private async skillsOf(agent: string, holder: Holder): Promise<SkillSummary[]> {
    const own = await this.profile.skillsOf(holder);
    return [...own, ...(await this.place.skillsOf(this.run.request, agent))];
  }

  private profileServers(agent: string, holder: Holder): Promise<Record<string, McpServer>> {
    return this.profile.serversOf(holder, {
      tell: (notice) => this.tell(notice),
      mayStart: (server) => {
        // Several agents may want it at the same time.
        const answer = this.starts.get(server.mcp_id) ?? this.askToStart(server, agent);
        // Stored before anything is awaited, so a second agent that comes while the question is
        // open waits for the same answer. A refusal is kept as well: the server isn't asked about
        // again in this run.
        this.starts.set(server.mcp_id, answer);
        return answer;
      },
    });
  }

  /**
   * Resolves to false on a refusal and rejects only if the run was stopped. Under `full_access`
   * the permission is given without a question, and under `read_only` it is refused without one.
   */
  private async askToStart(server: McpDestination, agent: string): Promise<boolean> {
    const { mcp_id, executable_command, argument_preview, endpoint_url } = server;
    // Command `node` with arguments `server.js` and `--quiet` shows `node server.js --quiet`. If
    // command and arguments leave nothing after trimming, the address is shown instead.
    const target = [executable_command, ...argument_preview].join(' ').trim() || endpoint_url;
    const wish = {
      title: 'Start an MCP server',
      question: `Start ${mcp_id} of this Space?\n\n${target}`,
      target,
      key: `start ${mcp_id}`,
      changesSomething: true,
      isRoutine: false,
    };
    try {
      // Only a throw means no. The returned value tells whether the user saw this very action, and
      // isn't needed here.
      await this.permissions.obtain(wish, agent);
      return true;
    } catch {
      // The agents go on without it.
      this.run.signal.throwIfAborted();
      return false;
    }
  }

  private worker(name: string): NewAgent | undefined {
    return this.run.request.new_agents.find((one) => one.name === name);
  }

  /**
   * The run's id keeps agents of different runs apart: `browser_agent` in run `r1` becomes
   * `r1:browser_agent`. `leadOne` builds its id in the same form.
   */
  private idOf(name: string): string {
    return `${this.run.id}:${name}`;
  }

  private toolNamesOf(name: string): ToolName[] {
    // `hasOwn` matters because workers have free names: one called `toString` would otherwise find
    // an inherited function instead of a list.
    if (Object.hasOwn(TOOLS_OF, name)) return TOOLS_OF[name as keyof typeof TOOLS_OF];
    const chosen = this.worker(name)?.tools ?? ALL_KITS;
    // Starts from the browser agent's tools. Commands need the terminal kit, tools that the
    // developer agent has too are always given, and the rest need the browser kit. A worker with
    // only `File Toolkit` thus keeps the shared tools except `run_command`.
    return TOOLS_OF.browser_agent.filter((tool) => {
      if (tool === 'run_command') return chosen.includes('Terminal Toolkit');
      if (TOOLS_OF.developer_agent.includes(tool)) return true;
      return chosen.includes('Browser Toolkit');
    });
  }

  private ownTools(agent: string, names: ToolName[], skills: SkillSummary[]) {
    const { folder, browsers, place } = this;
    // Files attached earlier in the session stay readable, since the user may still refer to them.
    const attached = this.earlier.flatMap(({ attaches }) => attaches);
    const readable = [
      ...this.run.request.attaches,
      ...attached,
      place.skillFolder,
      ...this.profile.readable,
    ];
    // Builds every tool that this run can offer, whoever the agent is; `names` selects from them
    // below. A false condition adds nothing when spread.
    const all: Record<string, Tool> = {
      ...commandTools(folder, this.profile.variables),
      ...fileTools({ folder, readable }),
      ...searchTools(this.run.request.search_config, place.services),
      ...(browsers.isOffered && pageTools(browsers)),
      ...(skills.length > 0 && skillTools(skills)),
      ...memoryTools(this.memory, agent),
      ...remoteAgentTools(this.run.request.remote_sub_agent_config),
      ask_user: this.askTool(agent),
    };
    // A name without a tool is passed over, for example a page tool when no browser is offered.
    // The result keeps the order of `names`.
    return Object.fromEntries(
      names.flatMap((name): [string, Tool][] => (all[name] ? [[name, all[name]]] : [])),
    );
  }

  /** `chosen` are those of a worker; the others have all that the user set up. */
  private async integrationTools(chosen?: string[]): Promise<Record<string, Tool>> {
    // If looking them up failed, this await throws, and the failure reaches the agent that is
    // being built.
    const kits = Object.entries(await this.integrations);
    // No list means all kits, but an empty list means none.
    const own = kits.filter(([name]) => !chosen || chosen.includes(name));
    return Object.assign({}, ...own.map(([, tools]) => tools));
  }

  /** Those of a worker are chosen one by one; the others have all that the user connected. */
  private async connectorTools(servers: Record<string, McpServer> = {}, areChosen = false) {
    const { run, place } = this;
    // The backend's own connectors are added only for agents without a chosen set, and give way to
    // a server of the same name from the request or profile.
    const all = areChosen ? servers : { ...(await place.ownConnectors()), ...servers };
    return run.unlessStopped(place.connectors.tools(all, (notice) => this.tell(notice)));
  }

  /** Reported only once, because every agent would run into the same problem. */
  private tell(notice: string): void {
    // Nothing is awaited between the check and the entry, so two agents with the same notice can't
    // both report it.
    if (!this.told.has(notice)) this.run.step('notice', { process_task_id: '', notice });
    this.told.add(notice);
  }

  private askTool(agent: string): Tool {
    return createTool('ask_user', {
      use: async ({ question }) => {
        const { reply } = await this.run.ask({ interaction_type: 'question', agent, question });
        // An empty reply becomes a sentence, so that the model can tell it from a missing result.
        return reply || 'The user gave no answer.';
      },
      canBeginAgain: true,
    });
  }

  /** What was said in the session, then the user's new words. */
  private async begin(conversation: Conversation): Promise<void> {
    const { question, project_context } = this.run.request;
    // Each earlier run becomes two entries, the user's words and the assistant's answer, with
    // their files named in the text.
    const before = this.earlier.flatMap(({ question: told, attaches, answer, files }): Entry[] => {
      const content = withFiles(answer, 'Files', files);
      return [
        { told: withFiles(told, 'Attached', attaches) },
        { said: { role: 'assistant', content }, calls: [] },
      ];
    });
    // Used only if the session has no earlier runs here; otherwise their entries already tell what
    // came before.
    const context = this.earlier.length === 0 && project_context;
    const words = context ? `<before>\n${context}\n</before>\n\n${question}` : question;
    // All entries are added in one call after the description is ready. If describing fails, the
    // conversation stays empty and can be begun again.
    conversation.add(...before, await this.describe(words));
  }

  private describe(words: string) {
    return describeTask(words, { folder: this.folder, attaches: this.run.request.attaches });
  }
}

/**
 * `Done` with the title `Files` and the paths `a.md` and `b.md` gives `Done`, a blank line and
 * `Files: a.md, b.md`. Without paths the text stays as it is.
 */
function withFiles(text: string, title: string, paths: string[]): string {
  return paths.length > 0 ? `${text}\n\n${title}: ${paths.join(', ')}` : text;
}
