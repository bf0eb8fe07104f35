/*
 * Dresses the Radix select in the kit's styles: a trigger framed as a form field, a floating list
 * and its rows. Open state, chosen value and keyboard handling stay with Radix, and the parts
 * reach each other through its context. So trigger and content belong inside the root, and items
 * inside the content. Much of the styling reacts to attributes that Radix sets, such as
 * `data-state`, and no React state is kept here.
 */
import { Check, ChevronDown, ChevronUp } from 'lucide-react';
import { Select as SelectPrimitive } from 'radix-ui';
import type { ComponentProps } from 'react';
import { joinClassNames, mergeStyleVars } from './class-names.ts';
import { INPUT_STYLE_VARS } from './field-styles.ts';
import {
  FieldTriggerFrame,
  type FieldTriggerProps,
  resolveTriggerStateStyles,
  TRIGGER_SIZE_CLASSES,
  type TriggerSize,
} from './field-trigger.tsx';
import { FLOATING_SURFACE_CLASS, MENU_ROW_CLASS, useStackingLevel } from './surfaces.ts';

export const Select = SelectPrimitive.Root;
export const SelectValue = SelectPrimitive.Value;
export const SelectGroup = SelectPrimitive.Group;

/**
 * `fill` and `interaction` are separate because a trigger with a `state`, or a disabled one, still
 * gets the fill class but not the hover and open colours.
 */
const VARIANTS = {
  primary: {
    fill: 'bg-ds-neutral-default-default',
    interaction: 'hover:bg-ds-neutral-default-hover data-[state=open]:bg-ds-neutral-strong-default',
  },
  secondary: {
    fill: 'bg-ds-neutral-subtle-default',
    interaction: 'hover:bg-ds-neutral-subtle-hover data-[state=open]:bg-ds-neutral-default-default',
  },
};

const RING_CLASS =
  'hover:ring-1 hover:ring-ds-hairline-strong-default focus-visible:ring-1 focus-visible:ring-ds-ring-focus data-[state=open]:ring-1 data-[state=open]:ring-ds-ring-focus';

/**
 * The field's keys are removed from the Radix props first, so the field's own types hold for names
 * that both declare. Extending two types that disagree on a property would not compile.
 */
export interface SelectTriggerProps
  extends Omit<ComponentProps<typeof SelectPrimitive.Trigger>, keyof FieldTriggerProps>,
    FieldTriggerProps {
  size?: TriggerSize;
  variant?: keyof typeof VARIANTS;
  /** By default, it is as wide as its content. */
  wrapperClassName?: string;
}

/**
 * The field props are taken out by name, so what remains in `attributes` goes to the button and
 * not to the frame. `disabled` goes to both.
 */
export function SelectTrigger({
  size = 'default',
  variant = 'primary',
  state,
  title,
  tooltip,
  note,
  required,
  disabled,
  wrapperClassName,
  className,
  style,
  children,
  ...attributes
}: SelectTriggerProps) {
  // The frame hands its title's id to the render function. It is dropped when the caller gives an
  // `aria-label`, because `aria-labelledby` would win over that label. `attributes` comes after
  // `links`, so the caller's value replaces the frame's where both set the same attribute.
  return (
    <FieldTriggerFrame
      title={title}
      tooltip={tooltip}
      note={note}
      required={required}
      state={state}
      disabled={disabled}
      className={wrapperClassName ?? 'w-fit'}
      titleClassName="font-bold"
    >
      {({ titleId, ...links }) => (
        <SelectPrimitive.Trigger
          aria-labelledby={attributes['aria-label'] ? undefined : titleId}
          {...links}
          {...attributes}
          disabled={disabled}
          className={joinClassNames(
            'flex w-full cursor-pointer items-center justify-between gap-2 whitespace-nowrap rounded-field border border-solid px-ds-12 text-ds-ink-default-default outline-none transition-[background-color,border-color,box-shadow,opacity] disabled:pointer-events-none [&>span]:min-w-0 [&>span]:truncate',
            TRIGGER_SIZE_CLASSES[size],
            VARIANTS[variant].fill,
            !state && !disabled && [VARIANTS[variant].interaction, RING_CLASS],
            // These keep their colours, but must still show the keyboard focus.
            state && 'focus-visible:ring-1 focus-visible:ring-ds-ring-focus',
            resolveTriggerStateStyles(state, disabled).trigger,
            'data-placeholder:text-ds-ink-muted-default',
            className,
          )}
          style={mergeStyleVars(INPUT_STYLE_VARS, style)}
        >
          {children}
          <SelectPrimitive.Icon asChild>
            <ChevronDown className="size-icon-md shrink-0 text-ds-ink-default-default" />
          </SelectPrimitive.Icon>
        </SelectPrimitive.Trigger>
      )}
    </FieldTriggerFrame>
  );
}

