/*
 * Shows a list of values as removable chips and leaves the change of the list to its owner through
 * onRemove. The field components use it for their selected or typed values.
 */
import { X } from 'lucide-react';
import { FOCUS_RING_CLASS, joinClassNames } from '#page/kit/components/class-names.ts';

interface ValueChipsProps {
  /**
   * Must be free of duplicates, because each value is the key of its list item.
   */
  values: string[];
  /**
   * Without it, a chip shows the value itself.
   */
  labelOf?: (value: string) => string;
  disabled: boolean;
  onRemove: (value: string) => void;
}

/** The chosen values under their field. A click removes one. */
export function ValueChips({
  values,
  labelOf = (value) => value,
  disabled,
  onRemove,
}: ValueChipsProps) {
  // Leaves no empty list behind, which would otherwise take up a gap in the parent's layout.
  if (values.length === 0) return null;
  return (
    <ul className="flex flex-wrap gap-ds-6">
      {values.map((value) => (
        <li key={value} className="min-w-0">
          <button
            type="button"
            disabled={disabled}
            onClick={() => onRemove(value)}
            className={joinClassNames(
              'flex max-w-full cursor-pointer items-center gap-1 rounded-full bg-ds-neutral-muted-default px-ds-8 py-0.5 text-ds-text-meta hover:bg-ds-neutral-muted-hover disabled:pointer-events-none disabled:opacity-50',
              FOCUS_RING_CLASS,
            )}
          >
            <bdi className="truncate">{labelOf(value)}</bdi>
            <X aria-hidden className="size-icon-xs shrink-0" />
          </button>
        </li>
      ))}
    </ul>
  );
}
