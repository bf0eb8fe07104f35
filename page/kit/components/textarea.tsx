/*
 * Draws a text area either bare or inside a block with title, note, icons and buttons. Both forms
 * end in TextareaElement, which handles Enter, composition and the placeholder, so they behave
 * alike. The bare form returns early and ignores the props of the block; the enhanced one ties
 * title and note to the field through ids and derives its look from the state, where disabled
 * outranks the rest.
 */
import { type ComponentProps, type KeyboardEvent, useId } from 'react';
import { joinClassNames, mergeStyleVars } from './class-names.ts';
import { isCompositionKey, useCompositionPlaceholder } from './composition.ts';
import {
  FieldBlock,
  type FieldBlockProps,
  FieldButtons,
  type FieldIconProps,
} from './field-block.tsx';
import {
  type FieldSize,
  fieldTreatmentClass,
  INPUT_STYLE_VARS,
  resolveTextareaStateStyles,
  TEXTAREA_SIZE_CLASSES,
} from './field-styles.ts';
import './textarea.css';

/**
 * The native title and required are taken out because Textarea uses these names itself: title goes
 * to the block, and required reaches the element only as aria-required, so the browser's own check
 * for empty fields doesn't apply.
 */
type TextareaAttributes = Omit<ComponentProps<'textarea'>, 'title' | 'required'>;

export interface TextareaProps extends FieldBlockProps, FieldIconProps, TextareaAttributes {
  /** "none" draws the text area alone, without title, note and icons. */
  variant?: 'none' | 'enhanced';
  size?: FieldSize;
  /** Called on Enter; Shift+Enter still starts a new line. */
  onEnter?: () => void;
}

export function Textarea({
  variant = 'none',
  size = 'default',
  state = 'default',
  title,
  tooltip,
  note,
  required = false,
  leadingIcon,
  backIcon,
  backIconAriaLabel,
  onBackIconClick,
  trailingButton,
  className,
  style,
  ...attributes
}: TextareaProps) {
  // Called before the early return, although only the enhanced form uses it, because hooks must
  // run in the same order on each render.
  const id = useId();
  // In this form size and state have no effect either.
  if (variant === 'none') {
    return (
      <TextareaElement
        {...attributes}
        aria-required={required || undefined}
        className={joinClassNames(
          'min-h-[64px] rounded-field border border-ds-hairline-default-default py-2 ps-3 text-ds-text-base shadow-xs disabled:opacity-50',
          'focus-visible:ring-2 focus-visible:ring-ds-ring-focus',
          className,
        )}
        style={{ ...mergeStyleVars(INPUT_STYLE_VARS, { paddingInlineEnd: 4 }), ...style }}
      />
    );
  }

  const noteId = `${id}-note`;
  // A caller's id wins, so labels elsewhere that point to it keep working; the note's id still
  // comes from useId.
  const fieldId = attributes.id ?? id;
  const { disabled } = attributes;
  // Disabled replaces the state for drawing only: a disabled field in error looks disabled, while
  // FieldBlock and aria-invalid still get the error.
  const drawnState = disabled ? 'disabled' : state;
  const look = resolveTextareaStateStyles(drawnState);
  return (
    <FieldBlock
      fieldId={fieldId}
      noteId={noteId}
      title={title}
      tooltip={tooltip}
      note={note}
      required={required}
      state={state}
      className={look.block}
    >
      <div
        className={joinClassNames(
          'relative flex items-start gap-1 border border-solid shadow-xs transition-[background-color,border-color,box-shadow,opacity]',
          look.field,
          TEXTAREA_SIZE_CLASSES[size],
          fieldTreatmentClass(drawnState),
        )}
      >
        {leadingIcon && (
          <span className="pointer-events-none absolute top-2 start-2 flex size-5 items-center justify-center text-ds-ink-default-default">
            {leadingIcon}
          </span>
        )}
        <TextareaElement
          aria-invalid={state === 'error' || undefined}
          aria-required={required || undefined}
          aria-describedby={note ? noteId : undefined}
          {...attributes}
          id={fieldId}
          className={joinClassNames(
            // As in Input: the whole box is the text area.
            '-ms-3 min-w-0 flex-1 resize-none self-stretch py-2 ps-3',
            leadingIcon && 'pl-9 rtl:pr-9 rtl:pl-3',
            !backIcon && !trailingButton && '-me-2.5',
            className,
          )}
          style={{ paddingInlineEnd: 4, ...style }}
        />
        <FieldButtons
          backIcon={backIcon}
          backIconAriaLabel={backIconAriaLabel}
          onBackIconClick={onBackIconClick}
          trailingButton={trailingButton}
          disabled={disabled}
          className="mt-2"
        />
      </div>
    </FieldBlock>
  );
}

/** What both variants have in common: keys, composition, scrollbar. */
function TextareaElement({
  onEnter,
  onKeyDown,
  onCompositionStart,
  onCompositionEnd,
  className,
  ...attributes
}: TextareaAttributes & Pick<TextareaProps, 'onEnter'>) {
  // The caller's composition handlers are handed to the hook, and the element gets the handlers
  // that the hook returns.
  const { placeholderClass, compositionHandlers } = useCompositionPlaceholder({
    onCompositionStart,
    onCompositionEnd,
  });
  // Without onEnter, the key is left to the browser, which begins a new line. An Enter that
  // belongs to a composition confirms the composed text and must not submit.
  function handleKey(event: KeyboardEvent<HTMLTextAreaElement>) {
    if (onEnter && event.key === 'Enter' && !event.shiftKey && !isCompositionKey(event)) {
      // Keeps the browser from adding a line break to the text that is being submitted.
      event.preventDefault();
      onEnter();
    }
    // Runs for each key, Enter included; after a submit, the caller's handler finds
    // defaultPrevented already set.
    onKeyDown?.(event);
  }
  // The order matters: dir stands before the spread, so a caller can override it, while the key
  // handler and scrollbar mark stand after it and can't be replaced.
  return (
    <textarea
      dir="auto"
      {...attributes}
      {...compositionHandlers}
      onKeyDown={handleKey}
      data-scrollbar="ui-textarea"
      className={joinClassNames(
        'w-full bg-transparent text-ds-ink-default-default outline-none placeholder:text-ds-ink-muted-default disabled:cursor-not-allowed',
        placeholderClass,
        className,
      )}
    />
  );
}
