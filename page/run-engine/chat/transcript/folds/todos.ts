import type { Todo } from '#api/run-stream.ts';
import { keepLists } from '../../task/growing-lists.ts';
import { changeAt } from '../../task/subtasks.ts';
import type { Subtask, SubtaskStatus, TaskAgent } from '../../task/task-types.ts';
import type { Folds } from '../run-step.ts';
import { SINGLE_AGENT_NAME } from './agent-names.ts';

const STATUS: Partial<Record<Todo['status'], SubtaskStatus>> = {
  completed: 'completed',
  in_progress: 'running',
};

export const todoFolds: Folds<'todo_state'> = {
  /** The to-do list of an agent that works alone is its plan. */
  todo_state(task, { todos, agent_id }, { at }) {
    const agentId = agent_id || SINGLE_AGENT_ID;
    const agents = task.taskAssigning;
    const index = agents.findIndex(
      (one) => one.agent_id === agentId || one.type === 'single_agent',
    );
    // The agent's own copies come last and count: they hold what its tools did.
    const earlier = [...task.taskInfo, ...task.taskRunning, ...(agents[index]?.tasks ?? [])];
    const known = new Map(earlier.map((one) => [one.id, one]));
    const tasks = (Array.isArray(todos) ? todos : []).map((todo, place): Subtask => {
      const id = todo.id || `todo_${place + 1}`;
      const isActive = todo.status === 'in_progress' && todo.active_form;
      const content = (isActive ? todo.active_form : todo.content) ?? '';
      return { ...known.get(id), id, content, status: STATUS[todo.status] ?? '' };
    });
    // All three lists below have what the subtasks' tools did.
    keepLists();
    return {
      sessionMode: 'single-agent',
      taskInfo: tasks,
      taskRunning: tasks,
      taskAssigning:
        index < 0
          ? [...agents, { ...newSingleAgent(agentId), tasks, tools: ['TodoToolkit'] }]
          : changeAt(agents, index, (agent) => ({
              type: 'single_agent',
              tasks,
              name: agent.name || SINGLE_AGENT_NAME,
            })),
      status: 'running',
      isPending: false,
      taskTime: task.taskTime || at,
    };
  },
};

const SINGLE_AGENT_ID = 'single-agent';

/** One that works alone may never have been announced. */
export function newSingleAgent(agent_id = SINGLE_AGENT_ID): TaskAgent {
  return {
    agent_id,
    name: SINGLE_AGENT_NAME,
    type: 'single_agent',
    tasks: [],
    log: [],
    img: [],
    activeWebviewIds: [],
  };
}
