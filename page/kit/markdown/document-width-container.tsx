import type { ComponentProps } from 'react';
import { joinClassNames } from '../components/class-names.ts';

/** A column no wider than lines are easily read. */
export function DocumentWidthContainer({ className, ...attributes }: ComponentProps<'div'>) {
  return (
    <div {...attributes} className={joinClassNames('mx-auto w-full max-w-[76ch]', className)} />
  );
}
