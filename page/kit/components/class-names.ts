import { type ClassValue, clsx } from 'clsx';
import type { CSSProperties } from 'react';
import { extendTailwindMerge } from 'tailwind-merge';

// The sizes that tokens.css adds: without them a name such as "text-ds-text-meta" counts as a colour.
const resolveConflicts = extendTailwindMerge({
  extend: {
    theme: {
      text: [
        'ds-text-meta',
        'ds-text-base',
        'ds-text-body-large',
        'ds-text-title',
        'ds-text-section',
        'ds-text-page',
        'ds-text-display',
        'ds-code-small',
        'ds-code-base',
        'ds-code-large',
      ],
      spacing: [
        'ds-6',
        'ds-8',
        'ds-12',
        'ds-16',
        'ds-xs',
        'stack-related',
        'card-inset',
        'control-sm',
        'control-md',
        'control-lg',
        'control-xl',
        'row-header',
        'icon-xs',
        'icon-sm',
        'icon-md',
        'icon-xl',
      ],
      radius: ['4', 'compact-control', 'menu-row', 'field', 'popover', 'card', 'dialog'],
      shadow: [
        'control',
        'control-hover',
        'control-pressed',
        'card',
        'popover',
        'floating',
        'dialog',
      ],
    },
  },
});

/**
 * One class list from texts, lists and conditions. Of two classes that set the same property the
 * later one stays, so the caller's `className`, passed last, wins; an important class ("!") yields
 * only to another important one.
 */
export function joinClassNames(...parts: ClassValue[]): string {
  return resolveConflicts(clsx(parts));
}

/** Merges the caller's style into a component's variables. */
export function mergeStyleVars(
  base: Readonly<Record<`--${string}`, string>>,
  style?: CSSProperties,
): CSSProperties {
  return style ? { ...base, ...style } : base;
}

/** For a button that stays on until it is pressed again. */
export const PRESSED_CLASS = 'aria-pressed:bg-ds-neutral-muted-default';

/** The scrollbar has its place in the padding, so that nothing moves when it comes. */
export const PADDED_SCROLL_CLASS = 'overflow-y-auto p-ds-16 pe-[10px] [scrollbar-gutter:stable]';

/** Shown while a control is focused by keyboard. */
export const FOCUS_RING_CLASS =
  'outline-none focus-visible:outline-solid focus-visible:outline-2 outline-offset-2 focus-visible:outline-ds-ring-focus';
