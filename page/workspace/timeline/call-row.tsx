import {
  Bot,
  ClipboardList,
  FilePenLine,
  FilePlus2,
  Globe,
  type LucideIcon,
  MessageCircle,
  ScanText,
  Search,
  SquareTerminal,
  Wrench,
} from 'lucide-react';
import { memo } from 'react';
import { useTranslation } from 'react-i18next';
import { shallow } from 'zustand/shallow';
import { IconGlyph } from '#page/kit/components/icon-glyph.tsx';
import { useDisclosure } from '../chat/messages/cards/use-disclosure.ts';
import { FoldRow } from '../chat/messages/work-log/fold-row.tsx';
import { RowTitle } from '../chat/messages/work-log/tool-rows.tsx';
import {
  type ActionKind,
  isFailureStatus,
  isInProgressStatus,
  type TimelineCall,
} from '../run-reader/index.ts';
import { CallDetails, CallFacts } from './call-details.tsx';

export const ACTION_KIND_ICONS: Record<ActionKind, LucideIcon> = {
  search: Search,
  inspect: ScanText,
  edit: FilePenLine,
  write: FilePlus2,
  command: SquareTerminal,
  plan: ClipboardList,
  message: MessageCircle,
  browse: Globe,
  subagent: Bot,
  generic: Wrench,
};

interface Props {
  call: TimelineCall;
  /** The run is at work, and not paused. */
  runActive: boolean;
  /** The latest of the calls that are still running. */
  isLatest: boolean;
  /** Shows the details of a call that is at work. Most calls are too short for that. */
  opensAtWork?: boolean;
}

/** One call of a tool, or one question to the user, with its input and output. */
export const TimelineCallRow = memo(
  function TimelineCallRow({ call, runActive, isLatest, opensAtWork = false }: Props) {
    const { t } = useTranslation();
    const { executor, status, title, output, actionKind, interactionFamily } = call;
    const isHuman = executor === 'human';
    const isInProgress = runActive && isInProgressStatus(status);
    const isHighlighted = isInProgress && isLatest;
    const isWaiting = isHuman && status === 'pending';
    const hasFailed = isFailureStatus(status);
    // An open question isn't repeated here: the user is asked where the answer is given.
    const [isOpen, toggle] = useDisclosure(opensAtWork && isHighlighted);
    const ink = hasFailed ? 'text-ds-error-text' : 'text-ds-ink-subtle-default';
    return (
      <FoldRow
        open={isOpen}
        onToggle={toggle}
        title={
          <>
            <IconGlyph icon={ACTION_KIND_ICONS[actionKind]} className={ink} />
            <RowTitle text={title} isLive={isHighlighted} className={ink} />
            {/* The title of a decision says it already. */}
            {isHuman && interactionFamily !== 'authorize' && output && !isOpen && (
              <span dir="auto" className="min-w-0 truncate text-ds-ink-default-default">
                {output}
              </span>
            )}
            {hasFailed && (
              <span className="sr-only">
                {t(isHuman ? 'chat.request-not-completed' : 'chat.tool-call-failed')}
              </span>
            )}
          </>
        }
      >
        <div className="flex flex-col gap-1.5 ps-6 pt-1 pb-2">
          <CallFacts call={call} />
          <CallDetails call={call} isWaiting={isInProgress || isWaiting} />
        </div>
      </FoldRow>
    );
  },
  ({ call, ...last }, { call: next, ...others }) => shallow(call, next) && shallow(last, others),
);
