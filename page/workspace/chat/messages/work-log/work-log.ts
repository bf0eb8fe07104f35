/*
 * Turns a task's agent logs into the blocks that the chat shows. The logs are flattened into one
 * list, read into a preparation block and turns, and grouped by agent; then the user's questions
 * are attached from the messages. The blocks are built anew on each call and changed in place
 * while they are being built. Folding repeated calls, settling a stopped task and summarizing are
 * separate steps that work on the finished blocks.
 */
import { toDisplayText } from '#page/run-engine/chat/step-text.ts';
import type {
  AgentLogEntry,
  ChatTask,
  InteractionRequest,
  TaskAgent,
} from '#page/run-engine/chat/task-types.ts';
import { builtInAgentName } from '../agent-look.ts';
import { attachHumanInputs } from './human-inputs.ts';
import {
  formatToolTitle,
  getToolFoldKey,
  getToolPairKey,
  isAskHumanTool,
  isNarrationText,
  isPreparationEntry,
} from './log-text.ts';

/**
 * A log entry together with its agent, as the flat list no longer shows whose log it came from.
 */
export interface WorkLogEntry {
  entry: AgentLogEntry;
  agentId: string;
  agentType: string;
  agentName: string;
}

export type WorkStatus = 'running' | 'done';

export interface ToolItem {
  kind: 'tool';
  id: string;
  rowTitle: string;
  toolkitName: string;
  method: string;
  /**
   * Input and output as one text, joined by a blank line once the call has ended.
   */
  detail: string;
  input: string;
  output: string;
  status: WorkStatus;
  /** The question that this call put to the user. */
  humanInput?: HumanInputItem;
}

export interface MessageItem {
  kind: 'message';
  id: string;
  text: string;
  source: 'reasoning' | 'notice' | 'toolkit_message';
  /**
   * True for a narration whose call hasn't ended yet. Messages of the other sources start with
   * false.
   */
  running: boolean;
  /** Of the call that the text tells of. */
  pairKey?: string;
}

export interface HumanInputItem {
  kind: 'human-input';
  id: string;
  question: string;
  response?: string;
  interaction?: InteractionRequest;
}

export interface RepeatedToolItem {
  kind: 'repeated-tool';
  id: string;
  rowTitle: string;
  toolkitName: string;
  method: string;
  /**
   * The calls in their order in the log, at least two of them.
   */
  calls: ToolItem[];
  status: WorkStatus;
}

export type WorkLogItem = ToolItem | MessageItem | HumanInputItem;

interface Block {
  id: string;
  agentId: string;
  agentType: string;
  agentName: string;
  items: WorkLogItem[];
  status: WorkStatus;
}
export interface PreparationBlock extends Block {
  kind: 'preparation';
}
/** One turn of an agent. */
export interface ActionBlock extends Block {
  kind: 'action';
}
/** Turns of an agent that are shown as one. */
export interface AgentGroup extends Block {
  kind: 'agent-group';
  /**
   * Both counts are taken after all turns of the group are merged, and cover tool items but not
   * messages.
   */
  doneToolCount: number;
  totalToolCount: number;
}
export type ShownBlock = PreparationBlock | AgentGroup;

/** What the agents of a task did, in the order in which they did it. */
export function buildAgentWorkLog({
  taskAssigning,
  sessionMode,
  messages,
}: Pick<ChatTask, 'taskAssigning' | 'sessionMode' | 'messages'>): ShownBlock[] {
  const isSingle = sessionMode === 'single-agent';
  // Questions are attached last, to the groups that are shown and not to the single turns.
  const blocks = buildWorkLogBlocks(flattenAgentLogs(taskAssigning), isSingle);
  return attachHumanInputs(groupWorkLogBlocks(blocks, isSingle), messages);
}

