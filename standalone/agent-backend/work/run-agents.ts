import type { PoolBrowser } from '#api/backend.ts';
import { splitTriggerContext } from '#api/trigger-context.ts';
import { say } from '../../texts/index.ts';
import { MEMORY_PLACES } from '../memory/task-memory.ts';
import { everybody, type ProfileAtWork } from '../profiles/profile-at-work.ts';
import type { Asker, Run } from '../runs/run.ts';
import type { Agent } from './agent.ts';
import { Permissions } from './approvals/permissions.ts';
import { Reviewer } from './approvals/review/reviewer.ts';
import {
  describeTask,
  instructionsForCoordinator,
  instructionsForMember,
  instructionsForOne,
  type Situation,
  withoutMemory,
} from './briefing.ts';
import type { Conversation } from './conversation.ts';
import { findNeeded } from './failed-without-connector.ts';
import { changesIn } from './messages-to-model.ts';
import {
  type ContextWindow,
  findContextWindow,
  SMALL_WINDOW,
  shareOf,
} from './model/context-window.ts';
import { connectModel, type Model, messageOf } from './model/model.ts';
import { subscriptionModel } from './model/subscription-model.ts';
import { ShownWork } from './shown-to-user.ts';
import { literalActions, literalPlan, needsModel } from './tasks-without-model.ts';
import { type PlannedTask, Team } from './team.ts';
import { Members } from './team-members.ts';
import { TodoList } from './todo-list.ts';
import { ALL_KITS, Toolbox } from './toolbox.ts';
import { lookForNewPrograms } from './tools/commands/programs-for-documents.ts';
import { createTool } from './tools/tool.ts';
import { WorkLog } from './work-log.ts';
import type { Workplace } from './workplace.ts';

const UNFINISHED =
  '(The task before this message was stopped, or failed. What was done until then stays done, the rest is open.)';
const RESUMED =
  '(You have worked on this before, and were interrupted. Look at what is there before you repeat anything.)';

type CarryOut = (agent: Agent) => Promise<string>;

/** Returns null if there is no model for the agents, after telling the user why. */
export async function prepareAgents(
  run: Run,
  place: Workplace,
  folder: string,
): Promise<RunAgents | null> {
  const { question, auth_source } = run.request;
  const model = auth_source
    ? subscriptionModel(run.request, place.subscription)
    : await connectModel(run.request);
  if (model || literalActions(question).length > 0) {
    lookForNewPrograms();
    const [profile, browsers] = await Promise.all([
      place.profileOf(run.request),
      place.poolBrowsers(run.request),
    ]);
    // Nothing may be written for a session that was deleted meanwhile.
    run.signal.throwIfAborted();
    return new RunAgents({ run, place, folder, model, profile }, browsers);
  }
  const message = auth_source
    ? say("The agents can't use your subscription here. Choose another model in Settings > Models.")
    : needsModel();
  run.step('error', { message, retryable: false, settings: 'models' });
  return null;
}

interface RunAgentsParts {
  run: Run;
  place: Workplace;
  folder: string;
  model: Model | null;
  profile: ProfileAtWork;
}

/** The agents of one run, and everything that they share. */
class RunAgents {
  readonly changes;
  private readonly run;
  private readonly place;
  private readonly folder;
  private readonly model;
  private readonly profile;
  private readonly log;
  private readonly sessionLog;
  /** The session's conversation with the agent that the user talks to. */
  private readonly lead;
  private readonly space;
  private readonly permissions;
  private readonly memory;
  private readonly toolbox;
  private readonly members;
  private team: Team | null = null;
  /** What the user sees of the agent that they talk to. */
  private leadWork: ShownWork | null = null;

  constructor({ run, place, folder, model, profile }: RunAgentsParts, poolBrowsers: PoolBrowser[]) {
    this.run = run;
    this.place = place;
    this.folder = folder;
    this.changes = place.changesOf(run.request, folder);
    this.model = model;
    this.profile = profile;
    this.log = new WorkLog(place.logOf(run.id));
    this.sessionLog = new WorkLog(place.sessionLogOf(run.request));
    this.lead = this.sessionLog.of('lead');
    if (!this.isBegun) this.sessionLog.compact();
    this.space = place.permissionOf(run.request);
    this.permissions = new Permissions(run, this.space, this.log);
    this.memory = place.memoryOf(run.request);
    const { permissions, changes, memory, sessionLog } = this;
    this.toolbox = new Toolbox(
      {
        run,
        place,
        folder,
        profile,
        permissions,
        changes,
        memory,
        sessionLog,
        hear: (...answered) => this.team?.hear(...answered),
      },
      poolBrowsers,
    );
    // Without a model, its task tells the user that there is no browser.
    this.members = new Members(run.request, profile, this.toolbox.hasBrowser || !model);
  }

