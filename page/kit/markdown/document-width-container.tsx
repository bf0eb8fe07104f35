import type { ComponentProps } from 'react';
import { joinClassNames } from '../components/class-names.ts';

/** A column narrow enough for comfortable reading. */
export function DocumentWidthContainer({ className, ...attributes }: ComponentProps<'div'>) {
  return (
    <div {...attributes} className={joinClassNames('mx-auto w-full max-w-[76ch]', className)} />
  );
}