/** In the order of the run when every entry tells its place in it, else agent after agent. */
export function flattenAgentLogs(agents: TaskAgent[] = []): WorkLogEntry[] {
  const entries = agents.flatMap(({ agent_id, type, name, log }) =>
    log.map((entry) => ({
      entry,
      agentId: agent_id,
      agentType: type,
      agentName: builtInAgentName(type) ?? name,
    })),
  );
  // A missing place becomes 0, which the check below rejects.
  const placeOf = ({ entry }: WorkLogEntry) => entry.timelineSequence ?? 0;
  // One entry without a positive whole number is enough to keep the order agent by agent, since a
  // partly numbered list can't be sorted in a meaningful way.
  const isOrdered = entries.every((one) => Number.isInteger(placeOf(one)) && placeOf(one) > 0);
  // If A has places 1 and 3 and B has 2, the result is A, B, A. The sort is in place but touches
  // just the list made above, not the agents' logs.
  return isOrdered ? entries.sort((one, other) => placeOf(one) - placeOf(other)) : entries;
}

/**
 * Goes through the entries once, in order. Item ids come from the position in the list, so the
 * same log gives the same ids each time, and entries added at the end don't change earlier ones.
 */
export function buildWorkLogBlocks(
  entries: WorkLogEntry[],
  isSingle: boolean,
): (PreparationBlock | ActionBlock)[] {
  const actions: ActionBlock[] = [];
  let preparation: PreparationBlock | undefined;
  let current: ActionBlock | undefined;

  function begin({ agentId, agentType, agentName }: WorkLogEntry): ActionBlock {
    // The preparation block counts as a place: as the second action after a preparation, agent "x"
    // gets "b-2-x".
    const id = `b-${actions.length + (preparation ? 1 : 0)}-${agentId}`;
    current = { kind: 'action', id, agentId, agentType, agentName, items: [], status: 'running' };
    actions.push(current);
    return current;
  }
  // Continues the open block if it is the same agent's, else begins one. An agent that returns
  // after another therefore gets a second block.
  const blockOf = (source: WorkLogEntry) =>
    current?.agentId === source.agentId ? current : begin(source);

  entries.forEach((source, index) => {
    const { step, data } = source.entry;
    const call = readCall(data);
    const say = (block: ActionBlock, text: string, message: Omit<MessageItem, 'kind' | 'text'>) =>
      text && block.items.push({ kind: 'message', text, ...message });

    // Setting up tools goes to one shared block, whichever agent it is for, so the row title has
    // to name the agent.
    if (isPreparationEntry(source.entry)) {
      preparation ??= newPreparation(isSingle);
      if (step === 'activate_toolkit') {
        const rowTitle = `${source.agentName} · ${call.toolkit}`;
        preparation.items.push(newToolItem(`t-prep-${index}`, rowTitle, call));
      } else {
        finishCall([preparation], call);
      }
      return;
    }

    switch (step) {
      // An activation begins a new turn even right after another turn of the same agent; grouping
      // joins them later.
      case 'activate_agent':
        say(begin(source), call.text, { id: `m-${index}`, source: 'reasoning', running: false });
        return;
      case 'deactivate_agent': {
        // Turns of different agents can overlap, so this looks for the agent's own latest turn
        // instead of taking the last block.
        const turn = actions.findLast(({ agentId }) => agentId === source.agentId);
        if (turn) turn.status = 'done';
        return;
      }
      case 'notice': {
        const text = noticeText(data);
        if (text) {
          say(blockOf(source), text, { id: `m-${index}`, source: 'notice', running: false });
        }
        return;
      }
      case 'activate_toolkit': {
        const isNotice = call.toolkit.toLowerCase() === 'notice';
        // Returns before the block is looked up, so a call with nothing to show doesn't leave an
        // empty turn behind.
        if (!call.text && (isNotice || !call.method)) return;
        const block = blockOf(source);
        if (isNotice) {
          say(block, call.text, { id: `m-${index}`, source: 'notice', running: false });
          return;
        }
        // The message comes before the tool item, so the explanation stands above the call. The
        // pair key is what the end of the call finds it by.
        if (!call.isAskHuman && isNarrationText(call.text)) {
          say(block, call.text, {
            id: `m-${index}-narr`,
            source: 'toolkit_message',
            running: true,
            pairKey: getToolPairKey(call.toolkit, call.method),
          });
        }
        const rowTitle = formatToolTitle(call.toolkit, call.method);
        block.items.push(newToolItem(`t-${index}`, rowTitle, call));
        return;
      }
      case 'deactivate_toolkit': {
        const own = actions.filter(({ agentId }) => agentId === source.agentId);
        // The narration is sought in the block where the call was found, and not at all if no
        // running call matched.
        const told = finishCall(own, call)?.items.findLast(
          (item): item is MessageItem =>
            item.kind === 'message' &&
            item.running &&
            item.pairKey === getToolPairKey(call.toolkit, call.method),
        );
        if (told) told.running = false;
      }
    }
  });

  const blocks = preparation ? [preparation, ...actions] : actions;
  // Whatever the log says, work that others have followed counts as done. The last block keeps its
  // status, so it is done only if its agent was deactivated.
  for (const block of blocks.slice(0, -1)) block.status = 'done';
  return blocks;
}

