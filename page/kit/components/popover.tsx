/*
 * Wraps the Radix popover in the kit's look. Root, close button and anchor are passed on as they
 * are, while the trigger is either drawn as a form field or lends its behaviour to a child, and
 * the content goes into a portal with its own rules for scrolling, focus and closing. Both forms
 * of trigger carry data-popover-trigger, the mark PopoverContent looks for when a click on a
 * trigger should not close the panel.
 */
import { ChevronDown } from 'lucide-react';
import { Popover as PopoverPrimitive } from 'radix-ui';
import { type ComponentProps, type ReactNode, useId } from 'react';
import { FOCUS_RING_CLASS, joinClassNames } from './class-names.ts';
import {
  FieldTriggerFrame,
  type FieldTriggerProps,
  resolveTriggerStateStyles,
  TRIGGER_SIZE_CLASSES,
  type TriggerSize,
} from './field-trigger.tsx';
import { FLOATING_SURFACE_CLASS, useStackingLevel } from './surfaces.ts';

export const Popover = PopoverPrimitive.Root;
export const PopoverClose = PopoverPrimitive.Close;
/** The element next to which the panel opens, if that isn't its trigger. */
export const PopoverAnchor = PopoverPrimitive.Anchor;

/**
 * Where Radix and the field share a prop name, the field's type wins.
 */
export interface PopoverTriggerProps
  extends Omit<ComponentProps<typeof PopoverPrimitive.Trigger>, keyof FieldTriggerProps>,
    FieldTriggerProps {
  size?: TriggerSize;
  showChevron?: boolean;
  leadingIcon?: ReactNode;
}

/** A field that opens a panel. With `asChild`, its child does so instead. */
export function PopoverTrigger({
  asChild = false,
  size = 'default',
  state,
  title,
  tooltip,
  note,
  required,
  disabled,
  showChevron = true,
  leadingIcon,
  className,
  children,
  ...attributes
}: PopoverTriggerProps) {
  const ownId = useId();
  // An id is needed even if the caller gives none: the button names itself in aria-labelledby, so
  // that its value is read after the title.
  const id = attributes.id ?? ownId;
  // The props of the field, such as title, note, state and size, have no effect on this path; the
  // child brings its own look.
  if (asChild) {
    return (
      <PopoverPrimitive.Trigger
        {...attributes}
        data-popover-trigger=""
        asChild
        disabled={disabled}
        className={className}
      >
        {children}
      </PopoverPrimitive.Trigger>
    );
  }
  return (
    <FieldTriggerFrame
      title={title}
      tooltip={tooltip}
      note={note}
      required={required}
      state={state}
      disabled={disabled}
      className="w-full"
      titleClassName="font-semibold"
    >
      {({ titleId, ...links }) => (
        <PopoverPrimitive.Trigger
          // Read the field's name first, then its value.
          aria-labelledby={titleId && !attributes['aria-label'] ? `${titleId} ${id}` : undefined}
          {...links}
          {...attributes}
          id={id}
          data-popover-trigger=""
          disabled={disabled}
          className={joinClassNames(
            'flex w-full cursor-pointer items-center justify-between gap-2 whitespace-nowrap rounded-field border border-solid bg-ds-neutral-default-default px-ds-12 text-ds-ink-default-default transition-[background-color,border-color,box-shadow,opacity] disabled:pointer-events-none',
            FOCUS_RING_CLASS,
            TRIGGER_SIZE_CLASSES[size],
            !state &&
              'hover:bg-ds-neutral-default-hover hover:ring-1 hover:ring-ds-hairline-strong-default data-[state=open]:bg-ds-neutral-strong-default data-[state=open]:ring-1 data-[state=open]:ring-ds-ring-focus',
            resolveTriggerStateStyles(state, disabled).trigger,
            'data-placeholder:text-ds-ink-muted-default',
            className,
          )}
        >
          <span className="flex min-w-0 items-center gap-2">
            {leadingIcon && (
              <span className="shrink-0 text-ds-ink-default-default">{leadingIcon}</span>
            )}
            <span className="truncate">{children}</span>
          </span>
          {showChevron && <ChevronDown aria-hidden className="size-icon-md shrink-0" />}
        </PopoverPrimitive.Trigger>
      )}
    </FieldTriggerFrame>
  );
}

export interface PopoverContentProps extends ComponentProps<typeof PopoverPrimitive.Content> {
  /** For a panel under a field that keeps the focus: triggers of popovers don't close it. */
  preventCloseOnTriggerInteraction?: boolean;
}

export function PopoverContent({
  align = 'start',
  sideOffset = 4,
  preventCloseOnTriggerInteraction = false,
  onWheel,
  onTouchMove,
  onOpenAutoFocus,
  onCloseAutoFocus,
  onInteractOutside,
  className,
  style,
  ...attributes
}: PopoverContentProps) {
  // collisionPadding stands before the spread, so a caller can replace it, as a zIndex in style
  // can replace the stacking level. The handlers stand after it and call the caller's own.
  return (
    <PopoverPrimitive.Portal>
      <PopoverPrimitive.Content
        collisionPadding={8}
        {...attributes}
        align={align}
        sideOffset={sideOffset}
        // If it bubbled, the dialog or list behind the panel would scroll, or keep the panel from it.
        onWheel={(event) => {
          event.stopPropagation();
          onWheel?.(event);
        }}
        onTouchMove={(event) => {
          event.stopPropagation();
          onTouchMove?.(event);
        }}
        onOpenAutoFocus={(event) => {
          // Leaves the focus in the field that the panel belongs to, where Radix would move it
          // into the panel. The caller's handler still runs and can prevent that move too.
          if (preventCloseOnTriggerInteraction) event.preventDefault();
          onOpenAutoFocus?.(event);
        }}
        onCloseAutoFocus={(event) => {
          // While it faded out, the user may have begun to type elsewhere.
          if (document.activeElement !== document.body) event.preventDefault();
          // While nothing has the focus, the body is the active element; only then may Radix give
          // the focus back to the trigger.
          onCloseAutoFocus?.(event);
        }}
        onInteractOutside={(event) => {
          const { target } = event;
          // The trigger of any popover counts, not just this panel's own, and closest also finds
          // it from an icon or text element inside it. An event target need not be an element,
          // hence the check before closest.
          if (
            preventCloseOnTriggerInteraction &&
            target instanceof Element &&
            target.closest('[data-popover-trigger]')
          ) {
            // Preventing the event is what keeps Radix from closing the panel. The caller's
            // onInteractOutside isn't told about these clicks.
            return event.preventDefault();
          }
          onInteractOutside?.(event);
        }}
        className={joinClassNames(
          FLOATING_SURFACE_CLASS,
          'w-(--radix-popover-trigger-width) overflow-hidden overscroll-contain bg-ds-neutral-default-default',
          className,
        )}
        style={{ zIndex: useStackingLevel(), ...style }}
      />
    </PopoverPrimitive.Portal>
  );
}
