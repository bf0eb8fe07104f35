import { lastSegment } from '#page/foundation/file-names.ts';
import { generateId } from '#page/foundation/ids.ts';
import { reportRun } from '../../reports.ts';
import type { RawStep } from '../stream/journal-steps.ts';
import { type RunStream, taskOf, updateTaskOf } from '../stream/run-stream.ts';
import { resolveEventSubtaskId } from '../task/event-subtask.ts';
import { changeAt, changeById, changeSubtask, holdsSubtask } from '../task/subtasks.ts';
import type { ChatTask, Subtask, TaskAgent, ToolkitEntry } from '../task/task-types.ts';
import { isSingleAgentName, lastPart, SINGLE_AGENT_NAME } from './agent-names.ts';
import type { Given, StepHandlers } from './step-handler.ts';
import { logEntry, normalizeToolkitStep } from './tool-step.ts';

type ToolCall = Given<'activate_toolkit'> & { assignee_id?: string };

export const toolSteps: StepHandlers<
  'activate_toolkit' | 'deactivate_toolkit' | 'terminal' | 'write_file'
> = {
  activate_toolkit(run, _data, step) {
    const call = readCall(run, step);
    if (!call) return;
    const { task, subtaskId, toolkit, method, message } = call;
    const { agents, index } = findCaller(run, task, subtaskId, call.data);
    const entry: ToolkitEntry = {
      toolkitId: generateId(),
      toolkitName: toolkit,
      toolkitMethods: method,
      message,
      toolkitStatus: 'running',
    };
    const start = ({ toolkits = [] }: Subtask): Partial<Subtask> => ({
      status: 'running',
      toolkits: [...toolkits, entry],
    });
    const isListed = task.taskRunning.some(({ id }) => id === subtaskId);
    const isCounted = isListed && toolkit && method;
    const url = visitedUrl(toolkit, method, message);
    updateTaskOf(run, {
      taskAssigning: changeAt(agents, index, ({ log, tasks }) => ({
        log: [...log, logEntry(call.step)],
        ...(isCounted && { tasks: changeById(tasks, subtaskId, start) }),
      })),
      ...(isCounted && { taskRunning: changeById(task.taskRunning, subtaskId, start) }),
      ...(url && {
        webViewUrls: [...task.webViewUrls, { url, processTaskId: subtaskId }],
      }),
    });
  },

  deactivate_toolkit(run, _data, step) {
    const call = readCall(run, step);
    if (!call) return;
    const { task, subtaskId, toolkit, method, message } = call;
    const { agents, index } = findCaller(run, task, subtaskId, call.data);
    const isSameCall = (one: ToolkitEntry) =>
      // First, because most calls of a long run have ended.
      one.toolkitStatus === 'running' &&
      one.toolkitName === toolkit &&
      one.toolkitMethods === method;
    const complete = (one: ToolkitEntry): Partial<ToolkitEntry> => ({
      message: `${one.message}\n${message}`.trim(),
      toolkitStatus: 'completed',
    });
    updateTaskOf(run, {
      taskAssigning: changeAt(agents, index, ({ log, tasks }) => ({
        log: [...log, logEntry(call.step)],
        tasks: changeById(tasks, subtaskId, ({ toolkits = [] }) => ({
          toolkits: changeAt(toolkits, toolkits.findIndex(isSameCall), complete),
        })),
      })),
      ...(toolkit &&
        method &&
        message && {
          taskRunning: changeById(task.taskRunning, subtaskId, ({ toolkits = [] }) => {
            const last = toolkits.findLastIndex(isSameCall);
            if (last >= 0) return { toolkits: changeAt(toolkits, last, complete) };
            const entry: ToolkitEntry = {
              toolkitName: toolkit,
              toolkitMethods: method,
              message,
              toolkitStatus: 'completed',
            };
            return { toolkits: [...toolkits, entry] };
          }),
        }),
    });
  },

  terminal(run, { agent_name, process_task_id, output = '' }) {
    const task = taskOf(run);
    if (!task) return;
    const subtaskId = resolveEventSubtaskId(task, agent_name, process_task_id);
    updateTaskOf(run, {
      taskAssigning: changeSubtask(task.taskAssigning, subtaskId, ({ terminal = [] }) => ({
        terminal: [...terminal, output],
      })),
    });
  },

  write_file(run, { file_path: path = '', agent_name, process_task_id }) {
    const task = taskOf(run);
    if (!task) return;
    if (run.projectId) void reportRun('fileWritten', { projectId: run.projectId });
    const name = lastSegment(path);
    const subtaskId = resolveEventSubtaskId(task, agent_name, process_task_id);
    const file = { name, type: lastPart(name), path, task_id: subtaskId };
    updateTaskOf(run, {
      newFileCount: task.newFileCount + 1,
      taskAssigning: changeSubtask(
        task.taskAssigning,
        subtaskId,
        ({ fileList = [] }, { agent_id }) => ({ fileList: [...fileList, { ...file, agent_id }] }),
      ),
    });
  },
};

function readCall(run: RunStream, given: RawStep) {
  const task = taskOf(run);
  if (!task) return undefined;
  const step = normalizeToolkitStep(given);
  const data = step.data as ToolCall;
  return {
    task,
    step,
    data,
    subtaskId: resolveEventSubtaskId(task, data.agent_name, data.process_task_id),
    toolkit: data.toolkit_name ?? '',
    method: data.method_name ?? '',
    message: data.message ?? '',
  };
}

/** The agent that calls a tool. One that works alone may never have been announced. */
function findCaller(
  { taskId }: RunStream,
  { taskAssigning: agents, sessionMode }: ChatTask,
  subtaskId: string,
  { agent_id, assignee_id, agent_name }: ToolCall,
): { agents: TaskAgent[]; index: number } {
  const id = agent_id || assignee_id;
  const name = lastPart(agent_name);
  const tests: ((agent: TaskAgent) => unknown)[] = [
    (agent) => id && agent.agent_id === id,
    (agent) => name && [agent.type, agent.name].includes(name),
    (agent) => subtaskId && holdsSubtask(agent, subtaskId),
    // A worker's own name may have a dot in it.
    (agent) => agent_name && agent.type === agent_name,
  ];
  for (const test of tests) {
    const index = agents.findIndex(test);
    if (index >= 0) return { agents, index };
  }
  if (!isSingleAgentName(agent_name) && sessionMode !== 'single-agent')
    return { agents, index: -1 };
  const single = agents.findIndex(({ type }) => type === 'single_agent');
  if (single >= 0) return { agents, index: single };
  const added: TaskAgent = {
    agent_id: agent_id || `${taskId}-single-agent`,
    name: SINGLE_AGENT_NAME,
    type: 'single_agent',
    status: 'running',
    tasks: [],
    log: [],
  };
  return { agents: [...agents, added], index: agents.length };
}

/** The page that a browser tool was sent to. */
function visitedUrl(toolkit: string, method: string, message: string): string {
  if (toolkit === 'Browser Toolkit') {
    if (method === 'browser visit page') return message.replace(/url=|'/g, '');
    if (method === 'visit page') return message;
  }
  if (toolkit === 'DesktopToolkit' && method === 'browse_url') return message;
  if (method !== 'browser_navigate' || !message.startsWith('{"url"')) return '';
  try {
    return String(JSON.parse(message).url ?? '');
  } catch (error) {
    console.error('Failed to parse browser_navigate URL:', error);
    console.error('Raw message:', message);
    return '';
  }
}
