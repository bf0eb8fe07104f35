/*
 * Renders the field for a message together with its attachments, tool buttons and main button, and
 * decides whether a press of Enter or of that button may send. Text and finished files belong to
 * the caller and come back through `onChange` and `onFilesChange`; uploads that still run are kept
 * by `useAttaching`. Both ways of sending go through `submit`, which waits for running uploads
 * before it calls `onSend`. Behind an approval the field stays mounted while chips and buttons go,
 * so that typing can continue.
 */
import { Blocks, FileDown, Paperclip, Sparkles } from 'lucide-react';
import type { MouseEvent, RefObject } from 'react';
import { useTranslation } from 'react-i18next';
import { noticeMovingOn } from '#page/foundation/moving-on.ts';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import { toast } from '#page/kit/components/toaster.tsx';
import { focusAtEnd } from '#page/kit/focus-at-end.ts';
import { useRepeatedSending } from '#page/kit/use-repeated-sending.ts';
import type { ChatAttachment } from '#page/run-engine/chat/index.ts';
import { useMentions } from '../mentions-in-text.tsx';
import { AttachmentChips } from './attachments/attachment-chips.tsx';
import { type ChangeFiles, useAttaching } from './attachments/use-attaching.ts';
import { useFileDrop } from './attachments/use-file-drop.ts';
import { BottomBoxHeader, type BottomBoxHeaderProps } from './bottom-box-header.tsx';
import { ComposerToolButton } from './composer-tool-button.tsx';
import { PrimaryActionButton, type TaskControlState } from './primary-action.tsx';
import { RichChatInput } from './rich-input/rich-chat-input.tsx';

/**
 * The caller holds the state: `value`, `files` and the panel flags are only shown here, and change
 * when the caller passes new ones.
 */
export interface ComposerInputProps {
  value: string;
  /** `isBack` says that an undo or redo brought the text back. */
  onChange(text: string, isBack?: boolean): void;
  /** The message may have waited for its files: the user may be elsewhere by now. */
  onSend(hasMovedOn: () => boolean): void;
  taskControlState?: TaskControlState;
  onPauseTask?(): void;
  onResumeTask?(): void;
  /** The task is being paused, resumed or stopped. */
  taskControlLoading?: boolean;
  /**
   * Finished attachments only. Uploads that still run aren't in this list but count as content of
   * the message.
   */
  files: ChatAttachment[];
  header?: BottomBoxHeaderProps;
  onFilesChange: ChangeFiles;
  /** What is written here. It outlasts the composer. */
  draftId: string;
  placeholder?: string;
  /** Neither accepts text nor sends it. */
  disabled?: boolean;
  /** Only the field is left, and can't send. */
  isBehindApproval?: boolean;
  /** Receives the editable element. */
  textareaRef: RefObject<HTMLDivElement | null>;
  /**
   * Only marks the button as open. The panel itself is rendered outside this component.
   */
  connectorPanelOpen?: boolean;
  skillPanelOpen?: boolean;
  /** The button is hidden without its handler. */
  onToggleConnectorPanel?(): void;
  onToggleSkillPanel?(): void;
}

