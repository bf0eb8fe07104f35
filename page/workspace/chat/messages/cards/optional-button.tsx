import type { HTMLAttributes } from 'react';
import { FOCUS_RING_CLASS, joinClassNames } from '#page/kit/components/class-names.ts';

interface Props extends HTMLAttributes<HTMLElement> {
  /** Only applies to the button. */
  buttonClassName?: string;
}

/** A button, or the same without one where a click has nothing to do. */
export function OptionalButton({ className, buttonClassName, ...attributes }: Props) {
  if (!attributes.onClick) return <div {...attributes} className={className} />;
  return (
    <button
      type="button"
      {...attributes}
      className={joinClassNames(className, 'cursor-pointer', FOCUS_RING_CLASS, buttonClassName)}
    />
  );
}
