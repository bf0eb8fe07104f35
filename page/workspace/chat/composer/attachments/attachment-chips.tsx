import { X } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { Button } from '#page/kit/components/button.tsx';
import { IconButton } from '#page/kit/components/icon-button.tsx';
import { Popover, PopoverContent, PopoverTrigger } from '#page/kit/components/popover.tsx';
import type { ChatAttachment } from '#page/run-engine/chat/index.ts';
import { attachmentIcon } from '../../attachment-icon.ts';
import { focusFromButton, useHoverPopover } from '../../hover-popover.ts';
import { useMissingFiles } from './use-missing-files.ts';

const MAX_VISIBLE_ATTACHMENTS = 5;

interface Props {
  files: ChatAttachment[];
  onRemove(file: ChatAttachment): void;
}

export function AttachmentChips({ files, onRemove }: Props) {
  const { t } = useTranslation();
  const missing = useMissingFiles(files).map(({ fileName }) => fileName);
  if (files.length === 0) return null;
  const hidden = files.slice(MAX_VISIBLE_ATTACHMENTS);
  return (
    <div className="flex flex-wrap items-center gap-1.5">
      {files.slice(0, MAX_VISIBLE_ATTACHMENTS).map((file) => (
        <AttachmentChip key={file.filePath} file={file} onRemove={onRemove} />
      ))}
      {hidden.length > 0 && <HiddenAttachments files={hidden} onRemove={onRemove} />}
      {missing.length > 0 && (
        <p role="alert" className="wrap-anywhere basis-full text-ds-error-text text-ds-text-meta">
          {t('common.label-value', { label: t('chat.missing-files'), value: missing.join(', ') })}
        </p>
      )}
    </div>
  );
}

function AttachmentChip({ file, onRemove }: Pick<Props, 'onRemove'> & { file: ChatAttachment }) {
  const { t } = useTranslation();
  const { fileName } = file;
  const Icon = attachmentIcon(fileName);
  return (
    <div className="group flex h-7 min-w-0 items-center gap-1 rounded-field bg-ds-neutral-muted-default pe-2 ps-0.5 text-ds-text-meta">
      <IconButton
        title={t('chat.remove-file')}
        label={t('common.label-value', { label: t('chat.remove-file'), value: fileName })}
        onClick={() => onRemove(file)}
      >
        <Icon aria-hidden className="group-focus-within:hidden group-hover:hidden" />
        <X aria-hidden className="hidden group-focus-within:block group-hover:block" />
      </IconButton>
      <span dir="auto" title={fileName} className="max-w-24 truncate">
        {fileName}
      </span>
    </div>
  );
}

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
            event.stopPropagation();
            // With a pointer it is already open; this is for the keyboard.
            event.preventDefault();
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
            file={file}
            onRemove={(removed) => {
              setIsOpen(false);
              onRemove(removed);
            }}
          />
        ))}
      </PopoverContent>
    </Popover>
  );
}
