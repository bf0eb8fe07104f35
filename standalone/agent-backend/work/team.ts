import type { Subtask, Todo } from '#api/run-stream.ts';
import type { Run } from '../runs/run.ts';
import { AGENT_OF, type AgentType, type Plan, type PlannedTask } from './plan.ts';

const TOOLS: Record<AgentType, string[]> = {
  developer_agent: ['Terminal Toolkit'],
  browser_agent: ['Browser Toolkit'],
  document_agent: ['File Write Toolkit'],
};
/** How the plan appears word by word, without keeping anybody waiting. */
const PLAN_PIECE_MS = 40;

/** Who tells the user of the work: a team of agents, or a single one with a list of its own. */
export interface Team {
  gather(): void;
  /** The tasks as the user wants them. */
  agreeOn(plan: Plan): Promise<Subtask[]>;
  /** Tells who will do what. */
  share(tasks: PlannedTask[]): void;
  begin(task: PlannedTask): void;
  /** One use of a tool, told when it begins and when it ends. */
  use<Result>(
    task: PlannedTask,
    tool: { kit: string; method: string; input: string; output(result: Result): string },
    work: () => Promise<Result>,
  ): Promise<Result>;
  print(task: PlannedTask, output: string): void;
  wrote(task: PlannedTask, path: string): void;
  end(task: PlannedTask, end: { isDone: boolean; result: string }): void;
}

export function teamOf(run: Run): Team {
  return run.request.session_mode === 'workforce' ? workforce(run) : singleAgent(run);
}

function workforce(run: Run): Team {
  const idOf = (task: PlannedTask) => `${run.id}:${AGENT_OF[task.job.kind]}`;
  const who = (task: PlannedTask) => ({
    agent_id: idOf(task),
    agent_name: AGENT_OF[task.job.kind],
    process_task_id: task.id,
  });
  const assign = (task: PlannedTask, state: 'waiting' | 'running') =>
    run.step('assign_task', {
      assignee_id: idOf(task),
      task_id: task.id,
      content: task.content,
      state,
      failure_count: 0,
    });

  return {
    gather() {
      for (const [agent_name, tools] of Object.entries(TOOLS)) {
        run.step('create_agent', { agent_name, agent_id: `${run.id}:${agent_name}`, tools });
      }
    },
    async agreeOn(plan) {
      for (let count = 1; count <= plan.tasks.length; count++) {
        const lines = plan.tasks.slice(0, count).map(({ content }, i) => `${i + 1}. ${content}`);
        run.step('decompose_text', { content: lines.join('\n') });
        await new Promise((resolve) => setTimeout(resolve, PLAN_PIECE_MS));
      }
      const summary = `${plan.title}|${plan.summary}`;
      const agreed = await run.confirmPlan(
        plan.tasks.map(({ id, content }) => ({ id, content })),
        summary,
      );
      run.step('project_metadata', {
        project_name: plan.title,
        project_summary: plan.summary,
        summary_task: summary,
      });
      return agreed;
    },
    share(tasks) {
      for (const task of tasks) assign(task, 'waiting');
    },
    begin(task) {
      assign(task, 'running');
      run.step('activate_agent', { ...who(task), state: 'running', message: task.content });
    },
    ...toolSteps(run, who),
    end(task, { isDone, result }) {
      run.step('deactivate_agent', { ...who(task), state: 'completed', message: result });
      run.step('task_state', {
        task_id: task.id,
        state: isDone ? 'DONE' : 'FAILED',
        result,
        failure_count: isDone ? 0 : 1,
      });
    },
  };
}

function singleAgent(run: Run): Team {
  const agent_id = `${run.id}:single_agent`;
  let todos: Todo[] = [];
  const mark = (task: PlannedTask, status: Todo['status']) => {
    todos = todos.map((todo) => (todo.id === task.id ? { ...todo, status } : todo));
    run.step('todo_state', { agent_id, todos });
  };

  return {
    gather() {
      const tools = Object.values(TOOLS).flat();
      run.step('create_agent', { agent_name: 'single_agent', agent_id, tools });
    },
    // It begins at once: there is nobody else to agree with.
    agreeOn: async (plan) => plan.tasks,
    share(tasks) {
      todos = tasks.map(({ id, content }) => ({
        id,
        content,
        active_form: content,
        status: 'pending',
      }));
      run.step('todo_state', { agent_id, todos });
    },
    begin: (task) => mark(task, 'in_progress'),
    ...toolSteps(run, (task) => ({
      agent_id,
      agent_name: 'single_agent',
      process_task_id: task.id,
    })),
    end: (task) => mark(task, 'completed'),
  };
}

function toolSteps(
  run: Run,
  who: (task: PlannedTask) => { agent_id: string; agent_name: string; process_task_id: string },
): Pick<Team, 'use' | 'print' | 'wrote'> {
  return {
    async use(task, { kit, method, input, output }, work) {
      const call = { ...who(task), toolkit_name: kit, method_name: method };
      run.step('activate_toolkit', { ...call, message: input });
      try {
        const result = await work();
        run.step('deactivate_toolkit', { ...call, message: output(result) });
        return result;
      } catch (error) {
        run.step('deactivate_toolkit', { ...call, message: (error as Error).message });
        throw error;
      }
    },
    print(task, output) {
      const { agent_name, process_task_id } = who(task);
      run.step('terminal', { agent_name, process_task_id, output });
    },
    wrote(task, file_path) {
      const { agent_name, process_task_id } = who(task);
      run.step('write_file', { agent_name, process_task_id, file_path });
    },
  };
}
