import { translate } from '#page/foundation/texts/translation.ts';
import type { AgentLogEntry, ChatTask, Subtask, TaskAgent } from '#page/run-engine/chat/index.ts';
import { agentName } from '../agent-names.ts';
import { attachHumanInputs } from './human-inputs.ts';
import { isPreparationEntry, readItems } from './log-items.ts';
import type { RepeatedToolItem, WorkLogBlock, WorkLogEntry, WorkLogItem } from './log-records.ts';
import { stateOfSubtask } from './run-state.ts';

/** What each step looks like. As long as nothing is new about a step, its items stay the same objects. */
type KnownItems = WeakMap<AgentLogEntry, WorkLogItem[]>;

/** What the agents of a task did, in chronological order. What is known already isn't read again. */
export function buildAgentWorkLog(
  { taskAssigning, sessionMode, messages, status }: ChatTask,
  known: KnownItems = new WeakMap(),
): WorkLogBlock[] {
  const isSingle = sessionMode === 'single-agent';
  const blocks = readBlocks(flattenAgentLogs(taskAssigning), isSingle, known);
  const log = attachHumanInputs(blocks, messages);
  // If a task isn't running, nothing in its log is either, whatever the last step said.
  if (status === 'running') return log;
  return log.map((block) => ({ ...block, status: 'done', isWaiting: false }));
}

/** Sorted by position in the run if every entry has one; otherwise agent by agent. */
export function flattenAgentLogs(agents: TaskAgent[]): WorkLogEntry[] {
  const entries = agents.flatMap((agent) => {
    const about = { agentId: agent.agent_id, agentType: agent.type, agentName: agentName(agent) };
    const subtasks = new Map(agent.tasks.map((subtask) => [subtask.id, subtask]));
    return agent.log.map((entry) => {
      const subtask = subtasks.get(entry.data.process_task_id as string);
      return { entry, ...about, subtask };
    });
  });
  const placeOf = ({ entry }: WorkLogEntry) => entry.timelineSequence ?? 0;
  const isOrdered = entries.every((one) => Number.isInteger(placeOf(one)) && placeOf(one) > 0);
  return isOrdered ? entries.sort((one, other) => placeOf(one) - placeOf(other)) : entries;
}

/**
 * A single agent gets one group, and a member of a team one for each of its subtasks. Steps without a known subtask
 * are one group until another agent does something.
 */
function readBlocks(entries: WorkLogEntry[], isSingle: boolean, known: KnownItems): WorkLogBlock[] {
  let preparation: WorkLogBlock | undefined;
  const groups = new Map<string, WorkLogBlock>();
  let latest: WorkLogBlock | undefined;
  for (const source of entries) {
    const { entry, agentId } = source;
    // Shown with the call that it ends.
    if (entry.step === 'deactivate_toolkit') continue;
    let items = known.get(entry);
    if (!items) {
      items = readItems(source);
      known.set(entry, items);
    }
    if (items.length === 0 && entry.step !== 'activate_agent') continue;
    if (isPreparationEntry(entry)) {
      preparation ??= newPreparation(isSingle);
      preparation.items.push(...items);
      continue;
    }
    const subtask = isSingle ? undefined : source.subtask;
    if (isSingle || subtask || latest?.agentId !== agentId) {
      const id = `group-${agentId}-${subtask?.id ?? (isSingle ? 'all' : `turn${groups.size}`)}`;
      latest = groups.get(id) ?? newGroup(id, source, subtask);
      groups.set(id, latest);
    }
    latest.items.push(...items);
  }
  // Without a subtask that tells, only what was done last can still be going on.
  const last = latest ?? preparation;
  if (last && !last.subtaskId) last.status = 'running';
  return preparation ? [preparation, ...groups.values()] : [...groups.values()];
}

function newPreparation(isSingle: boolean): WorkLogBlock {
  return {
    kind: 'preparation',
    id: 'b-prep',
    agentId: '__prep__',
    agentType: '__prep__',
    agentName: translate(isSingle ? 'chat.preparing-agent' : 'chat.preparing-agents'),
    items: [],
    status: 'done',
  };
}

function newGroup(
  id: string,
  { agentId, agentType, agentName }: WorkLogEntry,
  subtask: Subtask | undefined,
): WorkLogBlock {
  const state = subtask && stateOfSubtask(subtask);
  return {
    kind: 'agent-group',
    id,
    agentId,
    agentType,
    agentName,
    items: [],
    status: state ? 'running' : 'done',
    subtaskId: subtask?.id,
    isWaiting: state === 'blocked',
  };
}

/** Merges consecutive calls of the same tool into one item. */
export function foldRepeatedToolCalls(items: WorkLogItem[]): (WorkLogItem | RepeatedToolItem)[] {
  const runs: WorkLogItem[][] = [];
  let lastKey: string | undefined;
  for (const item of items) {
    const key = item.kind === 'tool' && !item.humanInput ? item.foldKey : undefined;
    if (key && key === lastKey) runs.at(-1)?.push(item);
    else runs.push([item]);
    lastKey = key;
  }
  return runs.flatMap((run): (WorkLogItem | RepeatedToolItem)[] => {
    if (run.length === 1) return run;
    const calls = run.filter((item) => item.kind === 'tool');
    const [first] = calls;
    if (!first) return run;
    const { rowTitle } = first;
    const status = calls.some((call) => call.status === 'running') ? 'running' : 'done';
    const id = `repeated-tool:${first.id}`;
    return [{ kind: 'repeated-tool', id, rowTitle, calls, status }];
  });
}

export function summarizeWorkLogBlock({ agentName, items }: WorkLogBlock) {
  const count = items.filter(({ kind }) => kind === 'tool').length;
  return {
    label: agentName,
    detail: count > 0 ? translate('chat.registered-count', { count }) : undefined,
  };
}

export function summarizeAgentGroup(
  { agentName, status, isWaiting, items }: WorkLogBlock,
  taskRunning: boolean,
) {
  const tools = items.filter((item) => item.kind === 'tool');
  const done = taskRunning ? tools.filter((tool) => tool.status === 'done') : tools;
  const thinking = status === 'running' && !isWaiting ? translate('chat.thinking') : '';
  return {
    label: agentName,
    progress:
      tools.length > 0
        ? translate('chat.done-of-total', { done: done.length, total: tools.length })
        : thinking,
    activity: isWaiting ? translate('chat.status-waiting-for-user') : tools.at(-1)?.rowTitle,
  };
}
