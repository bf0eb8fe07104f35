/*
 * Gives the Radix checkbox the look of the kit. Radix holds the state and writes it to data-state
 * on the root; the classes here read that attribute to choose the colours and the icon.
 */
import { Check, Minus } from 'lucide-react';
import { Checkbox as CheckboxPrimitive } from 'radix-ui';
import type { ComponentProps } from 'react';
import { FOCUS_RING_CLASS, joinClassNames, mergeStyleVars } from './class-names.ts';

/**
 * Set on the root, so that a caller's classes there or further inside can use them. The classes
 * below name the design tokens directly.
 */
const CHECKBOX_STYLE_VARS = {
  '--input-border-default': 'var(--ds-hairline-default-default)',
  '--input-bg-default': 'var(--ds-neutral-default-default)',
  '--input-border-hover': 'var(--ds-hairline-strong-default)',
  '--switch-on-fill-track-fill': 'var(--ds-bg-success-default-default)',
  '--switch-on-fill-thumb-fill': 'var(--ds-success-indicator-on-default)',
} as const;

export interface CheckboxProps extends ComponentProps<typeof CheckboxPrimitive.Root> {
  /**
   * Goes to the element around the icon, while className goes to the box.
   */
  iconClassName?: string;
}

/**
 * Both icons are mounted together, and each is hidden in the other's state, which they read
 * through the group/checkbox class of the root. Without that class, both would show.
 */
export function Checkbox({ iconClassName, className, style, ...attributes }: CheckboxProps) {
  return (
    <CheckboxPrimitive.Root
      {...attributes}
      className={joinClassNames(
        'group/checkbox peer size-icon-md shrink-0 cursor-pointer rounded-4 border border-ds-hairline-default-default border-solid bg-ds-neutral-default-default transition-colors',
        'hover:border-ds-hairline-strong-default disabled:cursor-not-allowed disabled:opacity-50',
        'not-data-[state=unchecked]:border-ds-border-success-default-default not-data-[state=unchecked]:bg-ds-bg-success-default-default',
        FOCUS_RING_CLASS,
        className,
      )}
      style={mergeStyleVars(CHECKBOX_STYLE_VARS, style)}
    >
      <CheckboxPrimitive.Indicator
        className={joinClassNames(
          'flex items-center justify-center text-ds-success-indicator-on-default *:size-icon-sm',
          iconClassName,
        )}
      >
        <Check aria-hidden className="group-data-[state=indeterminate]/checkbox:hidden" />
        <Minus aria-hidden className="group-data-[state=checked]/checkbox:hidden" />
      </CheckboxPrimitive.Indicator>
    </CheckboxPrimitive.Root>
  );
}
