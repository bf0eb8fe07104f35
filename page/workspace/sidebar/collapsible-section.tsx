/*
 * Shows a section whose heading folds its content away. A single state drives the button's
 * aria-expanded, the arrow, the inert attribute and the height of the content.
 */
import { ChevronDown } from 'lucide-react';
import { type ReactNode, useId, useState } from 'react';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import { IconGlyph } from '#page/kit/components/icon-glyph.tsx';

interface Props {
  label: string;
  children: ReactNode;
}

export function CollapsibleSection({ label, children }: Props) {
  // Starts open and isn't stored, so a section that is mounted again is open again.
  const [isExpanded, setIsExpanded] = useState(true);
  const contentId = useId();
  // The content stays mounted while folded, and so keeps its state. Moving the grid row between
  // 0fr and 1fr animates to the content's own height without measuring it, while the inner element
  // cuts off what doesn't fit. Without inert, the hidden buttons could still be reached with Tab.
  return (
    <section aria-label={label} className="shrink-0">
      <button
        type="button"
        aria-expanded={isExpanded}
        aria-controls={contentId}
        onClick={() => setIsExpanded(!isExpanded)}
        className="group/section flex h-7 w-full cursor-pointer items-center gap-1 rounded-[12px] px-3 text-ds-ink-subtle-default text-ds-text-meta outline-none focus-visible:ring-2 focus-visible:ring-ds-ring-focus focus-visible:ring-inset"
      >
        {label}
        <IconGlyph
          icon={ChevronDown}
          recipe="main-compact"
          className={joinClassNames(
            'transition-[rotate,opacity]',
            isExpanded
              ? 'opacity-0 group-hover/section:opacity-100 group-focus-visible/section:opacity-100'
              : '-rotate-90 rtl:rotate-90',
          )}
        />
      </button>
      <div
        id={contentId}
        inert={!isExpanded}
        className={joinClassNames(
          'grid transition-[grid-template-rows] duration-180 ease-in-out motion-reduce:transition-none',
          isExpanded ? 'grid-rows-[1fr]' : 'grid-rows-[0fr]',
        )}
      >
        <div className="overflow-hidden">{children}</div>
      </div>
    </section>
  );
}
