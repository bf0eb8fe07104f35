/*
 * Builds the blocks of the work log step by step and keeps its state between reads, so that a
 * longer log costs only its new steps. Each new step is assigned to a call; the first event of a
 * call places items in a block, and later events rebuild those items where they stand. The stored
 * blocks are working state: every read returns copies with status and tool counts worked out
 * afresh. Steps must be read in log order, since the turns and the latest group depend on it.
 */
import { translate } from '#page/foundation/texts/translation.ts';
import { type AgentLogEntry, isAskHumanTool, toDisplayText } from '#page/run-engine/chat/index.ts';
import { type CallEvents, type PairSign, ToolCalls } from '../pair-tool-calls.ts';
import { trimBlankLines } from '../trim-blank-lines.ts';
import type {
  AgentGroup,
  MessageItem,
  PreparationBlock,
  ShownBlock,
  WorkLogEntry,
  WorkLogItem,
} from './log-records.ts';
import {
  formatToolTitle,
  getToolFoldKey,
  isNarrationText,
  isPreparationEntry,
} from './log-text.ts';

/** Where the items of a call are. */
interface Place {
  id: number;
  items: WorkLogItem[];
  /**
   * Index of the call's first item. It stays valid because items are only appended or replaced by
   * equally many.
   */
  start: number;
}

/**
 * Turns the agents' steps into blocks. A single agent gets one group; in a workforce, each uninterrupted turn is
 * a group. Continues where it left off if the log has only grown.
 */
export class StepReader {
  private entries: WorkLogEntry[] = [];
  private isSingle = false;
  private calls = new ToolCalls<WorkLogEntry>('newest');
  private places = new Map<CallEvents<WorkLogEntry>, Place>();
  private preparation: PreparationBlock | undefined;
  private groups: AgentGroup[] = [];
  private latest: AgentGroup | undefined;

  /** Items about which nothing is new stay the same objects. */
  read(entries: WorkLogEntry[], isSingle: boolean): ShownBlock[] {
    // A changed mode or a changed earlier step would invalidate ids and groups, so the fields of a
    // fresh reader are copied over this one. Its entries are empty, which makes the loop below
    // read the whole log again.
    if (isSingle !== this.isSingle || !isContinuedBy(this.entries, entries)) {
      // Starts over.
      Object.assign(this, new StepReader(), { isSingle });
    }
    // With five steps known and eight given, only the last three are read.
    for (const source of entries.slice(this.entries.length)) this.readStep(source);
    this.entries = entries;

    // A preparation counts as the last activity only until a group exists, because blockOf doesn't
    // make it the latest.
    const { preparation, groups } = this;
    // Only what was done last can still be going on.
    const last = this.latest ?? preparation;
    // The copied items array shields what was returned earlier from later pushes and splices,
    // while the items themselves are shared. Blocks are compared by identity, so this must be
    // given the stored block and not a copy.
    const shown = <Block extends ShownBlock>(block: Block): Block => ({
      ...block,
      items: [...block.items],
      status: block === last ? 'running' : 'done',
    });
    const shownGroups = groups.map((group): AgentGroup => {
      const tools = group.items.filter((item) => item.kind === 'tool');
      const doneToolCount = tools.filter(({ status }) => status === 'done').length;
      return { ...shown(group), doneToolCount, totalToolCount: tools.length };
    });
    return preparation ? [shown(preparation), ...shownGroups] : shownGroups;
  }

  private readStep(source: WorkLogEntry): void {
    // Places are looked up by object identity, so the later events of a call must come back in the
    // same object as its first.
    const steps = this.calls.add(source, readSign(source));
    const known = this.places.get(steps);
    // Steps that get no place use up no number, so the ids stay consecutive and a call keeps its
    // own when it is updated.
    const id = known?.id ?? this.places.size;
    const shown = readItems(steps, id);
    if (known) {
      // What is shown depends on the call's first event, and later ones change only its state and
      // output. The count is therefore the same as before, and the splice can't touch neighbouring
      // items. Returning here also means that a late end doesn't make its group the latest again.
      known.items.splice(known.start, shown.length, ...shown);
      return;
    }
    // An agent's activation without text still goes on, because it opens the agent's group or
    // makes it the latest.
    if (shown.length === 0 && source.entry.step !== 'activate_agent') return;
    const { items } = this.blockOf(source);
    this.places.set(steps, { id, items, start: items.length });
    items.push(...shown);
  }

