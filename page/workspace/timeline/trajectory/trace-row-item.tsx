import { type ReactNode, useId } from 'react';
import { useTranslation } from 'react-i18next';
import { FOCUS_RING_CLASS, joinClassNames } from '#page/kit/components/class-names.ts';
import { FoldChevron } from '../../chat/messages/cards/fold.tsx';
import { useDisclosure } from '../../chat/messages/cards/use-disclosure.ts';
import { TRACE_CATEGORIES, type TraceCategory } from './trace-texts.ts';

interface Props {
  category: TraceCategory;
  summary: string;
  status?: ReactNode;
  /** Open while this is true, unless the user closes it. */
  autoExpanded?: boolean;
  ariaLabel?: string;
  renderDetails(): ReactNode;
}

/** A line of the detailed log, which opens to show everything that is known. */
export function TraceRowItem(props: Props) {
  const { category, summary, status, autoExpanded = false, ariaLabel, renderDetails } = props;
  const { t } = useTranslation();
  const detailsId = useId();
  const [isOpen, toggle] = useDisclosure(autoExpanded);
  const [label, colors] = TRACE_CATEGORIES[category];
  // The chat's scrolling looks for the user's messages by these.
  const marks = category === 'user' && {
    'data-message-role': 'user',
    'data-user-query-anchor': '',
  };
  return (
    <li aria-label={ariaLabel} {...marks}>
      <button
        type="button"
        aria-expanded={isOpen}
        aria-controls={detailsId}
        onClick={toggle}
        className={joinClassNames(
          'flex w-full cursor-pointer items-center gap-2 px-2 py-1.5 text-start text-ds-text-meta hover:bg-ds-neutral-default-default',
          // Where a narrow column has no room for all on one line, the summary follows below.
          '@max-[400px]:flex-wrap @max-[400px]:gap-y-0.5',
          FOCUS_RING_CLASS,
          '-outline-offset-2',
        )}
      >
        <span className="flex min-w-28 shrink-0 justify-end @max-[400px]:me-auto @max-[400px]:min-w-0">
          <span
            className={joinClassNames(
              'truncate rounded-4 px-1.5 py-0.5 font-semibold text-[10px] uppercase',
              colors,
            )}
          >
            {t(label)}
          </span>
        </span>
        <span
          dir="auto"
          className="min-w-0 flex-1 truncate @max-[400px]:order-last @max-[400px]:basis-full"
        >
          {summary}
        </span>
        {status}
        <FoldChevron open={isOpen} />
      </button>
      {isOpen && (
        <div
          id={detailsId}
          className="wrap-anywhere **:text-ds-text-meta flex flex-col gap-2 ps-32 pe-3 pt-1 pb-3 text-ds-text-meta @max-[400px]:ps-2"
        >
          {renderDetails()}
        </div>
      )}
    </li>
  );
}