/**
 * `collisionPadding` stands before the spread and is a default, while `position` and `sideOffset`
 * stand after it and hold. The stacking level can still be replaced through `style`, whose entries
 * are spread after it.
 */
export function SelectContent({
  position = 'popper',
  className,
  style,
  children,
  ...attributes
}: ComponentProps<typeof SelectPrimitive.Content>) {
  // Offset and minimum width are for the popper position, in which Radix supplies the trigger's
  // width as a CSS variable. A trigger 90 px wide gives a list of at least 128 px, one of 300 px a
  // list of at least 300 px.
  const isPopper = position === 'popper';
  // `useStackingLevel` is a hook called while this JSX is built, so it must stay on a path that
  // runs in every render.
  return (
    <SelectPrimitive.Portal>
      <SelectPrimitive.Content
        collisionPadding={8}
        {...attributes}
        position={position}
        sideOffset={isPopper ? 4 : undefined}
        className={joinClassNames(
          FLOATING_SURFACE_CLASS,
          'max-h-(--radix-select-content-available-height) overflow-y-auto overflow-x-hidden bg-ds-neutral-subtle-default',
          isPopper && 'min-w-[max(128px,var(--radix-select-trigger-width))]',
          className,
        )}
        style={mergeStyleVars(INPUT_STYLE_VARS, { zIndex: useStackingLevel(), ...style })}
      >
        <SelectPrimitive.ScrollUpButton className="flex justify-center py-1">
          <ChevronUp aria-hidden className="size-icon-md" />
        </SelectPrimitive.ScrollUpButton>
        <SelectPrimitive.Viewport className="p-1">{children}</SelectPrimitive.Viewport>
        <SelectPrimitive.ScrollDownButton className="flex justify-center py-1">
          <ChevronDown aria-hidden className="size-icon-md" />
        </SelectPrimitive.ScrollDownButton>
      </SelectPrimitive.Content>
    </SelectPrimitive.Portal>
  );
}

/**
 * Radix repeats the content of `ItemText` in the trigger once the item is chosen. The check mark
 * therefore stands outside it, or it would show up there too.
 */
export function SelectItem({
  className,
  children,
  ...attributes
}: ComponentProps<typeof SelectPrimitive.Item>) {
  // The check is positioned absolutely, and the padding at the end keeps the text clear of it:
  // with 4 px steps, 8 px of inset and 16 px of icon use 24 of the 32 px.
  return (
    <SelectPrimitive.Item
      {...attributes}
      className={joinClassNames(
        MENU_ROW_CLASS,
        'min-h-control-lg w-full py-1.5 pe-8 ps-2',
        className,
      )}
    >
      <span className="absolute end-2 flex size-4 items-center justify-center">
        <SelectPrimitive.ItemIndicator>
          <Check aria-hidden />
        </SelectPrimitive.ItemIndicator>
      </span>
      <SelectPrimitive.ItemText>{children}</SelectPrimitive.ItemText>
    </SelectPrimitive.Item>
  );
}

/**
 * Must be inside a `SelectGroup`: Radix links the label to its group through context and throws
 * without one.
 */
export function SelectLabel({
  className,
  ...attributes
}: ComponentProps<typeof SelectPrimitive.Label>) {
  return (
    <SelectPrimitive.Label
      {...attributes}
      className={joinClassNames('px-2 py-1.5 font-semibold text-[14px] leading-5', className)}
    />
  );
}
