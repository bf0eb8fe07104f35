/*
 * Wraps a scrolling box and keeps one flag, whether content remains below the visible part, which
 * fades the lower edge and shows an arrow. The flag is measured after each render, on scrolling
 * and when the box changes size.
 */
import { ChevronDown } from 'lucide-react';
import { type ComponentProps, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { joinClassNames } from './class-names.ts';

/** Shows at its lower edge whether its content goes on below. `className` limits its height. */
export function ScrollBox({ className, ...content }: ComponentProps<'div'>) {
  const box = useRef<HTMLDivElement>(null);
  const [goesOn, setGoesOn] = useState(false);
  const look = () => {
    const { scrollHeight = 0, scrollTop = 0, clientHeight = 0 } = box.current ?? {};
    // The spare pixel absorbs fractional scroll positions: 500 - 299.5 - 200 leaves 0.5, which
    // counts as the end.
    setGoesOn(scrollHeight - scrollTop - clientHeight > 1);
  };
  // Has no dependency list, so that changed content is measured before it is painted; an unchanged
  // flag ends the cycle.
  useLayoutEffect(look);
  // biome-ignore lint/correctness/useExhaustiveDependencies: it only reads the element.
  useEffect(() => {
    const sizes = new ResizeObserver(look);
    if (box.current) sizes.observe(box.current);
    return () => sizes.disconnect();
  }, []);
  return (
    <div className="relative min-w-0">
      <div
        {...content}
        ref={box}
        onScroll={look}
        className={joinClassNames(
          'overflow-y-auto',
          className,
          goesOn && '[mask-image:linear-gradient(#000_calc(100%-40px),transparent)]',
        )}
      />
      {goesOn && (
        <ChevronDown
          aria-hidden
          className="pointer-events-none absolute inset-x-0 bottom-0 mx-auto size-4"
        />
      )}
    </div>
  );
}
