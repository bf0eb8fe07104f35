import { say } from '../../texts/index.ts';
import type { Run } from '../runs/run.ts';
import type { Conversation } from './conversation.ts';
import type { ToolInput } from './tools/definitions.ts';
import { createTool, type Tool } from './tools/tool.ts';
import type { WorkLog } from './work-log.ts';

/** How often the user sees more of a plan while it is being written. */
const PLAN_PIECE_MS = 40;

export type Task = ToolInput<'make_plan'>['tasks'][number];

interface Plan {
  /**
   * Which of the coordinator's calls made the plan. The same call comes again after an
   * interruption.
   */
  callNumber: number;
  tasks: Task[];
}

interface Outcome {
  isDone: boolean;
  result: string;
}

interface TeamParts {
  run: Run;
  log: WorkLog;
  /** The coordinator's conversation. */
  conversation: Conversation;
  idOf(member: string): string;
  hasMember(member: string): boolean;
  /**
   * Lets a member carry out a task, given the results that it depends on. Returns the task's
   * result.
   */
  carryOut(task: Task, needed: string[]): Promise<string>;
}

/** Distributes the tasks in the coordinator's plans among the members. */
export class Team {
  private readonly plans: Plan[];
  private readonly outcomes = new Map<string, Promise<Outcome>>();
  /** What the coordinator has written of the current plan. The user may have changed it. */
  private written: string[] = [];
  private shownAt = 0;

  constructor(private readonly parts: TeamParts) {
    this.plans = parts.log.recall('plans') ?? [];
  }

  get hasPlan(): boolean {
    return this.plans.length > 0;
  }

  readonly planTool: Tool = createTool('make_plan', {
    use: (plan) => {
      this.written = plan.tasks.map(({ content }) => content);
      return this.work(plan);
    },
    // Its tasks resume from their own logs.
    canBeginAgain: true,
  });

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
    this.parts.run.step('decompose_text', { content: lines.join('\n') });
  }

  /** Returns the results of all tasks. */
  async work(wanted: ToolInput<'make_plan'>): Promise<string> {
    const { log, conversation } = this.parts;
    const callNumber = conversation.resultCount;
    let plan = this.plans.find((one) => one.callNumber === callNumber);
    if (!plan) {
      const tasks = this.check(wanted.tasks);
      const agreed = this.hasPlan ? tasks : await this.agreeOn(wanted.title, tasks);
      plan = { callNumber, tasks: agreed };
      this.plans.push(plan);
      log.remember('plans', this.plans);
    }
    for (const task of plan.tasks) this.assign(task, 'waiting');
    // This waits for all tasks even if one is stopped, so that none continues unnoticed.
    const settled = await Promise.allSettled(plan.tasks.map((task) => this.outcomeOf(task.id)));
    this.parts.run.signal.throwIfAborted();
    const results = settled.map((one, index) => {
      const outcome = one.status === 'fulfilled' ? one.value : failure(one.reason);
      return this.describe(plan.tasks[index] as Task, outcome);
    });
    return results.join('\n\n');
  }

  /** Throws an error that tells the model what is wrong with the plan. */
  private check(given: Task[]): Task[] {
    const earlier = this.tasks();
    // If an earlier plan used the same id, the new task gets another one.
    const isTaken = (id: string) => earlier.some((task) => task.id === id);
    const rename = (id: string) => (isTaken(id) ? `${id}-${this.plans.length + 1}` : id);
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
      if (!this.parts.hasMember(task.agent)) throw new Error(`There is no agent ${task.agent}.`);
      const depends_on = task.depends_on.map((id) => (isOwn(task, id) ? rename(id) : id));
      return { ...task, id: rename(task.id), depends_on };
    });
  }

  /** Lets the user remove, rewrite and add lines in the first plan. */
  private async agreeOn(title: string, tasks: Task[]): Promise<Task[]> {
    const { run } = this.parts;
    const { question } = run.request;
    const summary_task = `${title}|${question}`;
    const lines = tasks.map(({ id, content }) => ({ id, content }));
    const agreed = await run.confirmPlan(lines, summary_task);
    run.step('project_metadata', { project_name: title, project_summary: question, summary_task });
    return agreed.map(({ id, content }, index) => {
      const before = agreed.slice(0, index).map((line) => line.id);
      const planned = tasks.find((task) => task.id === id);
      // A new line can refer to anything above it.
      if (!planned) return { id, content, agent: 'developer_agent', depends_on: before };
      const depends_on = planned.depends_on.filter((one) => agreed.some((line) => line.id === one));
      return { ...planned, content, depends_on };
    });
  }

  private tasks(): Task[] {
    return this.plans.flatMap((plan) => plan.tasks);
  }

  private outcomeOf(id: string): Promise<Outcome> {
    let outcome = this.outcomes.get(id);
    if (!outcome) {
      outcome = this.carryOut(this.tasks().find((task) => task.id === id) as Task);
      this.outcomes.set(id, outcome);
    }
    return outcome;
  }

  private async carryOut(task: Task): Promise<Outcome> {
    const { run, idOf, carryOut } = this.parts;
    const needed = await Promise.all(
      task.depends_on.map(async (id) => ({ id, ...(await this.outcomeOf(id)) })),
    );
    const missing = needed.find(({ isDone }) => !isDone);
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
    const results = needed.map(({ id, result }) => `<result of="${id}">\n${result}\n</result>`);
    const outcome = await carryOut(task, results).then(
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

  /** Names the task by its text only if the coordinator doesn't know it. */
  private describe({ id, content }: Task, { isDone, result }: Outcome): string {
    const name = this.written.includes(content) ? id : `${id}. ${content}`;
    return `**${name}${isDone ? '' : ' (failed)'}**\n\n${result}`;
  }

  private assign({ id, agent, content }: Task, state: 'waiting' | 'running'): void {
    const { run, idOf } = this.parts;
    const assignee_id = idOf(agent);
    run.step('assign_task', { assignee_id, task_id: id, content, state, failure_count: 0 });
  }

  private end({ id }: Task, outcome: Outcome): Outcome {
    const { isDone, result } = outcome;
    this.parts.run.step('task_state', {
      task_id: id,
      state: isDone ? 'DONE' : 'FAILED',
      result,
      failure_count: isDone ? 0 : 1,
    });
    return outcome;
  }
}

function failure(error: Error): Outcome {
  return { isDone: false, result: error.message };
}
