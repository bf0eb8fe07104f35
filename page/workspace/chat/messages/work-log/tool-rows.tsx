import { memo, type ReactNode, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Badge } from '#page/kit/components/badge.tsx';
import { RequestResponseDetails } from '../cards/request-response-details.tsx';
import { ShinyText } from '../cards/shiny-text.tsx';
import { FoldRow } from './fold-row.tsx';
import { getSearchProviderLabel } from './log-text.ts';
import { LongList } from './long-list.tsx';
import type { RepeatedToolItem, ToolItem, WorkStatus } from './work-log.ts';

interface ToolDetailRowProps {
  rowTitle: string;
  providerLabel?: string;
  input: string;
  output: string;
  status: WorkStatus;
  /** The call waits for an answer of the user. */
  humanInputPending?: boolean;
  humanInputReceipt?: ReactNode;
}

export function ToolDetailRow({
  rowTitle,
  providerLabel,
  input,
  output,
  status,
  humanInputPending = false,
  humanInputReceipt,
}: ToolDetailRowProps) {
  const [isOpen, setIsOpen] = useState(humanInputPending);
  const [wasPending, setWasPending] = useState(humanInputPending);
  if (wasPending !== humanInputPending) {
    setWasPending(humanInputPending);
    setIsOpen(humanInputPending);
  }
  return (
    <FoldRow
      open={isOpen}
      onToggle={() => setIsOpen(!isOpen)}
      isQuiet
      title={<RowTitle text={rowTitle} isLive={status === 'running'} />}
    >
      <div className="flex flex-col items-start gap-1.5 pt-1 pb-2">
        {providerLabel && (
          <Badge
            variant="secondary"
            size="xs"
            className="bg-ds-neutral-default-default px-1.5 font-medium"
          >
            {providerLabel}
          </Badge>
        )}
        <RequestResponseDetails input={input} output={output} className="w-full">
          {humanInputReceipt}
        </RequestResponseDetails>
      </div>
    </FoldRow>
  );
}

export const ToolRow = memo(function ToolRow(props: { item: ToolItem; isLive: boolean }) {
  const { item, isLive } = props;
  return (
    <ToolDetailRow
      rowTitle={item.rowTitle}
      providerLabel={getSearchProviderLabel(item.toolkitName, item.method)}
      input={item.input}
      output={item.output}
      status={isLive ? item.status : 'done'}
    />
  );
});

/** Calls of one tool in a row. */
export function RepeatedToolDetailRow(props: { item: RepeatedToolItem; active: boolean }) {
  const { item, active } = props;
  const { t } = useTranslation();
  const [isOpen, setIsOpen] = useState(false);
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

function RowTitle({ text, isLive }: { text: string; isLive: boolean }) {
  return isLive ? (
    <ShinyText text={text} speed={2.5} className="min-w-0 truncate" />
  ) : (
    <span className="min-w-0 truncate text-ds-ink-subtle-default">{text}</span>
  );
}
