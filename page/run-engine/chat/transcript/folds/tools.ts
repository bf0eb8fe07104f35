import type { StepName } from '#api/run-stream.ts';
import { lastPathSegment } from '#page/foundation/file-names.ts';
import { asRecord, type JsonRecord } from '#page/foundation/json-value.ts';
import { withChanged, withMore } from '../../task/growing-lists.ts';
import {
  changeAt,
  changeById,
  changeSubtask,
  holdsSubtask,
  resolveEventSubtaskId,
} from '../../task/subtasks.ts';
import type {
  AgentLogEntry,
  ChatTask,
  SubtaskStatus,
  TaskAgent,
  ToolkitEntry,
} from '../../task/task-types.ts';
import { isPreparation } from '../../tool-names.ts';
import type { Folds, Given, RunStep } from '../run-step.ts';
import { isSingleAgentName, LEADER, lastPart } from './agent-names.ts';
import { toDisplayText } from './step-text.ts';
import { newSingleAgent } from './todos.ts';

type ToolCall = Given<'activate_toolkit'> & { assignee_id?: string };

export const toolFolds: Folds<
  'activate_toolkit' | 'deactivate_toolkit' | 'terminal' | 'write_file'
> = {
  activate_toolkit(task, _data, given) {
    const { step, subtaskId, call, agents, index } = readCall(task, given);
    const { toolkitName: toolkit, toolkitMethods: method, message } = call;
    const isListed = task.taskRunning.some(({ id }) => id === subtaskId);
    const isCounted = isListed && toolkit && method;
    const url = visitedUrl(toolkit, method, message);
    return {
      taskAssigning: changeAt(agents, index, ({ log, tasks }) => ({
        log: withMore(log, logEntry(step)),
        ...(isCounted && {
          tasks: changeById(tasks, subtaskId, ({ status, toolkits = [] }) => ({
            status: atWork(status),
            toolkits: withMore(toolkits, call),
          })),
        }),
      })),
      ...(isCounted && {
        taskRunning: changeById(task.taskRunning, subtaskId, ({ status }) => ({
          status: atWork(status),
        })),
      }),
      ...(url && { webViewUrls: [...task.webViewUrls, { url, processTaskId: subtaskId }] }),
    };
  },

  deactivate_toolkit(task, _data, given) {
    const { step, subtaskId, call, agents, index } = readCall(task, given);
    const isSame = matchCall(step.data);
    const isEnded = ({ toolkitStatus, toolkitId, toolkitName, toolkitMethods }: ToolkitEntry) =>
      // First, because most calls of a long run have ended.
      toolkitStatus === 'running' && isSame(toolkitId, toolkitName, toolkitMethods);
    const findEnded = (toolkits: ToolkitEntry[]) =>
      // An id has only one call, which is usually among the last.
      step.data.tool_call_id ? toolkits.findLastIndex(isEnded) : toolkits.findIndex(isEnded);
    return {
      taskAssigning: changeAt(noteEnd(agents, index, step.data), index, ({ log, tasks }) => ({
        log: withMore(log, logEntry(step)),
        tasks: changeById(tasks, subtaskId, ({ toolkits = [] }) => ({
          toolkits: withChanged(toolkits, findEnded(toolkits), ({ message }) => ({
            message: `${message}\n${call.message}`.trim(),
            toolkitStatus: 'completed',
          })),
        })),
      })),
    };
  },

  terminal(task, { agent_name, process_task_id, output }) {
    const id = resolveEventSubtaskId(task, agent_name, process_task_id);
    return {
      taskAssigning: changeSubtask(task.taskAssigning, id, ({ terminal = [] }) => ({
        terminal: withMore(terminal, output ?? ''),
      })),
    };
  },

  write_file(task, { file_path, agent_name, process_task_id }) {
    const path = file_path ?? '';
    const name = lastPathSegment(path);
    const id = resolveEventSubtaskId(task, agent_name, process_task_id);
    return {
      taskAssigning: changeSubtask(task.taskAssigning, id, ({ fileList = [] }, { agent_id }) => ({
        fileList: [...fileList, { name, type: lastPart(name), path, agent_id, task_id: id }],
      })),
    };
  },
};

/** An agent may use a tool while the user is still being asked about the next one. */
function atWork(status: SubtaskStatus | undefined): SubtaskStatus {
  return status === 'blocked' ? status : 'running';
}

