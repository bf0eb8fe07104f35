/*
 * Shows the files of the next message as a row of chips, each with a button that removes it.
 * Attached files come first, the surplus ones behind a button with a popover, then the files that
 * are still pending. Below them stand a note while a sent message waits and a warning that names
 * missing files. Nothing is stored here apart from whether the popover is open: removals go to the
 * callbacks, and the new lists come back as props.
 */
import { LoaderCircle, X } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { Button } from '#page/kit/components/button.tsx';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import { IconButton } from '#page/kit/components/icon-button.tsx';
import { Popover, PopoverContent, PopoverTrigger } from '#page/kit/components/popover.tsx';
import type { ChatAttachment } from '#page/run-engine/chat/index.ts';
import { attachmentIcon } from '../../attachment-icon.ts';
import { focusFromButton, useHoverPopover } from '../../hover-popover.ts';
import type { PendingFile } from './pending-files.ts';
import { useMissingFiles } from './use-missing-files.ts';

/**
 * Limits attached files only; pending ones are all shown, after these.
 */
const MAX_VISIBLE_ATTACHMENTS = 5;

interface Props {
  files: ChatAttachment[];
  onRemove(file: ChatAttachment): void;
}

interface ChipsProps extends Props {
  pendingFiles: readonly PendingFile[];
  /** The message has been sent, and waits for the pending files. */
  isSending: boolean;
  onRemovePending(file: PendingFile): void;
}

export function AttachmentChips(props: ChipsProps) {
  const { files, pendingFiles, isSending, onRemove, onRemovePending } = props;
  const { t } = useTranslation();
  // This hook has to run before the early return below, since React needs the same hooks on each
  // render.
  const missing = useMissingFiles(files).map(({ fileName }) => fileName);
  if (files.length === 0 && pendingFiles.length === 0) return null;
  // With seven files, five get a chip and two land here, so the button reads "2+". With five or
  // fewer this is empty and the button is left out.
  const hidden = files.slice(MAX_VISIBLE_ATTACHMENTS);
  return (
    <div className="flex flex-wrap items-center gap-1.5">
      {files.slice(0, MAX_VISIBLE_ATTACHMENTS).map((file) => (
        <AttachmentChip
          key={file.filePath}
          fileName={file.fileName}
          onRemove={() => onRemove(file)}
        />
      ))}
      {hidden.length > 0 && <HiddenAttachments files={hidden} onRemove={onRemove} />}
      {pendingFiles.map((file) => (
        <AttachmentChip
          key={file.id}
          fileName={file.name}
          isPending
          onRemove={() => onRemovePending(file)}
        />
      ))}
      {isSending && pendingFiles.length > 0 && (
        <p role="status" className="basis-full text-ds-ink-muted-default text-ds-text-meta">
          {t('chat.sent-when-attached')}
        </p>
      )}
      {missing.length > 0 && (
        <p role="alert" className="wrap-anywhere basis-full text-ds-error-text text-ds-text-meta">
          {t('common.label-value', { label: t('chat.missing-files'), value: missing.join(', ') })}
        </p>
      )}
    </div>
  );
}

/**
 * Serves both kinds of file: a pending chip differs just in its spinning icon and in what
 * `onRemove` does.
 */
interface ChipProps {
  fileName: string;
  isPending?: boolean;
  onRemove(): void;
}

/**
 * The file's icon and the X share one button. Hovering over the chip or focusing its button swaps
 * them, so the chip keeps its size and the keyboard reveals the X as well.
 */
function AttachmentChip({ fileName, isPending = false, onRemove }: ChipProps) {
  const { t } = useTranslation();
  const Icon = isPending ? LoaderCircle : attachmentIcon(fileName);
  return (
    <div className="group flex h-7 min-w-0 items-center gap-1 rounded-field bg-ds-neutral-muted-default pe-2 ps-0.5 text-ds-text-meta">
      <IconButton
        title={t('chat.remove-file')}
        label={t('common.label-value', { label: t('chat.remove-file'), value: fileName })}
        onClick={onRemove}
      >
        <Icon
          aria-hidden
          className={joinClassNames(
            'group-focus-within:hidden group-hover:hidden',
            isPending && 'motion-safe:animate-spin',
          )}
        />
        <X aria-hidden className="hidden group-focus-within:block group-hover:block" />
      </IconButton>
      <span dir="auto" title={fileName} className="max-w-24 truncate">
        {fileName}
      </span>
    </div>
  );
}

/**
 * Trigger and content get the same hover handlers, so that the pointer can move from the button
 * into the list and use the chips there.
 */
function HiddenAttachments({ files, onRemove }: Props) {
  const { isOpen, setIsOpen, hover } = useHoverPopover();
  return (
    <Popover open={isOpen} onOpenChange={setIsOpen}>
      <PopoverTrigger asChild>
        <Button
          variant="ghost"
          size="xs"
          {...hover}
          onClick={(event) => {
            // Keeps the click from handlers of the elements around the chips.
            event.stopPropagation();
            // With a pointer it is already open; this is for the keyboard.
            event.preventDefault();
            // Sets the state instead of toggling it, so a click on an open list leaves it open.
            setIsOpen(true);
          }}
        >
          {files.length}+
        </Button>
      </PopoverTrigger>
      <PopoverContent
        {...hover}
        side="right"
        align="end"
        className="flex max-h-44 w-auto max-w-40 flex-col gap-1 overflow-y-auto p-1"
        onOpenAutoFocus={focusFromButton}
      >
        {files.map((file) => (
          <AttachmentChip
            key={file.filePath}
            fileName={file.fileName}
            onRemove={() => {
              // Removing the sixth of six files leaves none hidden, and this whole component
              // disappears; the popover is closed before that.
              setIsOpen(false);
              onRemove(file);
            }}
          />
        ))}
      </PopoverContent>
    </Popover>
  );
}
