/*
 * Draws a switch on top of Radix, which handles presses and marks track and thumb with
 * `data-state`; the classes turn that mark into colour and movement. Size and variant only choose
 * classes, and the caller's own come after them. While busy, the switch looks disabled and reports
 * no change, but remains focusable.
 */
import { Switch as SwitchPrimitive } from 'radix-ui';
import type { ComponentProps } from 'react';
import { FOCUS_RING_CLASS, joinClassNames, mergeStyleVars } from './class-names.ts';

const SWITCH_STYLE_VARS = {
  '--switch-on-fill-track-fill': 'var(--ds-bg-success-default-default)',
  '--switch-off-fill-track-fill': 'var(--ds-hairline-strong-default)',
  '--switch-on-fill-thumb-fill': 'var(--ds-success-indicator-on-default)',
} as const;

/**
 * The thumb travels the track's width less its two 2-pixel borders and the thumb itself: 44 - 4 -
 * 20 = 20, and 32 - 4 - 12 = 16. Change these numbers together. Right-to-left pages need the
 * opposite sign.
 */
const SIZES = {
  default: {
    track: 'h-[24px] w-[44px]',
    thumb:
      'size-[20px] data-[state=checked]:translate-x-[20px] rtl:data-[state=checked]:-translate-x-[20px]',
  },
  sm: {
    track: 'h-[16px] w-[32px]',
    thumb:
      'size-[12px] data-[state=checked]:translate-x-[16px] rtl:data-[state=checked]:-translate-x-[16px]',
  },
};

/**
 * The thumb's colours here show only while the switch is off: the shared class for the checked
 * state is marked important and wins.
 */
const VARIANTS = {
  default: {
    // Visible on any surface, unlike the neutral fills, which the surfaces use themselves.
    track: 'border-transparent bg-ds-hairline-strong-default',
    thumb: 'bg-ds-neutral-subtle-default dark:bg-ds-ink-subtle-default',
  },
  outline: {
    track:
      'border-ds-hairline-default-default bg-ds-neutral-default-default data-[state=checked]:border-ds-border-success-default-default',
    thumb: 'bg-ds-ink-subtle-default',
  },
};

export interface SwitchProps extends ComponentProps<typeof SwitchPrimitive.Root> {
  size?: keyof typeof SIZES;
  variant?: keyof typeof VARIANTS;
  /** While its last change is being saved: it can't be changed, but keeps the focus, unlike a disabled one. */
  isBusy?: boolean;
}

export function Switch({
  size = 'default',
  variant = 'default',
  isBusy = false,
  onCheckedChange,
  className,
  style,
  ...attributes
}: SwitchProps) {
  // Leaving out the callback holds the value only where the caller controls `checked`. The busy
  // attributes follow the spread, so the caller's attributes can't undo them.
  return (
    <SwitchPrimitive.Root
      {...attributes}
      aria-disabled={isBusy || undefined}
      onCheckedChange={isBusy ? undefined : onCheckedChange}
      className={joinClassNames(
        'peer inline-flex shrink-0 cursor-pointer items-center rounded-full border-2 border-solid transition-colors disabled:cursor-not-allowed disabled:opacity-50 aria-disabled:cursor-not-allowed aria-disabled:opacity-50',
        FOCUS_RING_CLASS,
        SIZES[size].track,
        VARIANTS[variant].track,
        'data-[state=checked]:bg-ds-bg-success-default-default',
        className,
      )}
      style={mergeStyleVars(SWITCH_STYLE_VARS, style)}
    >
      <SwitchPrimitive.Thumb
        className={joinClassNames(
          'pointer-events-none block rounded-full shadow-control transition-transform duration-160 ease-kit-out data-[state=checked]:bg-ds-success-indicator-on-default! motion-reduce:transition-none',
          SIZES[size].thumb,
          VARIANTS[variant].thumb,
        )}
      />
    </SwitchPrimitive.Root>
  );
}
