/*
 * Puts an icon button inside a tooltip; the text is both the tooltip's content and the button's
 * accessible name, so screen readers get the explanation from the button itself.
 */
import { Info } from 'lucide-react';
import { FOCUS_RING_CLASS, joinClassNames } from './class-names.ts';
import { TooltipSimple } from './tooltip.tsx';

/** Explains a title behind an icon beside it. */
export function InfoHint({ text }: { text: string }) {
  return (
    <TooltipSimple content={text}>
      <button
        type="button"
        aria-label={text}
        className={joinClassNames(
          'shrink-0 rounded-full text-ds-ink-muted-default',
          FOCUS_RING_CLASS,
        )}
      >
        <Info aria-hidden className="size-icon-md" />
      </button>
    </TooltipSimple>
  );
}
