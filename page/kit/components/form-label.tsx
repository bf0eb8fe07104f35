/*
 * Wraps the Radix label in the kit's text style and passes a caller's attributes on; CSS alone
 * does the dimming, whether the disabled control is inside the label, right after it or a peer
 * before it.
 */
import { Label } from 'radix-ui';
import type { ComponentProps } from 'react';
import { joinClassNames } from './class-names.ts';

/** The label of a control, dimmed while its control is disabled. */
export function FormLabel({ className, ...attributes }: ComponentProps<typeof Label.Root>) {
  return (
    <Label.Root
      {...attributes}
      className={joinClassNames(
        'font-medium text-ds-ink-default-default text-ds-text-meta',
        'has-disabled:cursor-not-allowed has-disabled:opacity-50 has-[+:disabled]:cursor-not-allowed has-[+:disabled]:opacity-50 peer-disabled:cursor-not-allowed peer-disabled:opacity-50',
        className,
      )}
    />
  );
}