function readCall(task: ChatTask, given: RunStep) {
  const step = normalizeToolkitStep(given);
  const data = step.data as ToolCall;
  const subtaskId = resolveEventSubtaskId(task, data.agent_name, data.process_task_id);
  const call: ToolkitEntry = {
    toolkitId: data.tool_call_id ?? step.key,
    toolkitName: data.toolkit_name ?? '',
    toolkitMethods: data.method_name ?? '',
    message: data.message ?? '',
    toolkitStatus: step.step === 'activate_toolkit' ? 'running' : 'completed',
  };
  // It has no subtask, and the most likely one would seem to be at work again.
  if (data.agent_name === LEADER && !data.process_task_id) {
    return { step, subtaskId: '', call, agents: task.taskAssigning, index: -1 };
  }
  return { step, subtaskId, call, ...findCaller(task, subtaskId, data) };
}

/** Recognizes the call that a step ends: by its id, or else by the tool. */
function matchCall({ tool_call_id, toolkit_name, method_name }: JsonRecord) {
  return (id: unknown, toolkit: unknown, method: unknown) =>
    typeof tool_call_id === 'string'
      ? id === tool_call_id
      : toolkit === toolkit_name && method === method_name;
}

/**
 * Adds the end of a call to the step that began it. Without an id, the agent's newest call of that tool ends that
 * has none either.
 */
function noteEnd(agents: TaskAgent[], caller: number, end: JsonRecord): TaskAgent[] {
  const isSame = matchCall(end);
  const findBegin = ({ log }: TaskAgent) =>
    log.findLastIndex(
      ({ step, data, end: known }) =>
        !known &&
        step === 'activate_toolkit' &&
        data.tool_call_id === end.tool_call_id &&
        isSame(data.tool_call_id, data.toolkit_name, data.method_name),
    );
  const hasBegun = (agent: TaskAgent | undefined) => agent !== undefined && findBegin(agent) >= 0;
  // One agent may prepare another, and an id says enough whoever reports the end.
  const isKnownAnywhere =
    typeof end.tool_call_id === 'string' || isPreparation(String(end.method_name));
  const index =
    hasBegun(agents[caller]) || !isKnownAnywhere ? caller : agents.findLastIndex(hasBegun);
  return changeAt(agents, index, (agent) => ({
    log: withChanged(agent.log, findBegin(agent), () => ({ end })),
  }));
}

/** Ends the calls that were cut off with their run. */
export function endOpenCalls(agents: TaskAgent[]): TaskAgent[] {
  return agents.map((agent) => ({
    ...agent,
    log: agent.log.map((entry) =>
      entry.step === 'activate_toolkit' && !entry.end ? { ...entry, end: {} } : entry,
    ),
    tasks: agent.tasks.map(({ toolkits = [], ...subtask }) => ({
      ...subtask,
      toolkits: toolkits.map((call) => ({ ...call, toolkitStatus: 'completed' })),
    })),
  }));
}

/** The agent that calls a tool. One that works alone may never have been announced. */
function findCaller(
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
  if (!isSingleAgentName(agent_name) && sessionMode !== 'single-agent') {
    return { agents, index: -1 };
  }
  const single = agents.findIndex(({ type }) => type === 'single_agent');
  if (single >= 0) return { agents, index: single };
  return { agents: [...agents, newSingleAgent(agent_id)], index: agents.length };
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
  } catch {
    return '';
  }
}

/** A tool's message as the user should read it: without the call's own syntax. */
export function normalizeToolkitStep(step: RunStep): RunStep & { data: JsonRecord } {
  const data = asRecord(step.data);
  const given = toDisplayText(data.toolkit_name).trim();
  const toolkit = given.includes('Search ') ? 'Search Toolkit' : given;
  const method = toDisplayText(data.method_name).trim();
  let message = toDisplayText(data.message);
  if (toolkit === 'Note Taking Toolkit') {
    message = message.replace(/content='|', update=(False|True)/g, '');
  }
  if (method === 'scrape' && message.includes("url='")) {
    message = message.replaceAll("url='", '').slice(0, -1);
  }
  return { ...step, data: { ...data, toolkit_name: toolkit, method_name: method, message } };
}

export function logEntry({ step, data, key, order }: RunStep): AgentLogEntry {
  return { step: step as StepName, data: asRecord(data), key, timelineSequence: order };
}
