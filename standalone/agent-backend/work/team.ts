import type { Subtask } from '#api/run-stream.ts';
import { say } from '../../texts/index.ts';
import type { Asker, Run } from '../runs/run.ts';
import type { Conversation } from './conversation.ts';
import { TooWeak } from './model/weak-model.ts';
import type { ToolInput } from './tools/definitions.ts';
import { findMeant } from './tools/slips-in-calls.ts';
import { createTool, type Tool } from './tools/tool.ts';
import type { WorkLog } from './work-log.ts';

/** How often the user sees more of a plan while it is being written. */
const PLAN_PIECE_MS = 40;

const CHANGED =
  'The user changed the plan before the work began. What they removed must not be done, by nobody and in no other way:';
const ANSWERED =
  'This is what the user answered to agents of the team. It holds for the whole work:';
const DONE_BEFORE_FAILURE =
  "These tasks failed, but this was done in them before, as the program noted it. It still holds, so don't do it again:";

const TOO_HARD =
  'An agent has tried the same and got nowhere. Plan it in smaller steps, or tell the user what is missing.';

export type Task = ToolInput<'make_plan'>['tasks'][number];

export interface PlannedTask extends Task {
  /** Whether the user removed a task that this one needed. */
  isCut?: boolean;
  /** How often the task has failed before. It keeps its id when it is planned again. */
  failures?: number;
  hasFailed?: boolean;
  /** Whether the user added it. It begins after those above it, also if they fail. */
  isAdded?: boolean;
  /** Whether it failed because its agent's model got nowhere. */
  wasTooHard?: boolean;
}

interface Plan {
  /**
   * Which of the coordinator's calls made the plan. The same call comes again after an
   * interruption.
   */
  callNumber: number;
  tasks: PlannedTask[];
  /** What the user changed in it, for agents. */
  changes?: string;
}

/** What the user has answered to a member. */
interface Answered {
  /** Which of the coordinator's calls was being carried out. */
  callNumber: number;
  words: string;
}

interface Outcome {
  isDone: boolean;
  wasTooHard?: boolean;
  result: string;
}

interface TeamParts {
  run: Run;
  log: WorkLog;
  /** The coordinator's conversation. */
  conversation: Conversation;
  idOf(member: string): string;
  members(): string[];
  /**
   * Lets a member carry out a task, given the results that it depends on. Returns the task's
   * result.
   */
  carryOut(task: PlannedTask, needed: string[]): Promise<string>;
  /** Returns what has been changed for a task, in a line each. */
  changesFor(task: PlannedTask): string[];
}

/** Distributes the tasks in the coordinator's plans among the members. */
export class Team {
  private readonly plans: Plan[];
  private readonly answers: Answered[];
  private readonly outcomes = new Map<PlannedTask, Promise<Outcome>>();
  /** Whether a coordinator made the plan, who knows its tasks by their ids. */
  private isLed = false;
  private shownAt = 0;

  constructor(private readonly parts: TeamParts) {
    this.plans = parts.log.recall('plans') ?? [];
    this.answers = parts.log.recall('answers') ?? [];
  }

  get hasPlan(): boolean {
    return this.plans.length > 0;
  }

  readonly planTool: Tool = createTool('make_plan', {
    use: async (wanted) => {
      this.isLed = true;
      const results = await this.work(wanted);
      const plan = this.plans.at(-1);
      const answers = this.answers.filter(({ callNumber }) => callNumber === plan?.callNumber);
      const done = this.listDone(plan?.tasks ?? []);
      return [plan?.changes, results, done, listAnswers(answers)].filter(Boolean).join('\n\n');
    },
    // Its tasks resume from their own logs.
    canBeginAgain: true,
  });

  /** Call this with what the user answers. The coordinator and the members that begin later learn of it. */
  hear({ agent, process_task_id }: Asker, question: string, reply: string): void {
    // The coordinator knows what it asked itself.
    if (!process_task_id) return;
    const { log, conversation } = this.parts;
    const words = `${agent} asked ${JSON.stringify(question)}, and the user answered ${JSON.stringify(reply)}`;
    this.answers.push({ callNumber: conversation.resultCount, words });
    log.remember('answers', this.answers);
    conversation.add({ achieved: words });
  }

  /** Shows the first plan while it is being written. */
  async showPlan(tool: string, json: string): Promise<void> {
    const isTimely = Date.now() - this.shownAt >= PLAN_PIECE_MS;
    if (tool !== 'make_plan' || this.hasPlan || !isTimely) return;
    this.shownAt = Date.now();
    const { parsePartialJson } = await import('ai');
    const { value } = await parsePartialJson(json);
    const { tasks } = (value ?? {}) as { tasks?: Partial<Task>[] };
    if (!Array.isArray(tasks) || this.hasPlan) return;
    const lines = tasks.map((task, index) => `${index + 1}. ${task?.content ?? ''}`);
    this.parts.run.step('decompose_text', { content: lines.join('\n'), is_whole: true });
  }