  /**
   * Carries out the user's request. `isDirect` means that a team answered without making a plan.
   */
  async work(carryOut: CarryOut): Promise<{ answer: string; isDirect: boolean }> {
    const isTeam = this.run.request.session_mode === 'workforce';
    const { answer, isDirect } = await (isTeam
      ? this.workAsTeam(carryOut)
      : this.workAlone(carryOut));
    if (this.model) return { answer, isDirect };
    const noModel = say(
      'No model was used: only what your message names literally was done. For everything else choose a model in Settings > Models.',
    );
    return { answer: `${answer}\n\n${noModel}`, isDirect };
  }

  /** Returns why an automation hasn't done its work although its agents have answered. */
  findFailure(answer: string): Promise<string | undefined> {
    const { model, run, toolbox, leadWork } = this;
    const { own: task } = splitTriggerContext(run.request.question);
    const used = (tokens: number) => leadWork?.used(tokens);
    return toolbox.connectors.missing.findFailure(async (names) =>
      model ? findNeeded(model, { task, answer, names }, { signal: run.signal, used }) : undefined,
    );
  }

  async close(): Promise<void> {
    this.changes.end();
    await this.toolbox.close();
    this.sessionLog.close();
    if (this.run.isInterrupted) this.log.close();
    else this.log.remove();
  }

  private async workAlone(carryOut: CarryOut) {
    const { run, folder, model, permissions, changes, lead } = this;
    const { question } = run.request;
    const name = 'single_agent';
    const id = `${run.id}:${name}`;
    run.step('create_agent', { agent_name: name, agent_id: id, tools: ALL_KITS });
    const todos = new TodoList(run, id, splitTriggerContext(question).own, this.log);
    // From now on, the user can stop the task.
    todos.begin();
    const asker = { agent: name };
    const contextWindow = await this.findContextWindow();
    const { skills, tools, renewTools, explainMissing, connectors, programs } =
      await this.toolbox.equip(asker, {
        kits: ALL_KITS,
        assignee: everybody,
        contextWindow,
        conversation: lead,
      });
    const todoTools = {
      update_todos: createTool('update_todos', {
        async use({ items }) {
          todos.replace(items);
          return 'The user sees the list.';
        },
        canBeginAgain: true,
      }),
    };
    await this.begin(contextWindow, connectors);
    changes.copyAhead();
    const shownWork = new ShownWork(
      run,
      { id, name, folder, answersUser: true },
      () => todos.current,
    );
    this.leadWork = shownWork;
    const answer = await carryOut({
      name,
      asker,
      task: question,
      instructions: instructionsForOne({
        folder,
        skills,
        programs,
        notes: this.notes,
        profile: await this.profile.instructionsOf(everybody),
      }),
      model,
      tools: { ...tools, ...todoTools },
      renewTools,
      explainMissing,
      conversation: lead,
      lead,
      shownWork,
      reviewer: this.reviewerFor(shownWork),
      permissions,
      changes,
    });
    todos.finish();
    return { answer, isDirect: false };
  }

  private async workAsTeam(carryOut: CarryOut) {
    const { run, place, folder, model, permissions, changes, lead } = this;
    const { question } = run.request;
    const name = 'coordinator_agent';
    const asker = { agent: name };
    for (const { name: agent_name, tools: kits } of this.members.all) {
      const tools = [...kits, ...this.members.connectorsOf(agent_name)];
      run.step('create_agent', { agent_name, agent_id: this.idOf(agent_name), tools });
    }
    const team = new Team({
      run,
      log: this.log,
      conversation: lead,
      idOf: (member) => this.idOf(member),
      members: () => this.members.all.map(({ name }) => name),
      carryOut: async (task, needed) => carryOut(await this.member(task, needed)),
      changesFor: (task) => changesIn(this.conversationOf(task).entries),
    });
    this.team = team;
    await this.begin(await this.findContextWindow());
    changes.copyAhead();
    if (!model) {
      const answer = await team.work(literalPlan(question));
      lead.add({ said: messageOf(answer, []), calls: [] });
      return { answer, isDirect: false };
    }
    const { notes } = this;
    const connectors = await run.unlessStopped(place.ownConnectors(run.request));
    const members = () => this.members.withConnectors(Object.keys(connectors));
    const profile = await this.profile.instructionsOf(name);
    const shownWork = new ShownWork(
      run,
      { id: this.idOf(name), name, folder, answersUser: true },
      () => (team.hasPlan ? '' : null),
    );
    this.leadWork = shownWork;
    const answer = await carryOut({
      name,
      asker,
      task: question,
      // The user may add workers during the run.
      get instructions() {
        return instructionsForCoordinator(members(), { folder, notes, profile });
      },
      model,
      tools: {
        make_plan: team.planTool,
        ask_user: this.toolbox.askTool(asker),
        ...this.toolbox.memoryTools(name),
      },
      conversation: lead,
      lead,
      shownWork,
      permissions,
      changes,
      onCall(tool, json) {
        shownWork.withdraw();
        void team.showPlan(tool, json);
      },
    });
    return { answer, isDirect: !team.hasPlan };
  }

