import type { Run } from '../runs/run.ts';
import { createTool, type Tool } from './tools/tool.ts';
import type { ToolInput } from './tools.ts';
import type { Conversation, WorkLog } from './work-log.ts';

/** How often the plan that is being written is shown anew. */
const PLAN_PIECE_MS = 40;

export type Task = ToolInput<'make_plan'>['tasks'][number];

interface Plan {
  /** Of the coordinator's calls: when it comes again, it was interrupted. */
  callNumber: number;
  tasks: Task[];
}

interface Outcome {
  isDone: boolean;
  result: string;
}

interface Office {
  run: Run;
  log: WorkLog;
  /** That of the coordinator. */
  conversation: Conversation;
  idOf(member: string): string;
  hasMember(member: string): boolean;
  /** Lets a member work on a task, with the results that it needs, and returns its result. */
  carryOut(task: Task, needed: string[]): Promise<string>;
}

/** Shares the tasks of the coordinator's plans among the members. */
export class Team {
  private readonly plans: Plan[];
  private readonly outcomes = new Map<string, Promise<Outcome>>();
  private shownAt = 0;

  constructor(private readonly office: Office) {
    this.plans = office.log.recall('plans') ?? [];
  }

  get hasPlan(): boolean {
    return this.plans.length > 0;
  }

  readonly planTool: Tool = createTool('make_plan', {
    use: (plan) => this.work(plan),
    // Its tasks have logs of their own.
    canBeginAgain: true,
  });

  /** Lets the user see the first plan while it is written. */
  async showPlan(tool: string, json: string): Promise<void> {
    const isTimely = Date.now() - this.shownAt >= PLAN_PIECE_MS;
    if (tool !== 'make_plan' || this.hasPlan || !isTimely) return;
    this.shownAt = Date.now();
    const { parsePartialJson } = await import('ai');
    const { value } = await parsePartialJson(json);
    const { tasks } = (value ?? {}) as { tasks?: Partial<Task>[] };
    if (!Array.isArray(tasks) || this.hasPlan) return;
    const lines = tasks.map((task, index) => `${index + 1}. ${task?.content ?? ''}`);
    this.office.run.step('decompose_text', { content: lines.join('\n') });
  }

  private async work(wanted: ToolInput<'make_plan'>): Promise<string> {
    const { log, conversation } = this.office;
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
    // When one is stopped, all are: none may go on unseen.
    const settled = await Promise.allSettled(plan.tasks.map((task) => this.outcomeOf(task.id)));
    this.office.run.signal.throwIfAborted();
    const results = settled.map((one, index) => {
      const { isDone, result } = one.status === 'fulfilled' ? one.value : failure(one.reason);
      const { id, content } = plan.tasks[index] as Task;
      return `**${id}. ${content}${isDone ? '' : ' (failed)'}**\n\n${result}`;
    });
    return results.join('\n\n');
  }

  /** Fails with what is wrong with the plan, for the model to mend it. */
  private check(given: Task[]): Task[] {
    const earlier = this.tasks();
    // A number that was used before means another task now.
    const isTaken = (id: string) => earlier.some((task) => task.id === id);
    const rename = (id: string) => (isTaken(id) ? `${id}-${this.plans.length + 1}` : id);
    const own = new Set(given.map(({ id }) => id));
    /** Whether an id means a task of this plan. A task that names its own id means an earlier one. */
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
      if (!this.office.hasMember(task.agent)) throw new Error(`There is no agent ${task.agent}.`);
      const depends_on = task.depends_on.map((id) => (isOwn(task, id) ? rename(id) : id));
      return { ...task, id: rename(task.id), depends_on };
    });
  }

  /** The first plan as the user wants it: lines may be taken away, written anew or added. */
  private async agreeOn(title: string, tasks: Task[]): Promise<Task[]> {
    const { run } = this.office;
    const { question } = run.request;
    const summary_task = `${title}|${question}`;
    const lines = tasks.map(({ id, content }) => ({ id, content }));
    const agreed = await run.confirmPlan(lines, summary_task);
    run.step('project_metadata', { project_name: title, project_summary: question, summary_task });
    return agreed.map(({ id, content }, index) => {
      const before = agreed.slice(0, index).map((line) => line.id);
      const planned = tasks.find((task) => task.id === id);
      // Whatever a new line means, it means it after those above it.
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
    const { run, idOf, carryOut } = this.office;
    const needed = await Promise.all(
      task.depends_on.map(async (id) => ({ id, ...(await this.outcomeOf(id)) })),
    );
    const missing = needed.find(({ isDone }) => !isDone);
    if (missing) {
      return this.end(task, {
        isDone: false,
        result: `It needs task ${missing.id}, which failed.`,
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
    run.step('deactivate_agent', { ...turn, state: 'completed', message: outcome.result });
    return this.end(task, outcome);
  }

  private assign({ id, agent, content }: Task, state: 'waiting' | 'running'): void {
    const { run, idOf } = this.office;
    const assignee_id = idOf(agent);
    run.step('assign_task', { assignee_id, task_id: id, content, state, failure_count: 0 });
  }

  private end({ id }: Task, outcome: Outcome): Outcome {
    const { isDone, result } = outcome;
    this.office.run.step('task_state', {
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
