import { joinClassNames } from '#page/kit/components/class-names.ts';

/** Green if set up. Hidden from screen readers, since the text beside it says the same. */
export function StatusDot({ isOn }: { isOn: boolean }) {
  return (
    <span
      aria-hidden
      className={joinClassNames(
        'size-2 shrink-0 rounded-full',
        isOn ? 'bg-ds-bg-success-default-default' : 'bg-ds-hairline-strong-default',
      )}
    />
  );
}
