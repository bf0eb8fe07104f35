/*
 * Draws a line of the log as a button that unfolds its children, or as a plain line without them.
 * The open prop is a request: useReadFold takes it with the toggle callback and returns the state
 * to show, which can stay open while text in the body is selected. The button, chevron and fold
 * all use that returned state, so they agree with each other even when the prop differs.
 */
import { type ReactNode, useId } from 'react';
import { FOCUS_RING_CLASS, joinClassNames } from '#page/kit/components/class-names.ts';
import { Fold, FoldChevron } from '../cards/fold.tsx';
import { useReadFold } from './use-read-fold.ts';

interface Props {
  open: boolean;
  onToggle(): void;
  title: ReactNode;
  /** Only shows its chevron on hover. */
  isQuiet?: boolean;
  className?: string;
  /** Without any, the line can't be opened. */
  children?: ReactNode;
}

const LINE_CLASS = 'flex w-full min-w-0 items-center gap-2 py-1 text-start text-ds-text-base';

/** An expandable line of the work log. */
export function FoldRow({ open, onToggle, title, isQuiet = false, className, children }: Props) {
  const bodyId = useId();
  const { body, isOpen, toggle } = useReadFold(open, onToggle);
  // Comes after the hooks, which have to run in the same order with and without children.
  if (!children) return <div className={joinClassNames(LINE_CLASS, className)}>{title}</div>;
  return (
    <div>
      <button
        type="button"
        aria-expanded={isOpen}
        aria-controls={bodyId}
        onClick={toggle}
        className={joinClassNames(
          LINE_CLASS,
          'group/row cursor-pointer rounded-4',
          FOCUS_RING_CLASS,
          '-outline-offset-2',
          className,
        )}
      >
        {title}
        <FoldChevron
          open={isOpen}
          className={
            isQuiet && !isOpen
              ? 'opacity-0 group-hover/row:opacity-100 group-focus-visible/row:opacity-100'
              : undefined
          }
        />
      </button>
      <Fold id={bodyId} open={isOpen}>
        <div ref={body}>{children}</div>
      </Fold>
    </div>
  );
}
