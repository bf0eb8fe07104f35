/*
 * Shows a sent message's attachments as a row of small chips, with those that don't fit in a
 * popover behind a count button. `SentAttachments` splits the list and holds the popover's open
 * state, which hovering, clicking and revealing a file all change. Each chip decides by its own
 * path whether it can be clicked; a click goes to `revealFile` with the host.
 */
import type { MouseEvent } from 'react';
import { useHost } from '#page/foundation/host.tsx';
import { Button } from '#page/kit/components/button.tsx';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import { IconGlyph } from '#page/kit/components/icon-glyph.tsx';
import { Popover, PopoverContent, PopoverTrigger } from '#page/kit/components/popover.tsx';
import type { ChatAttachment } from '#page/run-engine/chat/index.ts';
import { attachmentIcon } from '../../attachment-icon.ts';
import { focusFromButton, useHoverPopover } from '../../hover-popover.ts';
import { revealFile } from '../run-files/open-file.ts';
import { OptionalButton } from './optional-button.tsx';

/**
 * With five attachments, two chips stand in the row and the button reads "3+".
 */
const INLINE_CHIPS = 2;

/** The files attached to a user's message. */
export function SentAttachments({ attaches }: { attaches: ChatAttachment[] }) {
  // The same `hover` props go to the button and to the popover's content, so both act on one open
  // state.
  const { isOpen, setIsOpen, hover } = useHoverPopover();
  // With two attachments or fewer this is empty, and neither button nor popover is rendered.
  const more = attaches.slice(INLINE_CHIPS);
  return (
    <div className="mb-2 flex items-center gap-1.5">
      {attaches.slice(0, INLINE_CHIPS).map((attachment) => (
        <SentAttachment key={keyOf(attachment)} attachment={attachment} className="max-w-44" />
      ))}
      {more.length > 0 && (
        <Popover open={isOpen} onOpenChange={setIsOpen}>
          <PopoverTrigger asChild>
            <Button
              type="button"
              variant="ghost"
              size="xs"
              onClick={(event) => event.stopPropagation()}
              {...hover}
            >
              {more.length}+
            </Button>
          </PopoverTrigger>
          <PopoverContent
            align="end"
            sideOffset={4}
            className="flex max-h-44 w-60 flex-col gap-1 overflow-y-auto p-1.5"
            onOpenAutoFocus={focusFromButton}
            {...hover}
          >
            {more.map((attachment) => (
              <SentAttachment
                key={keyOf(attachment)}
                attachment={attachment}
                className="w-full shrink-0"
                onReveal={() => setIsOpen(false)}
              />
            ))}
          </PopoverContent>
        </Popover>
      )}
    </div>
  );
}

/**
 * `||` and not `??`, so that an empty path falls back to the name too.
 */
const keyOf = ({ filePath, fileName }: ChatAttachment) => filePath || fileName;

interface ChipProps {
  attachment: ChatAttachment;
  className?: string;
  /**
   * Called before the file is revealed. The chips in the popover use it to close the popover;
   * those in the row leave it out.
   */
  onReveal?: () => void;
}

function SentAttachment({ attachment, className, onReveal }: ChipProps) {
  const host = useHost();
  const { fileName, filePath } = attachment;
  // The click stops here, so that handlers on elements around the chip don't run as well. The
  // result of `revealFile` isn't waited for.
  const reveal = (event: MouseEvent) => {
    event.stopPropagation();
    onReveal?.();
    void revealFile(host, filePath);
  };
  return (
    <OptionalButton
      title={fileName}
      data-capability={filePath ? 'reveal' : 'display-only'}
      onClick={filePath ? reveal : undefined}
      className={joinClassNames(
        'flex min-w-0 items-center gap-1.5 rounded-compact-control border border-ds-hairline-subtle-default bg-ds-neutral-subtle-default px-2 py-1 text-ds-ink-default-default text-ds-text-meta',
        className,
      )}
      buttonClassName="hover:bg-ds-neutral-default-hover"
    >
      <IconGlyph icon={attachmentIcon(fileName)} className="text-ds-ink-subtle-default" />
      <span dir="auto" className="truncate">
        {fileName}
      </span>
    </OptionalButton>
  );
}
