/*
 * Keeps a task's agents and their subtasks in line with what the run reports: who joins, who gets
 * which subtask, who is at work, how it ended and how many tokens it took. A subtask is held
 * twice, in the tasks of its agent and in taskRunning, so a fold that changes its status does so
 * in both under the same id. create_agent has to come first, because the later folds look agents
 * up in taskAssigning. A subtask that moves stays listed with its former agent, marked with
 * reAssignTo.
 */
import { keepLists, withMore } from '../../task/growing-lists.ts';
import { changeAt, changeById } from '../../task/subtasks.ts';
import type {
  AgentLogEntry,
  AgentWebview,
  Subtask,
  SubtaskStatus,
  TaskAgent,
} from '../../task/task-types.ts';
import { isAskHumanTool } from '../../tool-names.ts';
import type { Folds } from '../run-step.ts';
import { agentDisplayName, LEADER } from './agent-names.ts';
import { saidBy } from './messages.ts';
import { beginWork } from './plan.ts';
import { toDisplayText } from './step-text.ts';
import { logEntry, normalizeToolkitStep } from './tools.ts';

/** They run the workforce and do no work of their own. */
export const HIDDEN_AGENTS = [
  'mcp_agent',
  'new_worker_agent',
  'task_agent',
  'task_summary_agent',
  LEADER,
  'question_confirm_agent',
];

/** The user is told after this many attempts. */
const TOLD_FAILURES = 3;

export const agentFolds: Folds<
  | 'create_agent'
  | 'assign_task'
  | 'activate_agent'
  | 'deactivate_agent'
  | 'request_usage'
  | 'task_state'
> = {
  create_agent({ taskAssigning: agents }, { agent_name: type, agent_id, tools, ...more }) {
    if (!type || !agent_id || HIDDEN_AGENTS.includes(type)) return {};
    // An agent that is reported again keeps the tasks and the log it has gathered.
    if (agents.some((one) => one.agent_id === agent_id)) return {};
    const { recorded_views: views = [] } = more as { recorded_views?: AgentWebview[] };
    const agent: TaskAgent = {
      agent_id,
      name: agentDisplayName(type),
      type,
      tasks: [],
      log: [],
      img: [],
      tools: tools ?? [],
      activeWebviewIds: views,
    };
    return { taskAssigning: [...agents, agent] };
  },

  assign_task(given, { assignee_id, task_id: id, content, state, failure_count }, step) {
    if (!assignee_id || !id) return {};
    // A subtask that only waits doesn't start the plan; any other state means that agents are at
    // work.
    const begun = state === 'waiting' ? {} : beginWork(given, step.at);
    // The lookups below need the lists as beginWork leaves them, since starting a plan replaces
    // both taskInfo and taskRunning.
    const task = { ...given, ...begun };
    const planned = task.taskInfo.find((subtask) => subtask.id === id);
    const assignee = task.taskAssigning.find(({ agent_id }) => agent_id === assignee_id);
    // After a failure, the agents may be told to do it in another way.
    const words = content?.trim() ? content : planned?.content;
    if (!words || !assignee) return begun;
    const subtask = { ...planned, id, content: words };
    const status: SubtaskStatus = state === 'waiting' ? 'waiting' : 'running';
    const failures = failure_count ?? 0;
    // With a failure_count of 1, the log loses the entries of the earlier attempt, save those that
    // staysInRetry keeps. At 0 the log stays whole.
    const isRetry = status === 'running' && failures > 0;

    const taskAssigning = task.taskAssigning.map((agent): TaskAgent => {
      if (agent !== assignee) return handOver(agent, id, assignee.name);
      const log = isRetry ? agent.log.filter((entry) => staysInRetry(entry, id)) : agent.log;
      return { ...agent, log, tasks: takeSubtask(agent.tasks, subtask, status, failures) };
    });
    // Looked up again, because the map has put a new object in the place of assignee.
    const agent = taskAssigning.find(({ agent_id }) => agent_id === assignee_id);
    const listed =
      task.taskRunning.find((one) => one.id === id) ??
      // A line that the user has added to the plan gets its id only now.
      task.taskRunning.find((one) => !one.id && one.content.trim() === words.trim());
    // The running subtask has the agent as it is now.
    keepLists();
    return {
      ...begun,
      taskAssigning,
      taskRunning: listed
        ? task.taskRunning.map((one) =>
            one === listed ? { ...one, id, content: words, status, agent } : one,
          )
        : [...task.taskRunning, { ...subtask, status, agent }],
    };
  },

  activate_agent(given, { tokens, agent_id, process_task_id }, step) {
    const counted = { tokens: given.tokens + (tokens ?? 0) };
    const index = given.taskAssigning.findIndex((one) => one.agent_id === agent_id);
    // Tokens count even for an agent that isn't listed, such as a hidden one.
    if (index < 0) return counted;
    const begun = beginWork(given, step.at);
    const { taskAssigning, taskRunning } = { ...given, ...begun };
    const id = process_task_id ?? '';
    // In taskRunning an empty status stays empty, while the agent's own copy becomes "running" in
    // any case.
    return {
      ...counted,
      ...begun,
      taskAssigning: changeAt(taskAssigning, index, ({ log, tasks }) => ({
        log: withMore(log, logEntry(normalizeToolkitStep(step))),
        tasks: changeById(tasks, id, () => ({ status: 'running' })),
      })),
      taskRunning: changeById(taskRunning, id, ({ status }) => ({ status: status && 'running' })),
    };
  },

  deactivate_agent: (task, { tokens = 0 }) => ({ tokens: task.tokens + tokens }),

  request_usage: (task, { tokens = 0 }) => ({ tokens: task.tokens + tokens }),

  task_state(task, { state, task_id, result, failure_count }, step) {
    const id = task_id ?? '';
    if (!state && !id) return {};
    // Every state but "DONE" counts as failed, a missing one too if the step names a subtask.
    const status: SubtaskStatus = state === 'DONE' ? 'completed' : 'failed';
    const failures = failure_count ?? 0;
    const taskRunning = changeById(task.taskRunning, id, () => ({ status }));
    // An agent that handed the subtask over still lists it, so reAssignTo tells who holds it now.
    const holder = task.taskAssigning.findIndex(({ tasks }) =>
      tasks.some((subtask) => subtask.id === id && !subtask.reAssignTo),
    );
    const agent = task.taskAssigning[holder];
    // Without a holder the index is -1 and agent is undefined, so just taskRunning changes.
    if (!agent) return { taskRunning };
    // A replacement text may hold "$&" and the like.
    const report =
      typeof result === 'string' ? result.replace(agent.agent_id, () => agent.name) : '';
    const agents = changeAt(task.taskAssigning, holder, ({ tasks }) => ({
      tasks: changeById(tasks, id, () => ({
        status,
        failure_count: failures,
        ...(report && { report }),
      })),
    }));
    // Failures 1 and 2 show only in the subtask; from 3 on, each one that brings a report also
    // becomes a message.
    const isTold = report && state === 'FAILED' && failures >= TOLD_FAILURES;
    return {
      taskRunning,
      taskAssigning: agents,
      ...(isTold && { messages: [...task.messages, saidBy(step, report, { step: 'failed' })] }),
    };
  },
};

