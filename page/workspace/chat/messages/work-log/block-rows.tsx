/*
 * Draws the blocks of the work log as lines that unfold to their items: messages, tool calls,
 * merged calls and questions to the user. A row takes its title from a summary of its block or
 * from the agent's current activity, and hands its items to a list that picks a component by kind.
 * The memo comparisons look into groups, lists and merged calls, so that a rebuilt log doesn't
 * redraw what still consists of the same objects. Rows don't decide whether they are open: the
 * parent tells them, and they report a toggle with the block.
 */
import { AnimatePresence, motion } from 'motion/react';
import { memo, useMemo, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { shallow } from 'zustand/shallow';
import { AGENT_ICONS, type AgentType } from '#page/kit/components/agent-catalogue.tsx';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import { IconGlyph } from '#page/kit/components/icon-glyph.tsx';
import { LongList } from '#page/kit/long-list.tsx';
import {
  foldRepeatedToolCalls,
  type HumanInputItem,
  type RepeatedToolItem,
  summarizeAgentGroup,
  summarizeWorkLogBlock,
  type WorkLogBlock,
  type WorkLogItem,
} from '../../../run-reader/index.ts';
import { ShinyText } from '../cards/shiny-text.tsx';
import { useComingIntoView } from '../interactions/use-coming-into-view.ts';
import { FoldRow } from './fold-row.tsx';
import { HumanInputReceiptRow, InlineMessageRow } from './message-rows.tsx';
import { RepeatedToolDetailRow, ToolRow } from './tool-rows.tsx';

interface RowProps {
  taskId: string;
  taskRunning: boolean;
  open: boolean;
  onToggle(block: WorkLogBlock, isOpen: boolean): void;
  humanInputReadOnly: boolean;
}

interface AgentGroupRowProps extends RowProps {
  group: WorkLogBlock;
  isSingleAgent: boolean;
  /** What a single agent is currently doing. */
  singleAgentActiveForm: string;
}

/** The log is rebuilt with every step, but most of its groups stay the same. */
export const AgentGroupRow = memo(
  GroupRow,
  ({ group, ...last }, { group: next, ...others }) =>
    isSameGroup(group, next) && shallow(last, others),
);

/**
 * Compares one level deep, with the items by identity. An item that changes has to become a new
 * object: one changed in place would pass as the same and keep its old row.
 */
function isSameGroup({ items, ...fields }: WorkLogBlock, { items: others, ...next }: WorkLogBlock) {
  return shallow(fields, next) && shallow(items, others);
}

/**
 * What remains in human is the task id and the read-only flag, which the rows of questions need
 * further down.
 */
function GroupRow({
  group,
  taskRunning,
  open,
  onToggle,
  isSingleAgent,
  singleAgentActiveForm,
  ...human
}: AgentGroupRowProps) {
  const { t } = useTranslation();
  // Both have to be running: a group left at 'running' in a paused task doesn't shimmer.
  const isLive = taskRunning && group.status === 'running';
  const items = useMemo(() => foldRepeatedToolCalls(group.items), [group.items]);
  // An empty active line falls back to a translated text, so the row has a title before the agent
  // reports an activity.
  const title =
    isSingleAgent && group.agentType === 'single_agent' ? (
      <ActiveLine text={singleAgentActiveForm || t('chat.zarno-agent')} isLive={isLive} />
    ) : (
      <GroupTitle group={group} taskRunning={taskRunning} />
    );
  return (
    <FoldRow
      open={open}
      onToggle={() => onToggle(group, !open)}
      title={
        <>
          <IconGlyph
            icon={
              AGENT_ICONS[isSingleAgent ? 'single_agent' : (group.agentType as AgentType)] ??
              AGENT_ICONS.single_agent
            }
            className="text-ds-ink-muted-default"
          />
          {title}
        </>
      }
    >
      <div className="ms-[7px] border-ds-hairline-subtle-default border-s ps-4">
        <LongList items={items} textOf={itemText}>
          {(part) => <ItemRows items={part} isLive={isLive} {...human} />}
        </LongList>
        {items.length === 0 && isLive && (
          <p className="py-1 text-ds-ink-subtle-default text-ds-text-base italic">
            {t('chat.waiting-for-tool-calls')}
          </p>
        )}
      </div>
    </FoldRow>
  );
}

function GroupTitle({ group, taskRunning }: Pick<AgentGroupRowProps, 'group' | 'taskRunning'>) {
  const { label, progress, activity } = summarizeAgentGroup(group, taskRunning);
  const isLive = taskRunning && group.status === 'running';
  // Progress and activity may be missing, and then their brackets and dot are left out too.
  const parts = (
    <>
      <span className={joinClassNames('truncate', !isLive && 'text-ds-ink-muted-default')}>
        {label}
      </span>{' '}
      {progress && <span className="shrink-0">({progress})</span>}{' '}
      {activity && <span className="shrink-[999] truncate">· {activity}</span>}
    </>
  );
  // In a narrow column, the activity gives way first, then the name.
  const className = 'flex min-w-0 gap-1';
  if (isLive) return <ShinyText text={parts} speed={2.5} className={className} />;
  return <span className={joinClassNames(className, 'text-ds-ink-subtle-default')}>{parts}</span>;
}

/**
 * The duration is in seconds and applies to each direction: the old line leaves in 0.24 before the
 * new one enters in 0.24, so a change takes about half a second.
 */
const LINE_TRANSITION = { duration: 0.24, ease: [0.32, 0.72, 0, 1] as const };

/**
 * The text is also the key, so a new text is a new element and AnimatePresence can play the exit
 * of the old one. The line that is there at first appears without moving, because initial is
 * false.
 */
function ActiveLine({ text, isLive }: { text: string; isLive: boolean }) {
  return (
    <AnimatePresence mode="wait" initial={false}>
      <motion.span
        key={text}
        dir="auto"
        initial={{ opacity: 0, y: 5 }}
        animate={{ opacity: 1, y: 0 }}
        exit={{ opacity: 0, y: -5 }}
        transition={LINE_TRANSITION}
        className="wrap-anywhere min-w-0 text-ds-ink-muted-default"
      >
        {isLive ? <ShinyText text={text} speed={2.5} /> : text}
      </motion.span>
    </AnimatePresence>
  );
}

/** Shows how the agents were prepared. */
export function AgentBlockRow({
  block,
  taskRunning,
  open,
  onToggle,
  ...human
}: RowProps & { block: WorkLogBlock }) {
  const isLive = taskRunning && block.status === 'running';
  // The detail may be missing. The live title then drops it before joining, so that no separator
  // trails the label.
  const { label, detail } = summarizeWorkLogBlock(block);
  return (
    <FoldRow
      open={open}
      onToggle={() => onToggle(block, !open)}
      title={
        isLive ? (
          <ShinyText text={[label, detail].filter(Boolean).join(' · ')} speed={2.5} />
        ) : (
          <span className="min-w-0 truncate text-ds-ink-subtle-default">
            <span className="text-ds-ink-muted-default">{label}</span>
            {detail && ` · ${detail}`}
          </span>
        )
      }
    >
      <div className="ms-[7px] border-ds-hairline-subtle-default border-s ps-4">
        <ItemRows items={block.items} isLive={isLive} {...human} />
      </div>
    </FoldRow>
  );
}

type ShownItem = WorkLogItem | RepeatedToolItem;

/**
 * Single and merged tool calls share the last case, as both carry a rowTitle.
 */
function itemText(item: ShownItem): string {
  if (item.kind === 'message') return item.text;
  return item.kind === 'human-input' ? item.question : item.rowTitle;
}

interface ItemProps extends Pick<RowProps, 'taskId' | 'humanInputReadOnly'> {
  isLive: boolean;
}

/**
 * Compares the elements, so a new array with the same items doesn't redraw. The length has to be
 * checked too: when a fourth item joins three, every looks at the three old ones, finds them
 * equal, and the new row would not appear.
 */
const ItemRows = memo(
  function ItemRows({ items, ...shared }: ItemProps & { items: ShownItem[] }) {
    return items.map((item) => <ItemRow key={item.id} item={item} {...shared} />);
  },
  ({ items, ...last }, { items: next, ...others }) =>
    shallow(last, others) &&
    items.length === next.length &&
    items.every((item, index) => isSameItem(item, next[index])),
);

/** The composer shows the question, and the chat what the agent said before it. */
function AskingPlace() {
  const place = useRef<HTMLDivElement>(null);
  useComingIntoView(place, true);
  // Leaves room for the button that stops the task.
  return <div ref={place} className="scroll-mb-14" />;
}

/** Merged calls are new objects each time, so compare what they consist of. */
function isSameItem(item: ShownItem, next: ShownItem | undefined): boolean {
  // Unless both are merged calls, just the very same object counts as equal, which also covers two
  // different kinds.
  if (item.kind !== 'repeated-tool' || next?.kind !== 'repeated-tool') return item === next;
  // Two merged lines are the same if they hold the same call objects in the same order; a third
  // call added to two makes them differ.
  return shallow(item.calls, next.calls);
}

const ItemRow = memo(function ItemRow(props: ItemProps & { item: ShownItem }) {
  const { taskId, item, isLive, humanInputReadOnly } = props;
  // Serves a question that stands alone as well as one attached to a tool call.
  const receipt = (input: HumanInputItem) => (
    <HumanInputReceiptRow taskId={taskId} item={input} readOnly={humanInputReadOnly} />
  );
  // There is no default, so a new kind of item needs a case here to be drawn.
  switch (item.kind) {
    case 'message':
      return (
        <InlineMessageRow text={item.text} source={item.source} running={item.running && isLive} />
      );
    case 'human-input':
      return receipt(item);
    case 'repeated-tool':
      return <RepeatedToolDetailRow item={item} active={isLive} />;
    // The marker exists just while the asking call runs in a live block, so it is mounted, and can
    // come into view, when the question comes up.
    case 'tool':
      return (
        <>
          <ToolRow
            item={item}
            isLive={isLive}
            humanInputReceipt={item.humanInput && receipt(item.humanInput)}
          />
          {isLive && item.isQuestion && item.status === 'running' && <AskingPlace />}
        </>
      );
  }
});
