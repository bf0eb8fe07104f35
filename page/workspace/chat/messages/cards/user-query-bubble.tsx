import { ChevronDown } from 'lucide-react';
import { memo, useEffect, useId, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '#page/kit/components/button.tsx';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import type { ChatAttachment } from '#page/run-engine/chat/task/task-types.ts';
import { CopyButton } from './copy-button.tsx';
import { SentAttachments } from './sent-attachments.tsx';
import { UserContentText } from './user-content-text.tsx';

/** Four lines. */
const CLAMPED_HEIGHT = 80;

interface Props {
  id: string;
  content: string;
  attaches?: ChatAttachment[];
}

export const UserQueryBubble = memo(function UserQueryBubble({
  id,
  content,
  attaches = [],
}: Props) {
  const { t } = useTranslation();
  const textId = useId();
  const text = useRef<HTMLDivElement>(null);
  const [isLong, setIsLong] = useState(false);
  const [isExpanded, setIsExpanded] = useState(false);
  useEffect(() => {
    if (!text.current) return;
    // An observer, because measuring here would force a layout of the whole chat.
    const observer = new ResizeObserver(([entry]) =>
      setIsLong((entry?.contentRect.height ?? 0) > CLAMPED_HEIGHT + 1),
    );
    observer.observe(text.current);
    return () => observer.disconnect();
  }, []);
  const isClamped = isLong && !isExpanded;

  return (
    <div
      data-message-role="user"
      data-user-query-anchor=""
      data-message-id={id}
      className="group/bubble flex flex-col items-end"
    >
      <div className="max-w-[85%] rounded-2xl rounded-ee-md bg-ds-neutral-strong-default px-4 py-2.5">
        {attaches.length > 0 && <SentAttachments attaches={attaches} />}
        <div
          id={textId}
          className={joinClassNames(
            'overflow-hidden',
            !isExpanded && 'max-h-20',
            isClamped && 'mask-b-from-[24px]',
          )}
        >
          <div ref={text}>
            <UserContentText content={content} />
          </div>
        </div>
      </div>
      <div className="-mb-2 flex h-7 items-center gap-0.5 text-ds-ink-subtle-default opacity-0 transition-opacity duration-300 focus-within:opacity-100 group-hover/bubble:opacity-100 motion-reduce:transition-none">
        {isLong && (
          <Button
            type="button"
            variant="ghost"
            size="xs"
            aria-expanded={isExpanded}
            aria-controls={textId}
            onClick={(event) => {
              event.stopPropagation();
              setIsExpanded(!isExpanded);
            }}
          >
            {t(isExpanded ? 'chat.agent-outcome-collapse' : 'chat.agent-outcome-expand')}
            <ChevronDown className={joinClassNames(isExpanded && 'rotate-180')} />
          </Button>
        )}
        <CopyButton text={content} />
      </div>
    </div>
  );
});
