/*
 * Draws the tool calls of the work log as rows that unfold. A single call shows its provider,
 * input and output, and a run of calls shows a counted title with a list of single rows inside.
 * Both take their title from the same component, which animates while the work is live.
 */
import { memo, type ReactNode, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Badge } from '#page/kit/components/badge.tsx';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import { LongList } from '#page/kit/long-list.tsx';
import type { RepeatedToolItem, ToolItem } from '../../../run-reader/index.ts';
import { RequestResponseDetails } from '../cards/request-response-details.tsx';
import { ShinyText } from '../cards/shiny-text.tsx';
import { useDisclosure } from '../cards/use-disclosure.ts';
import { FoldRow } from './fold-row.tsx';

interface ToolRowProps {
  item: ToolItem;
  /**
   * Whether the surrounding log is still at work. A row shines only if this holds and its own item
   * is running.
   */
  isLive: boolean;
  /** The question that the call asked the user. */
  humanInputReceipt?: ReactNode;
}

/**
 * With memo, a row is drawn again when a prop gets a new reference or value. An item has to be
 * replaced to show a change; one altered in place could stay as it was on the screen.
 */
export const ToolRow = memo(function ToolRow({ item, isLive, humanInputReceipt }: ToolRowProps) {
  const { rowTitle, provider, input, output, humanInput } = item;
  // What the user was asked and has answered stays readable.
  const [isOpen, toggle] = useDisclosure(humanInput !== undefined);
  // Without any of these the row unfolds to nothing, which also leaves out the receipt.
  const hasDetails = provider || input || output || humanInput;
  return (
    <FoldRow
      open={isOpen}
      onToggle={toggle}
      isQuiet
      title={<RowTitle text={rowTitle} isLive={isLive && item.status === 'running'} />}
    >
      {hasDetails && (
        <div className="flex flex-col items-start gap-1.5 pt-1 pb-2">
          {provider && (
            <Badge
              variant="secondary"
              size="xs"
              className="bg-ds-neutral-default-default px-1.5 font-medium"
            >
              {provider}
            </Badge>
          )}
          <RequestResponseDetails input={input} output={output}>
            {humanInputReceipt}
          </RequestResponseDetails>
        </div>
      )}
    </FoldRow>
  );
});

/** Consecutive calls of one tool. */
export function RepeatedToolDetailRow(props: { item: RepeatedToolItem; active: boolean }) {
  const { item, active } = props;
  const { t } = useTranslation();
  // Starts closed, and the choice is lost when the row is unmounted.
  const [isOpen, setIsOpen] = useState(false);
  // The count is that of all calls in the run, finished or not.
  const text = t('chat.repeated-tool-events', { tool: item.rowTitle, count: item.calls.length });
  return (
    <FoldRow
      open={isOpen}
      onToggle={() => setIsOpen(!isOpen)}
      isQuiet
      title={<RowTitle text={text} isLive={active && item.status === 'running'} />}
    >
      <div className="ms-1 border-ds-hairline-subtle-default border-s ps-3">
        <LongList items={item.calls} textOf={({ rowTitle }) => rowTitle}>
          {(calls) => calls.map((call) => <ToolRow key={call.id} item={call} isLive={active} />)}
        </LongList>
      </div>
    </FoldRow>
  );
}

interface TitleProps {
  text: string;
  isLive: boolean;
  className?: string;
}

/**
 * The plain title takes its writing direction from its own text, so a title in a right-to-left
 * script is laid out properly within a left-to-right page.
 */
export function RowTitle({ text, isLive, className }: TitleProps) {
  return isLive ? (
    <ShinyText text={text} speed={2.5} className="min-w-0 truncate" />
  ) : (
    <span
      dir="auto"
      className={joinClassNames('min-w-0 truncate text-ds-ink-subtle-default', className)}
    >
      {text}
    </span>
  );
}
