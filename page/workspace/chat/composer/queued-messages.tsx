import { ChevronDown, MessageSquare, X } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { readRequest } from '#page/foundation/trigger-context.ts';
import { Button } from '#page/kit/components/button.tsx';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import { IconButton } from '#page/kit/components/icon-button.tsx';
import { LongList } from '#page/kit/long-list.tsx';

/** More than fits in a row. */
const MOST_CONTEXT = 1000;

/** A message that waits for the running task to finish. */
export interface QueuedMessageItem {
  id: string;
  content: string;
  /** It is being sent right now. */
  processing: boolean;
  onRemove(): void;
  /** Missing if it has to wait. */
  onSendNow?(): void;
}

export function QueuedMessageList({ queuedMessages }: { queuedMessages: QueuedMessageItem[] }) {
  const { t } = useTranslation();
  const [isExpanded, setIsExpanded] = useState(true);
  const title = t('chat.queued-tasks', { count: queuedMessages.length });
  return (
    <div className="flex flex-col rounded-card border border-ds-hairline-subtle-default bg-ds-neutral-subtle-default p-1 text-ds-text-meta">
      <div className="flex items-center gap-1.5">
        <IconButton
          label={title}
          aria-expanded={isExpanded}
          onClick={() => setIsExpanded(!isExpanded)}
        >
          <ChevronDown
            aria-hidden
            className={joinClassNames(
              'transition-[rotate] duration-160 ease-kit-out motion-reduce:transition-none',
              !isExpanded && '-rotate-90',
            )}
          />
        </IconButton>
        <span className="font-bold tabular-nums">{queuedMessages.length}</span>
        <span className="text-ds-ink-muted-default">{title}</span>
      </div>
      <div
        inert={!isExpanded}
        className={joinClassNames(
          'grid transition-[grid-template-rows,opacity] duration-160 ease-kit-out motion-reduce:transition-none',
          isExpanded ? 'grid-rows-[1fr]' : 'grid-rows-[0fr] opacity-0',
        )}
      >
        <div className="max-h-[156px] min-h-0 overflow-y-auto overflow-x-hidden">
          <LongList items={queuedMessages} textOf={({ content }) => content} rowHeight={32}>
            {(part) => (
              <ul>
                {part.map((message) => (
                  <QueuedMessageRow key={message.id} {...message} />
                ))}
              </ul>
            )}
          </LongList>
        </div>
      </div>
    </div>
  );
}

function QueuedMessageRow({ content, processing, onRemove, onSendNow }: QueuedMessageItem) {
  const { t } = useTranslation();
  const { words, context } = readRequest(content, MOST_CONTEXT);
  return (
    <li className="group flex h-8 items-center gap-2 rounded-menu-row pe-1 ps-2 hover:bg-ds-neutral-default-hover">
      <MessageSquare aria-hidden className="size-icon-sm shrink-0 text-ds-ink-muted-default" />
      <span dir="auto" title={`${words}\n\n${context}`.trim()} className="min-w-0 flex-1 truncate">
        {words} <span className="text-ds-ink-muted-default">{context}</span>
      </span>
      {/* Only takes room from the message while it is shown: always when a plan keeps the message waiting. */}
      <span className="flex w-0 items-center overflow-hidden opacity-0 transition-opacity group-focus-within:w-auto group-focus-within:overflow-visible group-focus-within:opacity-100 group-hover:w-auto group-hover:overflow-visible group-hover:opacity-100 in-data-plan:w-auto in-data-plan:overflow-visible in-data-plan:opacity-100">
        {onSendNow && (
          <Button variant="ghost" size="xs" isBusy={processing} onClick={onSendNow}>
            {t('chat.send-now')}
          </Button>
        )}
        <IconButton
          label={t('chat.remove-queued-message')}
          isBusy={processing}
          className="translate-x-2 transition-[translate] group-focus-within:translate-x-0! group-hover:translate-x-0! in-data-plan:translate-x-0! motion-reduce:transition-none rtl:-translate-x-2"
          onClick={onRemove}
        >
          <X aria-hidden />
        </IconButton>
      </span>
    </li>
  );
}
