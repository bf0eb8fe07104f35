/*
 * Applies the backend's steps about agents and their subtasks to the task that the stream feeds.
 * Each agent in taskAssigning holds its own copies of its subtasks and a log, while taskRunning
 * lists the subtasks once more with a copy of the agent, so most handlers have to change both
 * lists. An agent must have been created before it can be assigned or activated, since steps for
 * an unknown agent change little more than the token count. Assigning moves a subtask between
 * agents, activating and deactivating open and close log entries, and task_state records the
 * result.
 */
import type { StoredSnapshot } from '#api/cloud.ts';
import { getHost } from '#page/foundation/host.tsx';
import { resolveCloudBaseUrl } from '#page/foundation/requests/cloud.ts';
import { logEntry, normalizeToolkitStep } from '../../transcript/folds/tool-step.ts';
import type { RunStep } from '../../transcript/run-step.ts';
import { type RunStream, showWork, taskOf, updateTaskOf } from '../stream/run-stream.ts';
import { changeAt, changeById } from '../task/subtasks.ts';
import { agentMessage } from '../task/task.ts';
import type {
  AgentLogEntry,
  AgentStatus,
  AgentWebview,
  Subtask,
  SubtaskStatus,
  TaskAgent,
} from '../task/task-types.ts';
import { agentDisplayName } from './agent-names.ts';
import { updateSummary } from './plan.ts';
import type { StepHandlers } from './step-handler.ts';

/** These agents coordinate the workforce and aren't shown. */
const HIDDEN_AGENTS = [
  'mcp_agent',
  'new_worker_agent',
  'task_agent',
  'task_summary_agent',
  'coordinator_agent',
  'question_confirm_agent',
];

/** The user sees a failure after this many attempts. */
const SHOWN_AFTER_FAILURES = 3;

export const agentSteps: StepHandlers<
  | 'create_agent'
  | 'assign_task'
  | 'activate_agent'
  | 'deactivate_agent'
  | 'request_usage'
  | 'task_state'
