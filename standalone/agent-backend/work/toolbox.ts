/*
 * Builds the set of tools that each agent of a run gets, and keeps what those agents share: the
 * user's words, browsers, saved files, long texts and notices already shown. The constructor first
 * puts earlier and current words of the user in order, then passes the shared objects to the
 * connectors and starts looking up integrations without waiting. `equip` is then called per agent.
 * It combines the agent's own tools, integrations and connector tools, with wrappers around them
 * that work on tool use and results. Replies to `ask_user` flow back into the shared user words
 * and the session log, and `close` leaves the browsers at the end.
 */
import { dirname } from 'node:path';
import type { NewAgent, PoolBrowser } from '#api/backend.ts';
import type { SkillSummary } from '#api/skills.ts';
import { splitTriggerContext } from '#api/trigger-context.ts';
import type { RunChanges } from '../changes/run-changes.ts';
import { withOwnNames } from '../library/skills.ts';
import type { TaskMemory } from '../memory/task-memory.ts';
import type { Assignee, ProfileAtWork } from '../profiles/profile-at-work.ts';
import type { Asker, Run } from '../runs/run.ts';
import type { Permissions } from './approvals/permissions.ts';
import { RunConnectors } from './connectors-for-agents.ts';
import type { Conversation } from './conversation.ts';
import { guard } from './leak-guard.ts';
import { type ContextWindow, fitResults, fitSkills } from './model/context-window.ts';
import { OutsideWords } from './said/outside-words.ts';
import { UserWords } from './said/user-words.ts';
import { answersIn, keepAnswer } from './said/users-answers.ts';
import { MadeFiles, SavedFiles } from './tools/agents-own-files.ts';
import { Browsers } from './tools/browsers/browsers.ts';
import { SessionPages } from './tools/browsers/left-tabs.ts';
import { commandTools } from './tools/commands/command-tool.ts';
import { describePrograms } from './tools/commands/programs-for-documents.ts';
import { fileTools } from './tools/files/file-tools.ts';
import { memoryTools } from './tools/knowledge/memory.ts';
import { skillTools } from './tools/knowledge/skills.ts';
import { LongTexts } from './tools/long-results.ts';
import { pageTools } from './tools/pages/page-tools.ts';
import { hideInResults } from './tools/secrets-in-results.ts';
import { findIntegrations } from './tools/services/integrations.ts';
import { remoteAgentTools } from './tools/services/remote-agent.ts';
import { searchTools } from './tools/services/web-search.ts';
import { createTool, type Tool } from './tools/tool.ts';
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
  /**
   * Outlasts a single run: answers of the user and notices that `tellOnce` has shown are looked up
   * here again by later runs.
   */
  sessionLog: WorkLog;
  /** Receives what the user answers to an agent. */
  hear(asker: Asker, question: string, reply: string): void;
}

/** The tools that the agents of one run can use. */
export class Toolbox {
  private readonly browsers;
  private readonly pages;
  private readonly integrations;
  /**
   * Texts of notices shown during this run. `tell` checks it, while `tellOnce` also checks the
   * session log.
   */
  private readonly told = new Set<string>();
  private readonly madeFiles = new MadeFiles();
  private readonly savedFiles: SavedFiles;
  readonly user: UserWords;
  private readonly outsideWords: OutsideWords;
  readonly longTexts;
  readonly connectors: RunConnectors;

  constructor(
    private readonly parts: ToolboxParts,
    poolBrowsers: PoolBrowser[],
  ) {
    const { run, place, profile } = parts;
    this.longTexts = new LongTexts(place.resultsOf(run.request), profile.secrets);
    // Only the user's own part of each question counts as the user's words. The context of the
    // current question goes to `outsideWords` below.
    const messages = place
      .messagesOf(run.request)
      .map(({ question }) => splitTriggerContext(question).own);
    const answers = answersIn(parts.sessionLog);
    // The order of these additions matters. With three messages, and answers given in tasks A and
    // B, run B gets messages 1 and 2, the answer from A, then message 3 and the answer from B.
    // `earlierCount` is read between the two groups, so moving a line across it would count old
    // words as current ones or the reverse.
    this.user = new UserWords(messages.slice(0, -1));
    for (const answer of answers) if (answer.task !== run.id) this.user.add(answer);
    // What this task is about comes after all that was said before it.
    this.user.earlierCount = this.user.messages.length;
    // `slice(-1)` gives an empty list if there are no messages, so nothing undefined is added.
    for (const message of messages.slice(-1)) this.user.add({ text: message });
    for (const answer of answers) if (answer.task === run.id) this.user.add(answer);
    // Holds the same `UserWords` object that `ask_user` adds to later, not a list taken at this
    // moment.
    this.outsideWords = new OutsideWords(this.user, place.internetOf(run.request));
    this.outsideWords.hear(splitTriggerContext(run.request.question).context);
    this.browsers = new Browsers(run.request, poolBrowsers);
    // `SavedFiles` compares this with file times in milliseconds, so the stored time is
    // multiplied: 1,700,000,000 becomes 1,700,000,000,000. Without that, old files would count as
    // saved during the task.
    this.savedFiles = new SavedFiles(run.stored.created_at * 1000);
    this.pages = new SessionPages(parts.sessionLog);
    const { outsideWords, longTexts, madeFiles, savedFiles } = this;
    // These four fields are handed over by value, so they must be assigned before this point.
    this.connectors = new RunConnectors({
      ...parts,
      ...{ outsideWords, longTexts, madeFiles, savedFiles },
      tell: (notice) => this.tell(notice),
      tellOnce: (notice) => this.tellOnce(notice),
    });
    // One lookup serves all agents. The promise is kept and awaited in `integrationTools`, so the
    // constructor doesn't wait for it.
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
    const { profile } = this.parts;
    const skills = await this.skillsOf(asker.agent, assignee);
    // `fitResults` gets the tools that `hideInResults` returns, so secrets are dealt with before a
    // result is fitted to the context window or goes to the long texts.
    const ready = (tools: Record<string, Tool>) =>
      fitResults(hideInResults(tools, profile.secrets), contextWindow, this.longTexts);
    // Receives `ready` itself, which is why its tools are merged below without passing through
    // `ready` there.
    const connectors = await this.connectors.equip({
      ...{ asker, assignee, worker, contextWindow, conversation, ready },
    });
    // Rejects, and `equip` with it, if the lookup begun in the constructor failed.
    const integrations = await this.integrationTools(worker?.tools);
    // In the merged result below, later tools win if names are equal: an integration replaces an
    // own tool, and a connector's tool replaces either.
    const own = this.ownTools(asker, { kits, skills, conversation });
    return {
      skills: fitSkills(skills, contextWindow),
      tools: { ...ready({ ...own, ...integrations }), ...connectors.tools },
      renewTools: connectors.renewTools,
      explainMissing: connectors.explainMissing,
      connectors: connectors.about,
      programs: kits.includes('Terminal Toolkit') ? await describePrograms() : '',
    };
  }

