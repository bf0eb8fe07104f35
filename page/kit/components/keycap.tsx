import type { ComponentProps } from 'react';
import { joinClassNames } from './class-names.ts';

export interface KeycapProps extends ComponentProps<'kbd'> {
  /** "button": a pill for the inside of a button. */
  appearance?: 'keycap' | 'button';
  size?: 'default' | 'compact';
}

/** A key or key combination as it is drawn on a keyboard. */
export function Keycap({
  appearance = 'keycap',
  size = 'default',
  className,
  ...attributes
}: KeycapProps) {
  return (
    <kbd
      dir="ltr"
      {...attributes}
      className={joinClassNames(
        'inline-flex shrink-0 items-center justify-center self-center rounded-[6px] bg-ds-neutral-strong-default px-1 font-medium font-sans text-ds-ink-muted-default text-ds-text-meta leading-none ring-1 ring-ds-hairline-default-default',
        size === 'compact' ? 'h-4 min-w-4' : 'h-5 min-w-5',
        appearance === 'button' &&
          'rounded-full bg-ds-accent-subtle-default text-ds-accent-on-subtle opacity-60 ring-ds-hairline-muted-default',
        className,
      )}
    />
  );
}
