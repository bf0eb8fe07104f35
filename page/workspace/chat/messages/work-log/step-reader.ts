/*
 * Walks the agents' log entries in order and sorts them into one preparation block and a list of
 * action blocks, which live in the reader between calls. Every entry is first reduced to a call,
 * then either goes to the preparation block or adds to, finishes or begins an action block. A
 * start of a tool call pushes a running item, and the matching end looks that item up again and
 * replaces it by a finished copy. Since the position in the log goes into the item ids, the whole
 * log has to be passed to each read, not just the new part.
 */
import { translate } from '#page/foundation/texts/translation.ts';
import type { AgentLogEntry } from '#page/run-engine/chat/task/task-types.ts';
import { isAskHumanTool } from '#page/run-engine/chat/tool-names.ts';
import { toDisplayText } from '#page/run-engine/chat/transcript/folds/step-text.ts';
import type {
  ActionBlock,
  MessageItem,
  PreparationBlock,
  ToolItem,
  WorkLogEntry,
  WorkLogItem,
} from './log-records.ts';
import {
  formatToolTitle,
  getToolFoldKey,
  getToolPairKey,
  isNarrationText,
  isPreparationEntry,
} from './log-text.ts';

/**
 * Turns the agents' steps into blocks. Continues where it left off if the log has only grown.
 * Changed items are replaced rather than mutated, so that unchanged ones can be recognised.
 */
export class StepReader {
  private entries: WorkLogEntry[] = [];
  /**
   * Picks the name of the preparation block, so a change of it makes everything read so far stale.
   */
  private isSingle = false;
  private actions: ActionBlock[] = [];
  private preparation: PreparationBlock | undefined;

  /** The returned blocks belong to the reader and change with the next call. */
  read(entries: WorkLogEntry[], isSingle: boolean): (PreparationBlock | ActionBlock)[] {
    // What was kept is usable only while the known entries are still the beginning of the new
    // list. A shorter log, a replaced entry or a renamed agent makes the reader start from
    // nothing.
    if (isSingle !== this.isSingle || !isContinuedBy(this.entries, entries)) {
      this.entries = [];
      this.actions = [];
      this.preparation = undefined;
      this.isSingle = isSingle;
    }
    // With 3 entries known and 5 given, this reads the ones at 3 and 4. They get the same ids as
    // in a full read, because the index counts from the start of the log.
    for (let index = this.entries.length; index < entries.length; index++) {
      const source = entries[index];
      if (source) this.readEntry(source, index);
    }
    // Kept by reference, so a longer log has to come as a new array. If the caller pushed to this
    // one, its length would already include the new entries and the loop would pass over them.
    this.entries = entries;

    const blocks = this.preparation ? [this.preparation, ...this.actions] : this.actions;
    // Only the last block can still be running.
    for (const block of blocks.slice(0, -1)) block.status = 'done';
    return blocks;
  }

  /**
   * The number in the id is the block's place, with the preparation block counted if there is one
   * by then: after a preparation and two actions the next id starts with "b-3-".
   */
  private beginBlock({ agentId, agentType, agentName }: WorkLogEntry): ActionBlock {
    const id = `b-${this.actions.length + (this.preparation ? 1 : 0)}-${agentId}`;
    const block: ActionBlock = {
      kind: 'action',
      id,
      agentId,
      agentType,
      agentName,
      items: [],
      status: 'running',
    };
    this.actions.push(block);
    return block;
  }

  /**
   * Looks at the last block alone, so steps from A, B and A again give three blocks, and the order
   * in time is kept.
   */
  private blockOf(source: WorkLogEntry): ActionBlock {
    const current = this.actions.at(-1);
    return current?.agentId === source.agentId ? current : this.beginBlock(source);
  }