  close(): Promise<void> {
    return this.browsers.leave();
  }

  private async skillsOf(agent: string, assignee: Assignee): Promise<SkillSummary[]> {
    const { run, place, profile } = this.parts;
    const own = await profile.skillsOf(assignee);
    // Skills of the profile come before those of the workplace. The first are chosen by assignee,
    // the second by the agent's name.
    return withOwnNames([...own, ...(await place.skillsOf(run.request, agent))]);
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
    const { browsers, pages: session, outsideWords, longTexts, savedFiles } = this;
    const { run, place, folder, profile, permissions } = this.parts;
    const { search_config, remote_sub_agent_config, session_mode } = run.request;
    const isWatched = session_mode === 'workforce';
    // Attachments of all messages count, not just those of the latest one. A message without any
    // adds nothing.
    const attached = place.messagesOf(run.request).flatMap(({ attaches = [] }) => attaches);
    // The whole folder around a skill becomes readable, so that files beside it can be opened:
    // `/skills/pdf/guide.md` gives `/skills/pdf`.
    const skillFolders = skills.map(({ path }) => dirname(path));
    const readable = [longTexts.folder, ...skillFolders, ...profile.readable];
    // Spreading `false` adds nothing, so a failed condition before `&&` leaves those tools out.
    // With only the File Toolkit and no skills, there are no command, page or skill tools. The
    // file tools don't depend on `kits` at all.
    const tools = {
      ...(kits.includes('Terminal Toolkit') &&
        commandTools({
          folder,
          variables: { ...profile.variables, ...permissions.variables },
          programs: place.programsOf(run.request),
          longTexts,
          canAllowForLong: permissions.canAllowCommandsForLong,
          connectorPrograms: this.connectors.programs,
          user: outsideWords.user,
        })),
      ...fileTools({
        folder,
        attached,
        readable,
        results: longTexts.folder,
        madeFiles: this.madeFiles,
        programs: this.connectors.programs,
        user: outsideWords.user,
        progress: () => conversation,
        savedFiles,
        readDocument: place.readDocument,
      }),
      ...searchTools(search_config, place.services),
      ...(kits.includes('Browser Toolkit') &&
        this.hasBrowser &&
        pageTools({
          run,
          isWatched,
          session,
          browsers,
          permissions,
          asker,
          outsideWords,
          longTexts,
          savedFiles,
        })),
      ...(skills.length > 0 && skillTools(skills)),
      ...this.memoryTools(asker.agent),
      ...remoteAgentTools(remote_sub_agent_config, longTexts),
      ask_user: this.askTool(asker),
    };
    // The guard is put on here, inside the wrappers that `equip` adds through `ready`. Integration
    // tools get theirs separately.
    return guard(tools, { folder, outsideWords });
  }

  /** Workers only get the integrations in `chosen`. Other agents get all of them. */
  private async integrationTools(chosen?: string[]): Promise<Record<string, Tool>> {
    const kits = Object.entries(await this.integrations);
    // No list and an empty list differ: undefined lets every integration through, while `[]` lets
    // none through.
    const own = kits.filter(([name]) => !chosen || chosen.includes(name));
    // Flattens the kits into one record by tool name. If two kits have a tool of the same name,
    // the later one stays, and without kits the record is empty.
    const tools = Object.assign({}, ...own.map(([, tools]) => tools));
    return guard(tools, { folder: this.parts.folder, outsideWords: this.outsideWords });
  }

  /** Reports what holds for the whole session, and therefore only once in it. */
  tellOnce(notice: string): void {
    const { sessionLog } = this.parts;
    // The full text is part of the key, so a notice whose wording changes is shown again in the
    // same session.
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
    // Passes the live `user` object, so these tools can also see answers that arrive after they
    // were made.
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
        // An empty reply ends here: nothing is stored, refusals stay as they are, and `hear` isn't
        // called.
        if (!reply) return 'The user gave no answer.';
        const { run, sessionLog } = this.parts;
        // The run's id lets the constructor sort the answer if a toolbox is built again: after the
        // current message in the same run, before it in a later one.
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
