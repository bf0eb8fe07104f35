/*
 * Draws a row of page names that ends, by default, in the page's h1. The segments are split in
 * two: those before the last go into a labelled nav list, as buttons if they have a click handler
 * and as plain text otherwise, and the last becomes a heading outside that list.
 */
import { ChevronRight } from 'lucide-react';
import type { Ref } from 'react';
import { FOCUS_RING_CLASS, joinClassNames } from './class-names.ts';
import { IconGlyph } from './icon-glyph.tsx';

interface Segment {
  label: string;
  /**
   * Without it, the segment is drawn as text that can't be pressed.
   */
  onClick?: () => void;
}

export interface BreadcrumbProps {
  /** From the outermost page to this one. */
  segments: Segment[];
  ariaLabel: string;
  /** Lets the page move the focus to its heading. */
  headingRef?: Ref<HTMLHeadingElement>;
  /** Whether the last segment is the heading of the page. */
  currentAsHeading?: boolean;
  className?: string;
}

export function Breadcrumb({
  segments,
  ariaLabel,
  headingRef,
  currentAsHeading = true,
  className,
}: BreadcrumbProps) {
  // With segments A, B and C, the list gets A and B, and C becomes the heading. A single segment
  // leaves the list empty, so neither the nav nor the separator before the heading is drawn. With
  // currentAsHeading off, all three are listed, and C gets aria-current if it has no onClick.
  const listed = currentAsHeading ? segments.slice(0, -1) : segments;
  // Undefined for an empty array too, and then no h1 is drawn.
  const heading = currentAsHeading ? segments.at(-1)?.label : undefined;
  return (
    <div className={joinClassNames('flex min-w-0 items-center gap-ds-xs', className)}>
      {listed.length > 0 && (
        <nav aria-label={ariaLabel} className="min-w-0 shrink-0">
          <ol className="flex min-w-0 items-center gap-ds-xs">
            {listed.map(({ label, onClick }, index) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: a segment is its place.
              <li key={index} className="flex min-w-0 items-center gap-ds-xs">
                {index > 0 && <Separator />}
                {onClick ? (
                  <button
                    type="button"
                    dir="auto"
                    title={label}
                    onClick={onClick}
                    className={joinClassNames(
                      'max-w-40 cursor-pointer truncate rounded-4 text-ds-ink-muted-default text-ds-text-base hover:text-ds-ink-default-default hover:underline',
                      FOCUS_RING_CLASS,
                    )}
                  >
                    {label}
                  </button>
                ) : (
                  <span
                    dir="auto"
                    title={label}
                    aria-current={index === segments.length - 1 ? 'page' : undefined}
                    className="max-w-40 truncate text-ds-ink-muted-default text-ds-text-base"
                  >
                    {label}
                  </span>
                )}
              </li>
            ))}
          </ol>
        </nav>
      )}
      {heading !== undefined && (
        <>
          {listed.length > 0 && <Separator />}
          <h1
            ref={headingRef}
            tabIndex={-1}
            dir="auto"
            title={heading}
            className="min-w-0 truncate font-semibold text-ds-ink-default-default text-ds-text-base outline-none"
          >
            {heading}
          </h1>
        </>
      )}
    </div>
  );
}

/**
 * Flipped in right-to-left text, so that it still points to the next segment.
 */
function Separator() {
  return (
    <IconGlyph
      icon={ChevronRight}
      recipe="main-compact"
      className="text-ds-ink-muted-default rtl:-scale-x-100"
    />
  );
}
