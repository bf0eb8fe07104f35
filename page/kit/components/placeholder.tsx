import { joinClassNames } from './class-names.ts';

interface PlaceholderProps {
  /** For screen readers, if nothing else says what is being loaded. */
  label?: string;
  /** Its size. */
  className: string;
}

/** Stands for something that is being loaded. */
export function Placeholder({ label, className }: PlaceholderProps) {
  return (
    <span
      role={label && 'status'}
      className={joinClassNames(
        'block animate-pulse rounded-field bg-ds-neutral-muted-default motion-reduce:animate-none',
        className,
      )}
    >
      {label && <span className="sr-only">{label}</span>}
    </span>
  );
}
