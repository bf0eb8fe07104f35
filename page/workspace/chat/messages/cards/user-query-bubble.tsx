/*
 * Draws a user's message as a bubble: attachments on top, then the user's words and, if there is
 * one, the context that came with them. `readRequest` separates the two from the content, and
 * `useClampedText` measures and cuts each. One expanded state serves both, and the button for it
 * appears as soon as either is too long. Copying takes the whole content, whatever is cut on the
 * screen.
 */
import { ChevronDown } from 'lucide-react';
import { memo, useEffect, useId, useMemo, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { readRequest } from '#page/foundation/trigger-context.ts';
import { Button } from '#page/kit/components/button.tsx';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import type { ChatAttachment } from '#page/run-engine/chat/index.ts';
import { CopyButton } from './copy-button.tsx';
import { SentAttachments } from './sent-attachments.tsx';
import { UserContentText } from './user-content-text.tsx';

/** Four lines. */
const WORDS_HEIGHT = 80;
/** Eight small ones, so that some of the call that started an automation can be read. */
const CONTEXT_HEIGHT = 128;
/** More than eight lines. */
const MOST_CONTEXT = 2000;

interface Props {
  id: string;
  content: string;
  attaches?: ChatAttachment[];
}

/**
 * `memo` skips the rendering while the props are the same, so a caller has to keep the identity of
 * `attaches` to profit from it.
 */
export const UserQueryBubble = memo(function UserQueryBubble({
  id,
  content,
  attaches = [],
}: Props) {
  const { t } = useTranslation();
  const textId = useId();
  const [isExpanded, setIsExpanded] = useState(false);
  // Each is cut by itself, so that a long one doesn't hide the other.
  const words = useClampedText(isExpanded, WORDS_HEIGHT);
  const context = useClampedText(isExpanded, CONTEXT_HEIGHT);
  // Stays true while expanded, because the height is measured inside the cut element. Otherwise
  // the button to collapse would vanish once it had been used.
  const isLong = words.isLong || context.isLong;
  // Collapsed, the limit goes along with the content; expanded, no limit is passed. That is why
  // the request is read again whenever the user toggles.
  const request = useMemo(
    () => readRequest(content, isExpanded ? undefined : MOST_CONTEXT),
    [content, isExpanded],
  );

  return (
    <div
      data-message-role="user"
      data-user-query-anchor=""
      data-message-id={id}
      className="group/bubble flex flex-col items-end"
    >
      <div className="max-w-[85%] rounded-2xl rounded-ee-md bg-ds-neutral-strong-default px-4 py-2.5">
        {attaches.length > 0 && <SentAttachments attaches={attaches} />}
        <div id={textId} className="flex flex-col gap-2">
          {request.words && (
            <div {...words.cut}>
              <div ref={words.ref}>
                <UserContentText content={request.words} />
              </div>
            </div>
          )}
          {request.context && (
            <div {...context.cut}>
              <div
                ref={context.ref}
                dir="auto"
                className="wrap-anywhere whitespace-pre-wrap text-ds-ink-muted-default text-ds-text-meta"
              >
                {request.context}
              </div>
            </div>
          )}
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

/** Cuts a long text while it isn't expanded. `ref` is for the text, `cut` for the element around it. */
function useClampedText(isExpanded: boolean, height: number) {
  // The height comes from the inner element, which grows with its text although the outer one is
  // cut. For a limit of 80, a text of 81 pixels isn't long yet but one of 82 is; the spare pixel
  // absorbs fractions from the layout.
  const ref = useRef<HTMLDivElement>(null);
  const [isLong, setIsLong] = useState(false);
  useEffect(() => {
    // There is no element when the request lacks this part, and `isLong` then stays false.
    if (!ref.current) return;
    // An observer, because measuring here would force a layout of the whole chat.
    const observer = new ResizeObserver(([entry]) =>
      setIsLong((entry?.contentRect.height ?? 0) > height + 1),
    );
    observer.observe(ref.current);
    return () => observer.disconnect();
  }, [height]);
  // The height is limited from the first rendering on, before anything has been measured, so a
  // long text doesn't show in full for a moment. The fade at the bottom waits for `isLong`, since
  // it would dim the last line of a short text.
  const cut = {
    style: isExpanded ? undefined : { maxHeight: height },
    className: joinClassNames(
      'overflow-hidden',
      isLong && !isExpanded && 'mask-b-from-[calc(100%-56px)]',
    ),
  };
  return { ref, isLong, cut };
}