  private readEntry(source: WorkLogEntry, index: number): void {
    const { step, data } = source.entry;
    const call = readCall(data);
    // An empty text adds no message.
    const addMessage = (
      block: ActionBlock,
      text: string,
      message: Omit<MessageItem, 'kind' | 'text'>,
    ) => text && block.items.push({ kind: 'message', text, ...message });

    // Preparation entries end here and don't begin a turn for their agent. The block is made at
    // the first of them and used for all later ones.
    if (isPreparationEntry(source.entry)) {
      this.preparation ??= newPreparation(this.isSingle);
      const { preparation } = this;
      if (step === 'activate_toolkit') {
        const rowTitle = `${source.agentName} · ${call.toolkit}`;
        preparation.items.push(newToolItem(`t-prep-${index}`, rowTitle, call));
      } else {
        finishCall([preparation], call);
      }
      return;
    }

    switch (step) {
      // Begins a block even if the last one belongs to the same agent, so two activations in a row
      // are two turns.
      case 'activate_agent':
        addMessage(this.beginBlock(source), call.text, {
          id: `m-${index}`,
          source: 'reasoning',
          running: false,
        });
        return;
      case 'deactivate_agent': {
        // Other agents may have begun blocks since, so the agent's latest turn needn't be the last
        // block.
        const turn = this.actions.findLast(({ agentId }) => agentId === source.agentId);
        if (turn) turn.status = 'done';
        return;
      }
      case 'notice': {
        const text = noticeText(data);
        if (text) {
          addMessage(this.blockOf(source), text, {
            id: `m-${index}`,
            source: 'notice',
            running: false,
          });
        }
        return;
      }
      case 'activate_toolkit': {
        const isNotice = call.toolkit.toLowerCase() === 'notice';
        // Without a text a notice has nothing to show, and a call without a method hardly more, so
        // neither gets a block begun for it.
        if (!call.text && (isNotice || !call.method)) return;
        const block = this.blockOf(source);
        if (isNotice) {
          addMessage(block, call.text, { id: `m-${index}`, source: 'notice', running: false });
          return;
        }
        // The narration is pushed before the tool item and so stands above its row. It counts as
        // running until the end of a call with the same pair key is read.
        if (!call.isAskHuman && isNarrationText(call.text)) {
          addMessage(block, call.text, {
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
        // Searches all turns of the agent, since a call can end after another agent's steps have
        // begun a new block.
        const own = this.actions.filter(({ agentId }) => agentId === source.agentId);
        const block = finishCall(own, call);
        const pairKey = getToolPairKey(call.toolkit, call.method);
        const isNarration = (item: WorkLogItem): item is MessageItem =>
          item.kind === 'message' && item.running && item.pairKey === pairKey;
        if (block) changeLast(block.items, isNarration, () => ({ running: false }));
      }
    }
  }
}

/**
 * Compares entries by identity, so an entry that was copied counts as changed even with equal
 * content. An empty known list is continued by anything.
 */
function isContinuedBy(known: WorkLogEntry[], entries: WorkLogEntry[]): boolean {
  return known.every(({ entry, agentId, agentName }, index) => {
    const one = entries[index];
    return one?.entry === entry && one.agentId === agentId && one.agentName === agentName;
  });
}

interface Call {
  toolkit: string;
  method: string;
  text: string;
  isAskHuman: boolean;
}

/**
 * Start and end of a call both pass through here, so a missing toolkit name gets the same
 * substitute in both and they can still be matched.
 */
function readCall({ toolkit_name, method_name, message }: AgentLogEntry['data']): Call {
  const toolkit = toDisplayText(toolkit_name).trim() || translate('chat.timeline-tool');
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
    agentName: translate(isSingle ? 'chat.preparing-agent' : 'chat.preparing-agents'),
    items: [],
    status: 'running',
  };
}

/**
 * The text of a call that asks the user is left out of the row's input and detail.
 */
function newToolItem(id: string, rowTitle: string, call: Call): ToolItem {
  const input = call.isAskHuman ? '' : call.text;
  return {
    kind: 'tool',
    id,
    rowTitle,
    toolkitName: call.toolkit,
    method: call.method,
    foldKey: getToolFoldKey(call.toolkit, call.method),
    detail: input,
    input,
    output: '',
    status: 'running',
  };
}

/** Finishes the latest matching call that is still running. Returns the block that contains it. */
function finishCall<Kind extends { items: WorkLogItem[] }>(
  blocks: Kind[],
  call: Call,
): Kind | undefined {
  // Calls are told apart by toolkit and method alone. If two calls of one tool run at once, the
  // first end that arrives finishes the later one.
  const matches = (item: WorkLogItem): item is ToolItem =>
    item.kind === 'tool' &&
    item.status === 'running' &&
    item.toolkitName === call.toolkit &&
    item.method === call.method;
  // The input stays as it was, while the detail collects both: "ls" and then "a.txt" become two
  // paragraphs.
  const finish = ({ output, detail }: ToolItem): Partial<ToolItem> => ({
    status: 'done',
    ...(!call.isAskHuman && {
      output: joinParagraphs(output, call.text),
      detail: joinParagraphs(detail, call.text),
    }),
  });
  // The search does the change as well. It goes from the last block backwards and stops at the
  // first where an item was replaced, so one end finishes at most one call.
  return blocks.findLast(({ items }) => changeLast(items, matches, finish));
}

/** Returns whether there was a matching item. */
function changeLast<Item extends WorkLogItem>(
  items: WorkLogItem[],
  matches: (item: WorkLogItem) => item is Item,
  change: (item: Item) => Partial<Item>,
): boolean {
  const index = items.findLastIndex(matches);
  const item = items[index];
  if (!item || !matches(item)) return false;
  // A new object in the same place: the order is kept, and a comparison by reference sees that
  // this item changed.
  items[index] = { ...item, ...change(item) };
  return true;
}

/**
 * Empty parts are dropped first, so an output that was empty doesn't leave a blank paragraph in
 * front.
 */
function joinParagraphs(...parts: string[]): string {
  return parts.filter(Boolean).join('\n\n').trim();
}

/**
 * A fallback field is used when the one before it is null or missing, not when it is an empty
 * string. "Build" and "finished" give "Build · finished"; with one of them empty the separator
 * goes too.
 */
function noticeText(data: AgentLogEntry['data']): string {
  const title = toDisplayText(data.title ?? data.message_title).trim();
  const body = toDisplayText(data.notice ?? data.message_description ?? data.message).trim();
  return [title, body].filter(Boolean).join(' · ');
}