> = {
  async create_agent(run, { agent_name: type, agent_id, tools = [] }) {
    // Hidden agents never enter taskAssigning, so the later steps that name them find no agent and
    // stop early.
    if (!type || !agent_id || HIDDEN_AGENTS.includes(type)) return;
    const agent: TaskAgent = {
      agent_id,
      name: agentDisplayName(type),
      type,
      tasks: [],
      log: [],
      img: [],
      tools,
      activeWebviewIds: [],
    };
    // A repeated step for the same agent_id changes nothing, which keeps the subtasks and log that
    // the agent has gathered.
    updateTaskOf(run, ({ taskAssigning: agents }) =>
      agents.some((one) => one.agent_id === agent_id) ? {} : { taskAssigning: [...agents, agent] },
    );
    if (type !== 'browser_agent' || run.snapshots.length === 0) return;
    // Taken before the await, because the stream may feed another task by the time the base URL is
    // known.
    const { store, taskId } = run;
    const activeWebviewIds = recordedViews(run.snapshots, await resolveCloudBaseUrl());
    store.getState().updateTask(taskId, ({ taskAssigning: agents }) => ({
      taskAssigning: changeAgent(agents, agent_id, () => ({ activeWebviewIds })),
    }));
  },

  assign_task(run, { assignee_id, task_id: id, content = '', state, failure_count = 0 }) {
    const task = taskOf(run);
    if (!task || !assignee_id || !id) return;
    const planned = task.taskInfo.find((subtask) => subtask.id === id);
    // The planned subtask is preferred, as it has the full content. The step's own content serves
    // only for subtasks that aren't in the plan, and without either there would be nothing to
    // show.
    const subtask = planned ?? { id, content };
    if (!content.trim() && !planned) {
      console.log(`Skipping task ${id} with empty content and not found in taskInfo`);
      return;
    }
    const assignee = task.taskAssigning.find(({ agent_id }) => agent_id === assignee_id);
    if (!assignee) return;
    // Anything but 'waiting', even a missing state, counts as running.
    const status: SubtaskStatus = state === 'waiting' ? 'waiting' : 'running';
    // A running step with failure_count 1 is a retry, so the agent's log entries of the failed
    // attempt are dropped below. A waiting step leaves the log alone.
    const isRetry = status === 'running' && failure_count > 0;

    // The assignee is compared by identity, which works because it was found in this same array.
    // Every other agent passes through handOver, so that at most the new holder keeps the subtask
    // without a reAssignTo mark.
    const taskAssigning = task.taskAssigning.map((agent): TaskAgent => {
      if (agent !== assignee) return handOver(agent, id, assignee.name);
      const log = isRetry ? agent.log.filter(({ data }) => data.process_task_id !== id) : agent.log;
      return { ...agent, log, tasks: takeSubtask(agent.tasks, subtask, status, failure_count) };
    });
    // Looked up again, because the entry in taskRunning needs the changed agent with its new
    // subtask and not the assignee from before.
    const agent = taskAssigning.find(({ agent_id }) => agent_id === assignee_id);
    const isListed = task.taskRunning.some((one) => one.id === id);
    const taskRunning = isListed
      ? changeById(task.taskRunning, id, () => ({ status, agent }))
      : [...task.taskRunning, { ...subtask, status, agent }];
    updateTaskOf(run, { taskAssigning, taskRunning });
  },

  activate_agent(run, data, step) {
    const { tokens, agent_id, process_task_id: id = '' } = data;
    // Counted before the agent is looked up, so tokens used by hidden or unknown agents still
    // reach the total.
    addTokens(run, tokens);
    if (!taskOf(run)?.taskAssigning.some((one) => one.agent_id === agent_id)) return;
    showWork(run);
    // The new log entry stays 'running' until closeTurn finds it. In taskRunning, a subtask whose
    // status is still '', as a new plan has it, is left alone, because no assignment has reached
    // it yet.
    updateTaskOf(run, ({ taskAssigning: agents, taskRunning }) => {
      const entry: AgentLogEntry = { ...logEntry(normalizeToolkitStep(step)), status: 'running' };
      return {
        taskAssigning: changeAgent(agents, agent_id, ({ log, tasks }) => ({
          status: 'running',
          log: [...log, entry],
          tasks: changeById(tasks, id, () => ({ status: 'running' })),
        })),
        taskRunning: changeById(taskRunning, id, ({ status, agent }) =>
          status ? { status: 'running', agent: withStatus(agent, 'running') } : {},
        ),
      };
    });
  },

  deactivate_agent(run, data, step) {
    const { tokens, agent_id, process_task_id: id = '' } = data;
    addTokens(run, tokens);
    if (!taskOf(run)?.taskAssigning.some((one) => one.agent_id === agent_id)) return;
    // Only the agent's turn ends here. The subtask keeps its status, since the agent may take
    // several turns for it and task_state tells the outcome.
    updateTaskOf(run, ({ taskAssigning: agents, taskRunning }) => ({
      taskAssigning: changeAgent(agents, agent_id, (agent) => ({ log: closeTurn(agent, step) })),
      taskRunning: changeById(taskRunning, id, ({ agent }) => ({
        agent: withStatus(agent, 'completed'),
      })),
    }));
    // Read again after addTokens, so the history record gets the total with this step's tokens.
    const { summaryTask = '', tokens: used = 0 } = taskOf(run) ?? {};
    updateSummary(run, summaryTask, used);
  },

  request_usage(run, { tokens }) {
    addTokens(run, tokens);
  },

  task_state(run, { state, task_id: id = '', result, failure_count = 0 }) {
    // Either field is enough to go on, but a step without an id matches no holder unless a subtask
    // has an empty id.
    if (!state && !id) return;
    const task = taskOf(run);
    if (!task) return;
    // Every state other than 'DONE' is taken as a failure, a missing one too.
    const status: SubtaskStatus = state === 'DONE' ? 'completed' : 'failed';
    const taskRunning = changeById(task.taskRunning, id, () => ({ status }));
    // Several agents may list the same subtask after a handover. The one without reAssignTo holds
    // it now and gets the report.
    const holder = task.taskAssigning.find(({ tasks }) =>
      tasks.some((subtask) => subtask.id === id && !subtask.reAssignTo),
    );
    if (!holder) {
      updateTaskOf(run, { taskRunning });
      return;
    }
    // A function, because the name may contain patterns such as "$&".
    const report =
      typeof result === 'string' ? result.replace(holder.agent_id, () => holder.name) : '';
    // An empty report is left out of the change, so it doesn't erase the report of an earlier
    // attempt.
    const agents = changeAt(
      task.taskAssigning,
      task.taskAssigning.indexOf(holder),
      ({ tasks }) => ({
        tasks: changeById(tasks, id, () => ({ status, failure_count, ...(report && { report }) })),
      }),
    );
    // With failure_count 2 the failure stays in the agent's subtask only; with 3 its report also
    // becomes a chat message. A failure without a text result is never put in the chat.
    const isShown = report && state === 'FAILED' && failure_count >= SHOWN_AFTER_FAILURES;
    updateTaskOf(run, {
      taskRunning,
      taskAssigning: closeViews(run, agents, id),
      ...(isShown && { messages: [...task.messages, agentMessage(report, { step: 'failed' })] }),
    });
  },
};