interface Call {
  toolkit: string;
  method: string;
  text: string;
  isAskHuman: boolean;
}

/**
 * Trims all three texts, so blank ones count as empty. The fallback name also applies to the end
 * of a call, which keeps both ends matching.
 */
function readCall({ toolkit_name, method_name, message }: AgentLogEntry['data']): Call {
  const toolkit = toDisplayText(toolkit_name).trim() || 'Tool';
  const method = toDisplayText(method_name).trim();
  const isAskHuman = isAskHumanTool(toolkit, method);
  return { toolkit, method, text: toDisplayText(message).trim(), isAskHuman };
}

function newPreparation(isSingle: boolean): PreparationBlock {
  return {
    kind: 'preparation',
    id: 'b-prep',
    agentId: '__prep__',
    agentType: '__prep__',
    agentName: isSingle ? 'Preparing agent' : 'Preparing agents',
    items: [],
    status: 'running',
  };
}

function newToolItem(id: string, rowTitle: string, call: Call): ToolItem {
  // The text of such a call is kept out of the row itself.
  const input = call.isAskHuman ? '' : call.text;
  return {
    kind: 'tool',
    id,
    rowTitle,
    toolkitName: call.toolkit,
    method: call.method,
    detail: input,
    input,
    output: '',
    status: 'running',
  };
}

/** Ends the latest such call that still runs. Gives the block that it is in. */
function finishCall(blocks: Block[], call: Call): Block | undefined {
  // From the latest block to the earliest, on a reversed copy so that the caller's order stays.
  for (const block of blocks.toReversed()) {
    // No call id is compared, so of two running calls of one tool the later one is finished first.
    const item = block.items.findLast(
      (one): one is ToolItem =>
        one.kind === 'tool' &&
        one.status === 'running' &&
        one.toolkitName === call.toolkit &&
        one.method === call.method,
    );
    if (!item) continue;
    item.status = 'done';
    // What ends a question to the user isn't copied into the row as output.
    if (!call.isAskHuman) {
      item.output = joinParagraphs(item.output, call.text);
      item.detail = joinParagraphs(item.detail, call.text);
    }
    return block;
  }
  return undefined;
}

/**
 * ("", "ok") gives "ok", without a leading blank line.
 */
function joinParagraphs(...parts: string[]): string {
  return parts.filter(Boolean).join('\n\n').trim();
}

/**
 * Newer or older field names are tried in turn until one is neither null nor undefined. An empty
 * string ends that search, and the part is then left out.
 */
function noticeText(data: AgentLogEntry['data']): string {
  const title = toDisplayText(data.title ?? data.message_title).trim();
  const body = toDisplayText(data.notice ?? data.message_description ?? data.message).trim();
  return [title, body].filter(Boolean).join(' · ');
}

