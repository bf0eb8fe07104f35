import { type ReactNode, useId } from 'react';
import { FOCUS_RING_CLASS, joinClassNames } from '#page/kit/components/class-names.ts';
import { Fold, FoldChevron } from '../cards/fold.tsx';

interface Props {
  open: boolean;
  onToggle(): void;
  title: ReactNode;
  /** Only shows its chevron on hover. */
  isQuiet?: boolean;
  className?: string;
  children: ReactNode;
}

/** An expandable line of the work log. */
export function FoldRow({ open, onToggle, title, isQuiet = false, className, children }: Props) {
  const bodyId = useId();
  return (
    <div>
      <button
        type="button"
        aria-expanded={open}
        aria-controls={bodyId}
        onClick={onToggle}
        className={joinClassNames(
          'group/row flex w-full min-w-0 cursor-pointer items-center gap-2 rounded-4 py-1 text-start text-ds-text-base',
          FOCUS_RING_CLASS,
          '-outline-offset-2',
          className,
        )}
      >
        {title}
        <FoldChevron
          open={open}
          className={
            isQuiet && !open
              ? 'opacity-0 group-hover/row:opacity-100 group-focus-visible/row:opacity-100'
              : undefined
          }
        />
      </button>
      <Fold id={bodyId} open={open}>
        {children}
      </Fold>
    </div>
  );
}