  /** Returns the results of all tasks. */
  async work(wanted: ToolInput<'make_plan'>): Promise<string> {
    const { log, conversation } = this.parts;
    const callNumber = conversation.resultCount;
    let plan = this.plans.find((one) => one.callNumber === callNumber);
    if (!plan) {
      const tasks = this.accept(wanted.tasks);
      const agreed = this.hasPlan ? { tasks } : await this.agreeOn(wanted.title, tasks);
      plan = { callNumber, ...agreed };
      this.plans.push(plan);
      log.remember('plans', this.plans);
      if (plan.changes) conversation.add({ achieved: plan.changes });
    }
    for (const task of plan.tasks) this.assign(task, 'waiting');
    // This waits for all tasks even if one is stopped, so that none continues unnoticed.
    const settled = await Promise.allSettled(plan.tasks.map((task) => this.outcomeOf(task)));
    this.parts.run.signal.throwIfAborted();
    const results = settled.map((one, index) => {
      const outcome = one.status === 'fulfilled' ? one.value : failure(one.reason);
      return this.describe(plan.tasks[index] as Task, outcome);
    });
    return results.join('\n\n');
  }

  /**
   * Returns the tasks with ids that tell them from earlier ones. Throws an error that tells the model what is
   * wrong with the plan.
   */
  private accept(given: Task[]): PlannedTask[] {
    const earlier = this.plans.flatMap((plan) => plan.tasks);
    const isTaken = (id: string) => earlier.some((task) => task.id === id);
    const failedTask = (id: string) => {
      const latest = earlier.findLast((task) => task.id === id);
      return latest?.hasFailed ? latest : undefined;
    };
    // If an earlier plan used the same id, the new task gets another one, unless it is another attempt.
    const rename = (id: string) =>
      isTaken(id) && !failedTask(id) ? `${id}-${this.plans.length + 1}` : id;
    const own = new Set(given.map(({ id }) => id));
    /**
     * Whether an id refers to a task in this plan. A task that names its own id refers to an
     * earlier one.
     */
    const isOwn = (task: Task, id: string) => own.has(id) && id !== task.id;
    if (own.size < given.length) throw new Error('Two tasks have the same id.');
    const checked = new Set<string>();
    for (let left = given; left.length > 0; ) {
      const ready = left.filter((task) =>
        task.depends_on.every((id) => (isOwn(task, id) ? checked.has(id) : isTaken(id))),
      );
      const [first] = left;
      if (ready.length === 0)
        throw new Error(`Task ${first?.id} depends on what can't come before.`);
      for (const { id } of ready) checked.add(id);
      left = left.filter((task) => !ready.includes(task));
    }
    return given.map((task) => {
      const agent = this.findMember(task.agent);
      const wasTooHard = earlier.some(
        (one) => one.wasTooHard && isSameWork(one, { ...task, agent }),
      );
      if (wasTooHard) throw new Error(TOO_HARD);
      const failed = failedTask(task.id);
      const depends_on = task.depends_on
        // The attempt that failed has no result to go on with.
        .filter((id) => !failed || id !== task.id)
        .map((id) => (isOwn(task, id) ? rename(id) : id));
      const failures = failed && (failed.failures ?? 0) + 1;
      return { ...task, agent, id: rename(task.id), depends_on, failures, isCut: failed?.isCut };
    });
  }

  private findMember(name: string): string {
    const members = this.parts.members();
    const member = findMeant(name, members) ?? findMeant(`${name} agent`, members);
    if (member) return member;
    throw new Error(`There is no agent ${name}. There are: ${members.join(', ')}`);
  }

  /** Lets the user remove, rewrite and add lines in the first plan. */
  private async agreeOn(title: string, tasks: Task[]): Promise<Omit<Plan, 'callNumber'>> {
    const { run } = this.parts;
    const { question } = run.request;
    const summary_task = `${title}|${question}`;
    const lines = tasks.map(({ id, content }) => ({ id, content }));
    const agreed = await run.confirmPlan(lines, summary_task);
    const changes = listChanges(lines, agreed);
    // Other devices and the panel beside the chat know only the first plan.
    if (changes) run.step('to_sub_tasks', { sub_tasks: agreed, summary_task });
    run.step('project_metadata', { project_name: title, project_summary: question, summary_task });
    const isRemoved = (id: string) => !agreed.some((line) => line.id === id);
    /** Tasks that depended on a removed one now depend on what that one depended on. */
    const withoutRemoved = (ids: string[]): string[] =>
      ids.flatMap((id) => {
        if (!isRemoved(id)) return id;
        return withoutRemoved(tasks.find((task) => task.id === id)?.depends_on ?? []);
      });
    return {
      tasks: agreed.map(({ id, content }, index) => {
        const before = agreed.slice(0, index).map((line) => line.id);
        const planned = tasks.find((task) => task.id === id);
        // A new line can refer to anything above it.
        if (!planned) {
          return { id, content, agent: 'developer_agent', depends_on: before, isAdded: true };
        }
        const depends_on = [...new Set(withoutRemoved(planned.depends_on))];
        return { ...planned, content, depends_on, isCut: planned.depends_on.some(isRemoved) };
      }),
      changes,
    };
  }

