/*
 * Turns a to-do list into the subtasks of a single agent and writes them to the stream's current
 * task. The same list goes into the task's own fields and into that agent, which is created if the
 * task has none yet.
 */
import type { Todo } from '#api/run-stream.ts';
import type { Given } from '../../transcript/folds/fold.ts';
import { type RunStream, taskOf, updateTaskOf } from '../stream/run-stream.ts';
import { changeAt } from '../task/subtasks.ts';
import type { Subtask, SubtaskStatus, TaskAgent } from '../task/task-types.ts';
import { SINGLE_AGENT_NAME } from './agent-names.ts';

const STATUS: Partial<Record<Todo['status'], SubtaskStatus>> = {
  completed: 'completed',
  in_progress: 'running',
};

/** A single agent's to-do list is its plan. */
export function todoState(run: RunStream, { todos = [], agent_id }: Given<'todo_state'>): void {
  const task = taskOf(run);
  if (!task) return;
  const agentId = agent_id || `${run.taskId}-single-agent`;
  const agents = task.taskAssigning;
  // With no match the index is -1, so the lookup below finds no agent and adds no tasks.
  const index = agents.findIndex((one) => one.agent_id === agentId || one.type === 'single_agent');
  // The agent's own copies come last and take precedence, because they contain its tool calls.
  const earlier = [...task.taskInfo, ...task.taskRunning, ...(agents[index]?.tasks ?? [])];
  // Of several entries with one id, the map keeps the last.
  const known = new Map(earlier.map((one) => [one.id, one]));
  const tasks = todos.map((todo, at): Subtask => {
    const id = todo.id || `todo_${at + 1}`;
    const isActive = todo.status === 'in_progress' && todo.active_form;
    const content = isActive ? todo.active_form : todo.content;
    // Earlier details such as tool calls survive, while id, content and status are overwritten. A
    // status other than the two in STATUS becomes an empty string.
    return { ...known.get(id), id, content, status: STATUS[todo.status] ?? '' };
  });

  const newAgent: TaskAgent = {
    agent_id: agentId,
    name: SINGLE_AGENT_NAME,
    type: 'single_agent',
    tasks,
    log: [],
    img: [],
    tools: ['TodoToolkit'],
    activeWebviewIds: [],
  };
  updateTaskOf(run, {
    sessionMode: 'single-agent',
    taskInfo: tasks,
    taskRunning: tasks,
    taskAssigning:
      index < 0
        ? [...agents, newAgent]
        : changeAt(agents, index, (agent) => ({
            type: 'single_agent',
            tasks,
            agent_id: agent.agent_id || agentId,
            name: agent.name || SINGLE_AGENT_NAME,
          })),
    status: 'running',
    taskTime: task.taskTime || Date.now(),
  });
}