/** The user's answers outlast the attempt, and with them the calls that asked. */
function staysInRetry({ data, end }: AgentLogEntry, subtaskId: string): boolean {
  // Entries of other subtasks stay; of this one, just the questions to the user that have ended.
  if (data.process_task_id !== subtaskId) return true;
  const { toolkit_name, method_name } = data;
  return (
    end !== undefined && isAskHumanTool(toDisplayText(toolkit_name), toDisplayText(method_name))
  );
}

function takeSubtask(
  tasks: Subtask[],
  subtask: Subtask,
  status: SubtaskStatus,
  failure_count: number,
): Subtask[] {
  if (!tasks.some(({ id }) => id === subtask.id)) {
    // A subtask that starts at once begins with empty results; one that waits keeps its fields as
    // planned.
    const fresh = { failure_count: 0, toolkits: [], report: '' };
    return [...tasks, { ...subtask, status, ...(status === 'running' && fresh) }];
  }
  // Announcing a subtask again must not set one that is already running or completed back to
  // waiting.
  if (status === 'waiting' && failure_count === 0) return tasks;
  return changeById(tasks, subtask.id, () => ({
    status,
    content: subtask.content,
    // An agent may take back a subtask that it had handed over.
    reAssignTo: undefined,
    ...(failure_count > 0 && { failure_count }),
  }));
}

function handOver(agent: TaskAgent, id: string, to: string): TaskAgent {
  const isHeld = agent.tasks.some((subtask) => subtask.id === id && !subtask.reAssignTo);
  if (!isHeld || agent.name === to) return agent;
  return { ...agent, tasks: changeById(agent.tasks, id, () => ({ reAssignTo: to })) };
}