  private outcomeOf(task: PlannedTask): Promise<Outcome> {
    const outcome = this.outcomes.get(task) ?? this.carryOut(task);
    this.outcomes.set(task, outcome);
    return outcome;
  }

  private async carryOut(task: PlannedTask): Promise<Outcome> {
    const { run, idOf, carryOut } = this.parts;
    const planIndex = this.plans.findIndex(({ tasks }) => tasks.includes(task));
    // Later plans may have other attempts at them.
    const known = this.plans.slice(0, planIndex + 1).flatMap(({ tasks }) => tasks);
    const needed = await Promise.all(
      task.depends_on.map(async (id) => {
        const before = known.findLast((one) => one.id === id) as PlannedTask;
        return { id, ...(await this.outcomeOf(before)) };
      }),
    );
    const missing = task.isAdded ? undefined : needed.find(({ isDone }) => !isDone);
    if (missing) {
      return this.end(task, {
        isDone: false,
        result: say('It needs task {id}, which failed.', { id: missing.id }),
      });
    }
    const { agent: agent_name, id: process_task_id, content } = task;
    const turn = { agent_id: idOf(agent_name), agent_name, process_task_id };
    this.assign(task, 'running');
    run.step('activate_agent', { ...turn, state: 'running', message: content });
    const results = needed.map(({ id, isDone, result }) =>
      isDone
        ? `<result of="${id}">\n${result}\n</result>`
        : `Task ${id} failed, so there is no result of it: ${result}`,
    );
    // The user changes only the first plan.
    const changes = task.isCut && this.plans[0]?.changes;
    const done = this.listDone(this.plans.flatMap(({ tasks }) => tasks));
    const told = [changes, done, listAnswers(this.answers)].flatMap((words) => words || []);
    const outcome = await carryOut(task, [...results, ...told]).then(
      (result) => ({ isDone: true, result }),
      (error) => {
        run.signal.throwIfAborted();
        return failure(error);
      },
    );
    // The user may stop the others, and let the coordinator go on from here.
    this.parts.conversation.add({ achieved: this.describe(task, outcome) });
    run.step('deactivate_agent', { ...turn, state: 'completed', message: outcome.result });
    return this.end(task, outcome);
  }

  private describe({ id, content }: Task, { isDone, result }: Outcome): string {
    const name = this.isLed ? id : `${id}. ${content}`;
    return `**${name}${isDone ? '' : ' (failed)'}**\n\n${result}`;
  }

  /** Nobody should do again what was done before a task failed. */
  private listDone(tasks: PlannedTask[]): string {
    const done = tasks
      .filter(({ hasFailed }) => hasFailed)
      .flatMap((task) => this.parts.changesFor(task).map((change) => `- ${task.id}: ${change}`));
    return done.length > 0 ? [DONE_BEFORE_FAILURE, ...done].join('\n') : '';
  }

  private assign(task: PlannedTask, state: 'waiting' | 'running'): void {
    const { run, idOf } = this.parts;
    const { id: task_id, agent, content, failures: failure_count = 0 } = task;
    const assignee_id = idOf(agent);
    run.step('assign_task', { assignee_id, task_id, content, state, failure_count });
  }

  private end(task: PlannedTask, outcome: Outcome): Outcome {
    const { run, log } = this.parts;
    const { isDone, result, wasTooHard } = outcome;
    const { id: task_id, failures = 0 } = task;
    if (isDone === Boolean(task.hasFailed)) {
      task.hasFailed = !isDone;
      task.wasTooHard = wasTooHard;
      log.remember('plans', this.plans);
    }
    run.step('task_state', {
      task_id,
      state: isDone ? 'DONE' : 'FAILED',
      result,
      failure_count: isDone ? failures : failures + 1,
    });
    return outcome;
  }
}

/** Returns nothing if the user left the plan as it was. */
function listChanges(planned: Subtask[], agreed: Subtask[]): string | undefined {
  const before = new Map(planned.map(({ id, content }) => [id, content.trim()]));
  const left = new Set(agreed.map(({ id }) => id));
  const changes = [
    ...planned.flatMap(({ id, content }) => (left.has(id) ? [] : `- Removed ${id}: ${content}`)),
    ...agreed.flatMap(({ id, content }) => {
      if (!before.has(id)) return `- Added ${id}: ${content}`;
      return before.get(id) === content.trim() ? [] : `- Changed ${id}, which is now: ${content}`;
    }),
  ];
  return changes.length > 0 ? [CHANGED, ...changes].join('\n') : undefined;
}

function listAnswers(answers: Answered[]): string {
  if (answers.length === 0) return '';
  return [ANSWERED, ...answers.map(({ words }) => `- ${words}`)].join('\n');
}

function isSameWork(one: Task, other: Task): boolean {
  const [before, now] = [one, other].map(({ content, agent, depends_on }) =>
    JSON.stringify([content, agent, depends_on]),
  );
  return before === now;
}

function failure(error: Error): Outcome {
  return { isDone: false, result: error.message, wasTooHard: error instanceof TooWeak };
}