/** Where the user writes a task, attaches files and sends it. */
export function ComposerInput({
  value,
  onChange,
  onSend,
  taskControlState = 'idle',
  onPauseTask,
  onResumeTask,
  taskControlLoading = false,
  files,
  header,
  onFilesChange,
  draftId,
  placeholder,
  disabled = false,
  isBehindApproval = false,
  textareaRef: field,
  connectorPanelOpen = false,
  skillPanelOpen = false,
  onToggleConnectorPanel,
  onToggleSkillPanel,
}: ComposerInputProps) {
  const { t } = useTranslation();
  const isRepeated = useRepeatedSending();
  // What isn't named here stays in `pending` and is handed on to `AttachmentChips` as it is.
  const { attachChosen, attachDropped, attachPasted, onceAttached, remove, ...pending } =
    useAttaching(onFilesChange, draftId);
  // An upload that still runs counts, so a message may consist of nothing but a file that is on
  // its way.
  const hasFiles = files.length > 0 || pending.pendingFiles.length > 0;
  const { isDragging, dropHandlers } = useFileDrop(attachDropped);
  // `mentions` goes into the field, and `search` is rendered just above it.
  const { mentions, search } = useMentions(value);
  const hasContent = value.trim() !== '' || hasFiles;

  // The order of the checks matters. Behind an approval even a repeated Enter gets the notice, and
  // a repetition is dropped before the check for content. So a second Enter just after sending,
  // when the field is already empty, doesn't complain about an empty message.
  function submit() {
    if (isBehindApproval) {
      toast.error(t('chat.use-approval-card'), { id: 'use-approval-card' });
    } else if (disabled || isRepeated(hasContent ? value : undefined)) {
      return;
    } else if (hasContent) {
      // Has to be taken now and not in the callback, because it is meant to notice what the user
      // does while the files are still uploading.
      const hasMovedOn = noticeMovingOn();
      // A file that was pasted just before belongs to the message.
      void onceAttached(() => onSend(hasMovedOn));
    } else {
      toast.error(t('chat.message-cannot-be-empty'), { id: 'empty-message' });
    }
  }

  // Makes the empty parts of the box act like the field. Clicks on children keep their own
  // meaning, but gaps between the tool buttons count as the box, because their row ignores the
  // pointer.
  function focusField(event: MouseEvent) {
    if (event.target !== event.currentTarget || disabled) return;
    // Without this, pressing the mouse beside the field would take the focus away from it.
    event.preventDefault();
    // If the field has the focus already, the caret stays where the user has put it instead of
    // jumping to the end.
    if (document.activeElement !== field.current) focusAtEnd(field.current);
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the field in it is what is used.
    <div
      {...dropHandlers}
      onMouseDown={focusField}
      className={joinClassNames(
        'relative flex cursor-text flex-col gap-2 rounded-card border border-ds-hairline-default-default bg-ds-neutral-subtle-default p-2.5 transition-colors has-[[role=textbox]:focus]:border-ds-border-information-default-default',
        hasContent && 'border-ds-border-information-default-default',
        isDragging &&
          'border-ds-border-information-strong-default bg-ds-bg-information-subtle-default',
      )}
    >
      {header && (
        <div className="mx-1">
          <BottomBoxHeader {...header} />
        </div>
      )}
      {!isBehindApproval && (
        <AttachmentChips
          files={files}
          {...pending}
          // The pressed button goes with its file.
          onRemove={(file) => {
            // Through `useAttaching` and not `onFilesChange` directly, as for the other changes to
            // the files.
            remove(file);
            focusAtEnd(field.current);
          }}
          onRemovePending={(file) => {
            // An upload that still runs brings its own way to be removed, as it isn't in `files`
            // yet.
            file.remove();
            focusAtEnd(field.current);
          }}
        />
      )}
      {search}
      <RichChatInput
        ref={field}
        value={value}
        mentions={mentions}
        onChange={(text, _, isBack) => onChange(text, isBack)}
        onEnter={submit}
        onPasteFiles={attachPasted}
        placeholder={placeholder}
        disabled={disabled}
        className="mx-1"
      />
      {!isBehindApproval && (
        <div className="pointer-events-none flex flex-wrap items-center gap-0.5 *:pointer-events-auto">
          <ComposerToolButton
            icon={Paperclip}
            tooltip={t('chat.input-attach')}
            label={t('chat.input-attach-add-files-or-photos')}
            disabled={disabled}
            onClick={() => void attachChosen()}
          />
          {onToggleConnectorPanel && (
            <ComposerToolButton
              icon={Blocks}
              tooltip={t('chat.input-mcps')}
              label={t('chat.input-add-connector')}
              disabled={disabled}
              isOpen={connectorPanelOpen}
              onClick={onToggleConnectorPanel}
            />
          )}
          {onToggleSkillPanel && (
            <ComposerToolButton
              icon={Sparkles}
              tooltip={t('chat.input-attach-skills')}
              label={t('chat.input-add-skill')}
              disabled={disabled}
              isOpen={skillPanelOpen}
              onClick={onToggleSkillPanel}
            />
          )}
          <div className="ms-auto flex">
            <PrimaryActionButton
              hasContent={hasContent}
              taskControlState={taskControlState}
              isBusy={taskControlLoading}
              onSend={disabled ? undefined : submit}
              onPause={onPauseTask}
              onResume={onResumeTask}
            />
          </div>
        </div>
      )}
      {isDragging && (
        <div className="pointer-events-none absolute inset-0 flex items-center justify-center gap-2 rounded-card bg-ds-bg-information-subtle-default font-medium text-ds-information-text">
          <FileDown aria-hidden className="size-5" />
          {t('chat.drop-files-to-attach')}
        </div>
      )}
    </div>
  );
}
