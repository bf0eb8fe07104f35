/*
 * Draws a native input inside a styled box, with a FieldBlock around it for the title, tooltip and
 * note, and FieldButtons at its end. Shared ids tie the parts together: fieldId goes to both the
 * block and the input, and noteId lets the input refer to its note. Key events pass a composition
 * check before Enter counts, and size, state and variant choose the classes of the box.
 */
import { type ComponentProps, useId } from 'react';
import { joinClassNames } from './class-names.ts';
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
  INPUT_SIZE_CLASSES,
  resolveInputStateStyles,
} from './field-styles.ts';

/**
 * The native size, title and required are left out because these names mean something else here:
 * size is a FieldSize, title goes to the block, and required becomes aria-required, without the
 * browser's own validation.
 */
export interface InputProps
  extends FieldBlockProps,
    FieldIconProps,
    Omit<ComponentProps<'input'>, 'size' | 'title' | 'required'> {
  size?: FieldSize;
  variant?: 'primary' | 'secondary';
  optional?: boolean;
  onEnter?: () => void;
}

export function Input({
  size = 'default',
  variant = 'primary',
  state = 'default',
  title,
  tooltip,
  note,
  required = false,
  optional = false,
  leadingIcon,
  backIcon,
  backIconAriaLabel,
  onBackIconClick,
  trailingButton,
  disabled,
  onEnter,
  onKeyDown,
  onCompositionStart,
  onCompositionEnd,
  className,
  ...attributes
}: InputProps) {
  const id = useId();
  const noteId = `${id}-note`;
  // A caller's id wins, so that outside references to the input hold; the note's id still comes
  // from the generated one.
  const fieldId = attributes.id ?? id;
  const isNumeric = attributes.type === 'number' || attributes.inputMode === 'numeric';
  // Disabled outranks an error in how the box is drawn, but the block and aria-invalid still get
  // the original state.
  const drawnState = disabled ? 'disabled' : state;
  const look = resolveInputStateStyles(drawnState);
  const { placeholderClass, compositionHandlers } = useCompositionPlaceholder({
    onCompositionStart,
    onCompositionEnd,
  });

  return (
    <FieldBlock
      fieldId={fieldId}
      noteId={noteId}
      title={title}
      tooltip={tooltip}
      note={note}
      required={required}
      optional={optional}
      state={state}
      className={look.block}
      noteClassName="overflow-hidden wrap-anywhere"
    >
      <div
        className={joinClassNames(
          'relative flex items-center gap-1 border border-solid shadow-xs transition-colors',
          look.field,
          INPUT_SIZE_CLASSES[size],
          fieldTreatmentClass(drawnState, variant),
        )}
      >
        {leadingIcon && (
          <span className="pointer-events-none absolute start-2 flex size-5 items-center justify-center text-ds-ink-default-default">
            {leadingIcon}
          </span>
        )}
        <input
          // A number alone has no direction: it stands where the page's texts begin.
          dir={isNumeric ? undefined : 'auto'}
          aria-invalid={state === 'error' || undefined}
          aria-required={required || undefined}
          aria-describedby={note ? noteId : undefined}
          {...attributes}
          {...compositionHandlers}
          id={fieldId}
          disabled={disabled}
          onKeyDown={(event) => {
            // An Enter that belongs to an input method's composition doesn't count. The caller's
            // onKeyDown gets every key, but only after onEnter, so it can't hold onEnter back.
            if (event.key === 'Enter' && !isCompositionKey(event)) onEnter?.();
            onKeyDown?.(event);
          }}
          className={joinClassNames(
            // Covers the padding of the box too, so that a click anywhere in it focuses the field.
            '-ms-3 h-full w-full min-w-0 flex-1 rounded-[inherit] bg-transparent ps-3 outline-none disabled:cursor-not-allowed',
            'placeholder-shown:text-ellipsis text-ds-ink-default-default placeholder:text-ds-ink-muted-default',
            // The icon is where the page begins, which need not be where the field's text does.
            leadingIcon && 'pl-9 rtl:pr-9 rtl:pl-3',
            !backIcon && !trailingButton && '-me-3 pe-3',
            placeholderClass,
            className,
          )}
        />
        <FieldButtons
          backIcon={backIcon}
          backIconAriaLabel={backIconAriaLabel}
          onBackIconClick={onBackIconClick}
          trailingButton={trailingButton}
          disabled={disabled}
        />
      </div>
    </FieldBlock>
  );
}