  private blockOf(source: WorkLogEntry): ShownBlock {
    const { groups, isSingle } = this;
    if (isPreparationEntry(source.entry)) {
      this.preparation ??= newPreparation(isSingle);
      return this.preparation;
    }
    const { agentId } = source;
    // In a workforce only the last group can be continued: turns of agents a, b, a give group-0-a,
    // group-1-b and group-2-a. A single agent's steps find their group again wherever it is, so
    // its id needs no turn.
    const known = isSingle ? groups.find((group) => group.agentId === agentId) : groups.at(-1);
    if (known?.agentId === agentId) {
      this.latest = known;
      return known;
    }
    this.latest = newGroup(source, isSingle ? '' : `${groups.length}-`);
    groups.push(this.latest);
    return this.latest;
  }
}

function isContinuedBy(known: WorkLogEntry[], entries: WorkLogEntry[]): boolean {
  // Entries are compared by identity, so one that was altered in place goes unnoticed. A shorter
  // log fails too, as the missing entry is undefined.
  return known.every(({ entry, agentId, agentName }, index) => {
    const one = entries[index];
    return one?.entry === entry && one.agentId === agentId && one.agentName === agentName;
  });
}

function newPreparation(isSingle: boolean): PreparationBlock {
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

function newGroup({ agentId, agentType, agentName }: WorkLogEntry, turn: string): AgentGroup {
  return {
    kind: 'agent-group',
    id: `group-${turn}${agentId}`,
    agentId,
    agentType,
    agentName,
    items: [],
    status: 'done',
    doneToolCount: 0,
    totalToolCount: 0,
  };
}

/** Agents are prepared by one call for another. */
function readSign({ agentId, entry }: WorkLogEntry): string | PairSign | null {
  const { step, data } = entry;
  if (step !== 'activate_toolkit' && step !== 'deactivate_toolkit') return null;
  if (typeof data.tool_call_id === 'string') return data.tool_call_id;
  const { toolkit, method } = readNames(data);
  // The caller is left out for preparations, so that an end logged by another agent still matches
  // the begin. For other calls it keeps two agents using the same method apart.
  const caller = isPreparationEntry(entry) ? '' : agentId;
  return { kind: `${caller}:${toolkit}:${method}`, isBegin: step === 'activate_toolkit' };
}

function readItems(
  [{ entry, agentName }, ...ends]: CallEvents<WorkLogEntry>,
  id: number,
): WorkLogItem[] {
  const { step, data } = entry;
  const text = textOf(data);
  if (step === 'activate_agent') return say(text, 'reasoning', id);
  if (step === 'notice') return say(noticeText(data), 'notice', id);
  if (step !== 'activate_toolkit') return [];

  const { toolkit, method } = readNames(data);
  if (toolkit.toLowerCase() === 'notice') return say(text, 'notice', id);
  if (!text && !method) return [];
  const isPreparation = isPreparationEntry(entry);
  const isAskHuman = isAskHumanTool(toolkit, method);
  // Any later event of the call counts as its end. If there are several, their texts are joined
  // below with blank lines between them, and empty ones are dropped.
  const isRunning = ends.length === 0;
  const isNarrated = !isPreparation && !isAskHuman && isNarrationText(text);
  return [
    ...(isNarrated ? say(text, 'toolkit_message', id, isRunning) : []),
    {
      kind: 'tool',
      id: `t-${id}`,
      rowTitle: isPreparation ? `${agentName} · ${toolkit}` : formatToolTitle(toolkit, method),
      toolkitName: toolkit,
      method,
      foldKey: getToolFoldKey(toolkit, method),
      input: isAskHuman ? '' : text,
      output: isAskHuman ? '' : joinTexts('\n\n', ...ends.map((end) => textOf(end.entry.data))),
      status: isRunning ? 'running' : 'done',
    },
  ];
}

function say(
  text: string,
  source: MessageItem['source'],
  id: number,
  running = false,
): MessageItem[] {
  return text ? [{ kind: 'message', id: `m-${id}`, text, source, running }] : [];
}

function readNames({ toolkit_name, method_name }: AgentLogEntry['data']) {
  // The toolkit gets a translated fallback but the method may stay empty, which is why readItems
  // tests the method to drop calls that say nothing.
  return {
    toolkit: toDisplayText(toolkit_name).trim() || translate('chat.timeline-tool'),
    method: toDisplayText(method_name).trim(),
  };
}

function textOf({ message }: AgentLogEntry['data']): string {
  return trimBlankLines(toDisplayText(message));
}

function noticeText(data: AgentLogEntry['data']): string {
  const title = toDisplayText(data.title ?? data.message_title).trim();
  const body = toDisplayText(data.notice ?? data.message_description ?? data.message).trim();
  return joinTexts(' · ', title, body);
}

function joinTexts(separator: string, ...texts: string[]): string {
  return texts.filter(Boolean).join(separator);
}
