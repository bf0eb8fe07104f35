/*
 * Draws a labelled progress bar and reports its value to assistive technology.
 */
import './install-progress-bar.css';

/** 0 to 100. */
export function InstallProgressBar({ value, label }: { value: number; label: string }) {
  // The full-width fill is shifted left and clipped: 30 gives -70%, leaving 30% visible.
  return (
    <div
      role="progressbar"
      aria-label={label}
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={value}
      className="relative h-3 w-full overflow-hidden rounded-full bg-ds-neutral-muted-default"
    >
      <div
        className="install-progress-fill h-full rounded-full transition-transform duration-200 rtl:scale-x-[-1]"
        style={{ translate: `${value - 100}%` }}
      />
    </div>
  );
}