/** An agent that works alone has one group; in a workforce each turn between others is one. */
function groupWorkLogBlocks(
  blocks: (PreparationBlock | ActionBlock)[],
  isSingle: boolean,
): ShownBlock[] {
  const groups: AgentGroup[] = [];
  for (const block of blocks) {
    if (block.kind === 'preparation') continue;
    // Alone, an agent's turns are joined wherever they stand. Otherwise only neighbours are: turns
    // A, A, B, A become the groups A, B, A.
    const candidate = isSingle
      ? groups.find(({ agentId }) => agentId === block.agentId)
      : groups.at(-1);
    if (candidate?.agentId === block.agentId) {
      candidate.items.push(...block.items);
      // One running turn makes the whole group run; a finished one doesn't reset it.
      if (block.status === 'running') candidate.status = 'running';
      continue;
    }
    // The items are copied into a new array, because later turns are pushed to it and would
    // otherwise end up in the first turn's block too.
    groups.push({
      ...block,
      kind: 'agent-group',
      id: `group-${isSingle ? block.agentId : block.id}`,
      items: [...block.items],
      doneToolCount: 0,
      totalToolCount: 0,
    });
  }
  // Counting has to wait until here, as a group can still gain items during the loop above.
  for (const group of groups) {
    const tools = group.items.filter((item) => item.kind === 'tool');
    group.totalToolCount = tools.length;
    group.doneToolCount = tools.filter(({ status }) => status === 'done').length;
  }
  // The loop skipped this block; it goes back in front of the groups.
  const preparation = blocks.find((block) => block.kind === 'preparation');
  return preparation ? [preparation, ...groups] : groups;
}

/** Calls of one tool in a row become one item. */
export function foldRepeatedToolCalls(items: WorkLogItem[]): (WorkLogItem | RepeatedToolItem)[] {
  const runs: { key?: string; items: WorkLogItem[] }[] = [];
  for (const item of items) {
    // Messages and calls with a question have no key, so they stand alone and also break a run.
    // Questions must be attached before folding for this to work.
    const key =
      item.kind === 'tool' && !item.humanInput
        ? getToolFoldKey(item.toolkitName, item.method)
        : undefined;
    const last = runs.at(-1);
    // The calls x, x, a message and x give three runs, and the last x isn't joined with the first
    // two.
    if (key && last?.key === key) last.items.push(item);
    else runs.push({ key, items: [item] });
  }
  return runs.flatMap(({ items: run }): (WorkLogItem | RepeatedToolItem)[] => {
    const calls = run.filter((item) => item.kind === 'tool');
    const [first] = calls;
    // A run of one is returned as it is. Longer runs consist of tool items, as nothing else has a
    // key.
    if (!first || calls.length < 2) return run;
    const { rowTitle, toolkitName, method } = first;
    const status = calls.some((call) => call.status === 'running') ? 'running' : 'done';
    // Named after the first call, so the id stays the same while more calls join the run.
    const id = `repeated-tool:${first.id}`;
    return [{ kind: 'repeated-tool', id, rowTitle, toolkitName, method, calls, status }];
  });
}

/** Of a task that doesn't run, nothing is at work, whatever the last step said. */
export function settleWorkLog(blocks: ShownBlock[]): ShownBlock[] {
  // Returns copies and leaves the given blocks alone, so the same log can be shown as running
  // again.
  return blocks.map((block) => ({
    ...block,
    status: 'done',
    items: block.items.map((item): WorkLogItem => {
      if (item.kind === 'tool') return { ...item, status: 'done' };
      // Questions to the user have no running state and are passed on unchanged.
      return item.kind === 'message' ? { ...item, running: false } : item;
    }),
    ...(block.kind === 'agent-group' && { doneToolCount: block.totalToolCount }),
  }));
}

/**
 * Three tool items give "3 Registered", finished or not; with none there is no detail.
 */
export function summarizeWorkLogBlock({ agentName, items }: PreparationBlock) {
  const count = items.filter(({ kind }) => kind === 'tool').length;
  return { label: agentName, detail: count > 0 ? `${count} Registered` : undefined };
}

export function summarizeAgentGroup(group: AgentGroup) {
  const { agentName, status, doneToolCount, totalToolCount, items } = group;
  // Stands in for the count while a running group has no tool call yet. A finished group without
  // calls shows an empty text.
  const thinking = status === 'running' ? 'Thinking…' : '';
  const lastTool = items.findLast((item) => item.kind === 'tool');
  return {
    label: agentName,
    progress: totalToolCount > 0 ? `${doneToolCount}/${totalToolCount} done` : thinking,
    latestTool: lastTool && formatToolTitle(lastTool.toolkitName, lastTool.method),
  };
}
