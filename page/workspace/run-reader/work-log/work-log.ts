import { translate } from '#page/foundation/texts/translation.ts';
import { findAgentType } from '#page/kit/components/agent-catalogue.tsx';
import type { ChatTask, TaskAgent } from '#page/run-engine/chat/index.ts';
import { attachHumanInputs } from './human-inputs.ts';
import type {
  AgentGroup,
  PreparationBlock,
  RepeatedToolItem,
  ShownBlock,
  WorkLogEntry,
  WorkLogItem,
} from './log-records.ts';
import { formatToolTitle } from './log-text.ts';
import { StepReader } from './step-reader.ts';

/** What the agents of a task did, in chronological order. Reusing a reader avoids starting over. */
export function buildAgentWorkLog(
  {
    taskAssigning,
    sessionMode,
    messages,
  }: Pick<ChatTask, 'taskAssigning' | 'sessionMode' | 'messages'>,
  reader = new StepReader(),
): ShownBlock[] {
  const isSingle = sessionMode === 'single-agent';
  const blocks = reader.read(flattenAgentLogs(taskAssigning), isSingle);
  return attachHumanInputs(blocks, messages);
}

/** Sorted by position in the run if every entry has one; otherwise agent by agent. */
export function flattenAgentLogs(agents: TaskAgent[] = []): WorkLogEntry[] {
  const entries = agents.flatMap(({ agent_id: agentId, type: agentType, name, log }) => {
    const agentName = findAgentType(agentType)?.name ?? name;
    return log.map((entry) => ({ entry, agentId, agentType, agentName }));
  });
  const placeOf = ({ entry }: WorkLogEntry) => entry.timelineSequence ?? 0;
  const isOrdered = entries.every((one) => Number.isInteger(placeOf(one)) && placeOf(one) > 0);
  return isOrdered ? entries.sort((one, other) => placeOf(one) - placeOf(other)) : entries;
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
    const { rowTitle, toolkitName, method } = first;
    const status = calls.some((call) => call.status === 'running') ? 'running' : 'done';
    const id = `repeated-tool:${first.id}`;
    return [{ kind: 'repeated-tool', id, rowTitle, toolkitName, method, calls, status }];
  });
}

/** If a task isn't running, nothing in its log is either, whatever the last step said. */
export function settleWorkLog(blocks: ShownBlock[]): ShownBlock[] {
  return blocks.map((block) => ({
    ...block,
    status: 'done',
    items: block.items.map((item): WorkLogItem => {
      if (item.kind === 'tool' && item.status !== 'done') return { ...item, status: 'done' };
      return item.kind === 'message' && item.running ? { ...item, running: false } : item;
    }),
    ...(block.kind === 'agent-group' && { doneToolCount: block.totalToolCount }),
  }));
}

export function summarizeWorkLogBlock({ agentName, items }: PreparationBlock) {
  const count = items.filter(({ kind }) => kind === 'tool').length;
  return {
    label: agentName,
    detail: count > 0 ? translate('chat.registered-count', { count }) : undefined,
  };
}

export function summarizeAgentGroup(group: AgentGroup) {
  const { agentName, status, doneToolCount, totalToolCount, items } = group;
  const thinking = status === 'running' ? translate('chat.thinking') : '';
  const lastTool = items.findLast((item) => item.kind === 'tool');
  return {
    label: agentName,
    progress:
      totalToolCount > 0
        ? translate('chat.done-of-total', { done: doneToolCount, total: totalToolCount })
        : thinking,
    latestTool: lastTool && formatToolTitle(lastTool.toolkitName, lastTool.method),
  };
}