/**
 * The default of 0 lets steps without a token count pass through unchanged; an undefined count
 * would otherwise turn the total into NaN.
 */
function addTokens(run: RunStream, count = 0): void {
  updateTaskOf(run, ({ tokens }) => ({ tokens: tokens + count }));
}

function changeAgent(
  agents: TaskAgent[],
  agentId: string | undefined,
  change: (agent: TaskAgent) => Partial<TaskAgent>,
): TaskAgent[] {
  const index = agents.findIndex(({ agent_id }) => agent_id === agentId);
  return changeAt(agents, index, change);
}

function takeSubtask(
  tasks: Subtask[],
  subtask: Subtask,
  status: SubtaskStatus,
  failure_count: number,
): Subtask[] {
  // A subtask that is new to this agent is appended. If it starts running, it begins with no
  // failures, toolkits or report, even when the planned copy had some; a waiting one keeps what it
  // came with.
  if (!tasks.some(({ id }) => id === subtask.id)) {
    const fresh = { failure_count: 0, toolkits: [], report: '' };
    return [...tasks, { ...subtask, status, ...(status === 'running' && fresh) }];
  }
  // A waiting step for a subtask that the agent already has must not set it back, for example from
  // 'running'.
  if (status === 'waiting') return tasks;
  // A failure_count of 0 is left out, so the count that is already stored survives.
  return changeById(tasks, subtask.id, () => ({
    status,
    // The agent may have handed the subtask over before.
    reAssignTo: undefined,
    ...(failure_count > 0 && { failure_count }),
  }));
}

function handOver(agent: TaskAgent, id: string, to: string): TaskAgent {
  // A subtask that was handed over earlier keeps its first receiver. The entry is marked and not
  // removed, so the former agent still shows what it worked on.
  const isHeld = agent.tasks.some((subtask) => subtask.id === id && !subtask.reAssignTo);
  if (!isHeld || agent.name === to) return agent;
  return { ...agent, tasks: changeById(agent.tasks, id, () => ({ reAssignTo: to })) };
}

function withStatus(agent: TaskAgent | undefined, status: AgentStatus): TaskAgent | undefined {
  // Returns undefined for a subtask without an agent, and otherwise a copy, so the agent in
  // taskAssigning isn't touched.
  return agent && { ...agent, status };
}

function closeTurn({ log }: TaskAgent, { data }: RunStep): TaskAgent['log'] {
  const ended = data as Record<string, unknown>;
  // Steps carry no id that ties an end to its start, so the newest entry with the same toolkit and
  // method is taken as the one that ended.
  const last = log.findLastIndex(
    (entry) =>
      entry.data.method_name === ended.method_name &&
      entry.data.toolkit_name === ended.toolkit_name,
  );
  return changeAt(log, last, () => ({ status: 'completed' }));
}

/** Closes the pages that agents opened for a finished subtask. */
function closeViews(run: RunStream, agents: TaskAgent[], subtaskId: string): TaskAgent[] {
  return agents.map((agent) => {
    const { type, activeWebviewIds: views = [] } = agent;
    const ended = views.filter(({ processTaskId }) => processTaskId === subtaskId);
    // Returning the same object keeps agents unchanged when they have no page for this subtask.
    if (type !== 'browser_agent' || ended.length === 0) return agent;
    // Playbacks have only pictures, not browser views.
    for (const { id } of run.type ? [] : ended) {
      // Without a desktop API the whole chain is skipped, the catch included. A failed close is
      // only logged, and the view leaves the list either way.
      getHost()
        .desktopApi?.webviewDestroy(id)
        .catch((error) => console.error(`Could not close browser view ${id}:`, error));
    }
    return { ...agent, activeWebviewIds: views.filter((view) => !ended.includes(view)) };
  });
}

/** Uses the last picture of each subtask. */
function recordedViews(snapshots: StoredSnapshot[], cloud: string): AgentWebview[] {
  // A later snapshot replaces an earlier one with the same key. Snapshots a1, b1, a2 therefore
  // give a2 and b1, in that order.
  const last = new Map(snapshots.map((snapshot) => [snapshot.zarno_task_id, snapshot]));
  return [...last.values()].map((snapshot) => {
    const { id, zarno_task_id, browser_url } = snapshot;
    const { image_path } = snapshot as { image_path?: string };
    const picture = snapshot.image_url || image_path || '';
    // A path such as "/public/a.png" gets the cloud's base URL in front; a full URL or any other
    // path stays as it is.
    const img = picture.startsWith('/') && picture.includes('/public') ? cloud + picture : picture;
    return { id: String(id), img, processTaskId: zarno_task_id, url: browser_url };
  });
}