  /** A member of the team with one task of the plan. */
  private async member(task: PlannedTask, needed: string[]): Promise<Agent> {
    const { agent: name, id, content } = task;
    const { run, folder } = this;
    const worker = run.request.new_agents.find((one) => one.name === name);
    const member = this.members.all.find((one) => one.name === name);
    const { description = '', tools: kits = [] } = member ?? {};
    const asker: Asker = { agent: name, process_task_id: id };
    const ownModel = worker?.custom_model_config;
    const model = (ownModel && (await connectModel(ownModel))) || this.model;
    const contextWindow = await this.findContextWindow(model);
    const conversation = this.conversationOf(task);
    const { skills, tools, renewTools, explainMissing, connectors, programs } =
      await this.toolbox.equip(asker, {
        kits,
        assignee: name,
        worker,
        contextWindow,
        conversation,
      });
    if (conversation.isEmpty) {
      const words = [content, ...needed].join('\n\n');
      conversation.add(await this.describe(words, contextWindow, { connectors }));
    }
    const shownWork = new ShownWork(run, { id: this.idOf(name), name, folder }, () => id);
    return {
      name,
      asker,
      task: content,
      instructions: instructionsForMember(
        { name, description },
        {
          folder,
          skills,
          programs,
          notes: this.notes,
          profile: await this.profile.instructionsOf(name),
        },
      ),
      model,
      tools,
      renewTools,
      explainMissing,
      conversation,
      lead: this.lead,
      shownWork,
      reviewer: this.reviewerFor(shownWork),
      permissions: this.permissions,
      changes: this.changes,
    };
  }

  private reviewerFor(shownWork: ShownWork): Reviewer | undefined {
    const { model, space, run, place, folder, sessionLog: log, toolbox } = this;
    if (!model) return undefined;
    return new Reviewer({
      task: run.id,
      model,
      space,
      folder,
      user: toolbox.user,
      programs: place.programsOf(run.request),
      log,
      signal: run.signal,
      used: (tokens) => shownWork.used(tokens),
      tellOnce: (notice) => toolbox.tellOnce(notice),
    });
  }

  /** Each attempt at a task has its own conversation. */
  private conversationOf({ id, failures }: PlannedTask): Conversation {
    return this.log.of(`task ${id}${failures ? `, failures: ${failures}` : ''}`);
  }

  /** Also tells the user if the context window is small. */
  private async findContextWindow(model = this.model): Promise<ContextWindow> {
    const { run, memory, toolbox } = this;
    const contextWindow = model && (await run.unlessStopped(findContextWindow(model, run.signal)));
    memory.mostTokens = Math.min(memory.mostTokens, shareOf(contextWindow) / MEMORY_PLACES.length);
    if (contextWindow && contextWindow < SMALL_WINDOW) {
      const little = say(
        '{model} can keep only a few pages in mind at once ({count} tokens), so longer tasks may fail.',
        { model: model.name, count: contextWindow },
      );
      toolbox.tellOnce(`${little} ${model.ownServer?.advice ?? ''}`.trim());
    }
    return contextWindow;
  }

  /** Read anew for each agent, because another one may have added notes. */
  private get notes(): string {
    const { openPlaces } = this.memory;
    const { text } = this.memory.brief();
    return [text, openPlaces.length === 0 && withoutMemory()].filter(Boolean).join('\n\n');
  }

  private idOf(name: string): string {
    return `${this.run.id}:${name}`;
  }

  /** False if the run is new, and also if the session has gone on without it. */
  private get isBegun(): boolean {
    return this.lead.task === this.run.id;
  }

  /** Adds the user's message to the session's conversation. */
  private async begin(contextWindow: ContextWindow, connectors: string[] = []): Promise<void> {
    const { run, lead, isBegun } = this;
    if (isBegun) return;
    const { question, project_context } = run.request;
    const { own, context: trigger } = splitTriggerContext(question);
    const words = [own];
    if (lead.isEmpty && project_context) words.unshift(`<before>\n${project_context}\n</before>`);
    if (!lead.isEmpty && lead.lastAnswer() === null) words.unshift(UNFINISHED);
    if ((run.stored.latest_attempt?.attempt_number ?? 1) > 1) words.unshift(RESUMED);
    const described = await this.describe(words.join('\n\n'), contextWindow, {
      connectors,
      trigger,
    });
    lead.add({ ...described, task: run.id });
  }

  private async describe(
    words: string,
    contextWindow: ContextWindow,
    known: Pick<Situation, 'connectors' | 'trigger'>,
  ) {
    const { folder, place, run, toolbox } = this;
    return describeTask(words, {
      ...known,
      folder,
      longTexts: toolbox.longTexts,
      attaches: run.request.attaches,
      mostTokens: shareOf(contextWindow),
      cameIn: place.cameIn(run.request),
      lastChange: await place.lastChange(run.request, folder),
    });
  }
}
