/*
 * Draws a bar whose filled part is as wide as the value in percent, and gives the same number to
 * the Radix root.
 */
import { Progress as ProgressPrimitive } from 'radix-ui';
import { joinClassNames } from './class-names.ts';

interface Props {
  /** 0 to 100. */
  value: number;
  'aria-label': string;
  className?: string;
}

export function Progress({ value, className, 'aria-label': ariaLabel }: Props) {
  // NaN falls back to 0, and the rest is held between 0 and 100: 130 becomes 100 and -5 becomes 0.
  const percent = Math.min(100, Math.max(0, value || 0));
  return (
    <ProgressPrimitive.Root
      value={percent}
      aria-label={ariaLabel}
      className={joinClassNames(
        'h-1 w-full overflow-hidden rounded-full bg-ds-neutral-muted-default',
        className,
      )}
    >
      <ProgressPrimitive.Indicator
        className="h-full rounded-full bg-ds-accent-default-default transition-[width] duration-300 ease-kit-out motion-reduce:transition-none"
        style={{ width: `${percent}%` }}
      />
    </ProgressPrimitive.Root>
  );
}
