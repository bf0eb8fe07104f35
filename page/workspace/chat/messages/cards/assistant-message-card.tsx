import { File, ThumbsDown, ThumbsUp } from 'lucide-react';
import { memo, type ReactNode, use, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { extensionOf } from '#page/foundation/file-names.ts';
import { FOCUS_RING_CLASS, joinClassNames } from '#page/kit/components/class-names.ts';
import { IconButton } from '#page/kit/components/icon-button.tsx';
import { IconGlyph } from '#page/kit/components/icon-glyph.tsx';
import { toast } from '#page/kit/components/toaster.tsx';
import { MarkDown, useTextInPieces } from '#page/kit/markdown/index.ts';
import type { ChatAttachment } from '#page/run-engine/chat/index.ts';
import { ArrivingHistory } from '../list/arriving-history.ts';
import { useFileOpening } from '../run-files/open-file.ts';
import { CopyButton } from './copy-button.tsx';

/** Messages are typed out only once, even if their card is mounted again. */
const typedMessageIds = new Set<string>();

interface Props {
  id: string;
  /** Markdown. */
  content: string;
  typewriter?: boolean;
  /** Only a whole message can be rated. */
  isWhole?: boolean;
  attaches?: ChatAttachment[];
  /** Shown once the message is complete. */
  deferredFooter?: ReactNode;
}

export const AssistantMessageCard = memo(function AssistantMessageCard(properties: Props) {
  return <Card key={properties.id} {...properties} />;
});

function Card({
  id,
  content,
  typewriter = true,
  isWhole = true,
  attaches = [],
  deferredFooter,
}: Props) {
  // A long text grows piece by piece, but one that a session opens with is complete at once.
  const isOpening = use(ArrivingHistory).current !== null;
  const arrived = useTextInPieces(content, isOpening);
  const [isDrawn, setIsDrawn] = useState(() => !typewriter || typedMessageIds.has(id));
  const hasArrived = arrived === content;
  return (
    <div data-message-id={id} className="flex flex-col gap-3">
      <MarkDown
        content={arrived}
        enableTypewriter={typewriter && !typedMessageIds.has(id)}
        onTyping={() => hasArrived && typedMessageIds.add(id)}
        onMarkdownRenderComplete={() => hasArrived && setIsDrawn(true)}
      />
      {isWhole && hasArrived && isDrawn && (
        <>
          {attaches.map((attachment) => (
            <AttachmentRow key={attachment.filePath} {...attachment} />
          ))}
          {deferredFooter}
          <MessageToolbar content={content} />
        </>
      )}
    </div>
  );
}

function AttachmentRow({ fileName, filePath }: ChatAttachment) {
  const { openFile } = useFileOpening();
  const type = extensionOf(fileName);
  const name = type ? fileName.slice(0, fileName.lastIndexOf('.')) : fileName;
  return (
    <button
      type="button"
      onClick={(event) => {
        event.stopPropagation();
        openFile({ name: fileName, path: filePath, type });
      }}
      className={joinClassNames(
        'flex w-full cursor-pointer items-center gap-2.5 rounded-card border border-ds-hairline-subtle-default px-3 py-2 text-start hover:bg-ds-neutral-default-default',
        FOCUS_RING_CLASS,
      )}
    >
      <IconGlyph icon={File} className="text-ds-ink-subtle-default" />
      <span className="min-w-0">
        <span dir="auto" className="block truncate font-semibold text-ds-text-base">
          {name}
        </span>
        <span className="block text-ds-ink-subtle-default text-ds-text-meta">{type}</span>
      </span>
    </button>
  );
}

const THUMBS = [
  { choice: 'up', label: 'chat.thumbs-up', Icon: ThumbsUp },
  { choice: 'down', label: 'chat.thumbs-down', Icon: ThumbsDown },
] as const;

function MessageToolbar({ content }: { content: string }) {
  const { t } = useTranslation();
  const [feedback, setFeedback] = useState<'up' | 'down'>();
  return (
    <div className="-ms-1.5 flex items-center gap-0.5 text-ds-ink-subtle-default">
      <CopyButton text={content} />
      {THUMBS.map(({ choice, label, Icon }) => (
        <IconButton
          key={choice}
          label={t(label)}
          aria-pressed={feedback === choice}
          disabled={feedback !== undefined && feedback !== choice}
          className={joinClassNames(feedback === choice && 'text-ds-accent-default-default')}
          onClick={() => {
            if (feedback) return;
            setFeedback(choice);
            toast.success(t('chat.feedback-thanks'));
          }}
        >
          <Icon fill={feedback === choice ? 'currentcolor' : 'none'} />
        </IconButton>
      ))}
    </div>
  );
}
