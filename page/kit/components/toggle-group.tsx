/*
 * Gives the Radix toggle group and its items the kit's look. Which items are on, and how the
 * keyboard moves between them, stays with the primitives, which receive the other props unchanged.
 * An item has to be rendered inside a group, since it reads the group's context.
 */
import { ToggleGroup as ToggleGroupPrimitive } from 'radix-ui';
import type { ComponentProps } from 'react';
import { FOCUS_RING_CLASS, joinClassNames } from './class-names.ts';

/** Buttons of which one ("single") or several ("multiple") can be on. */
export function ToggleGroup({
  className,
  ...attributes
}: ComponentProps<typeof ToggleGroupPrimitive.Root>) {
  return (
    <ToggleGroupPrimitive.Root
      {...attributes}
      className={joinClassNames('flex w-fit items-center gap-1', className)}
    />
  );
}

/**
 * The look of an item that is on depends on data-state, which Radix sets from the group's value,
 * so no state is kept here.
 */
export function ToggleGroupItem({
  className,
  ...attributes
}: ComponentProps<typeof ToggleGroupPrimitive.Item>) {
  return (
    <ToggleGroupPrimitive.Item
      {...attributes}
      className={joinClassNames(
        'inline-flex h-control-sm min-w-control-sm cursor-pointer items-center justify-center gap-1 rounded-compact-control px-ds-8 font-medium text-ds-ink-muted-default text-ds-text-base transition-colors',
        'hover:bg-ds-neutral-default-hover hover:text-ds-ink-default-default data-[state=on]:bg-ds-neutral-muted-default data-[state=on]:text-ds-ink-default-default',
        'disabled:pointer-events-none disabled:opacity-50 [&_svg:not([class*=size-])]:size-icon-sm',
        FOCUS_RING_CLASS,
        className,
      )}
    />
  );
}
