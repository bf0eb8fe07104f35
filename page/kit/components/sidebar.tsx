/*
 * Supplies the parts of a sidebar: a rounded panel, sections, labelled groups, separators and a
 * scroll area, which the caller nests. The scroll area alone has state: it measures its content
 * and turns scrolling on when that is too tall.
 */
import { type ComponentProps, type ReactNode, useEffect, useRef, useState } from 'react';
import { joinClassNames } from './class-names.ts';
import { watchContentSize } from './content-size.ts';

export interface SidebarScrollAreaProps {
  children?: ReactNode;
  className?: string;
  role?: ComponentProps<'div'>['role'];
  ariaLabel?: string;
}

/** Scrolls only when it must, and then shows it. */
export function SidebarScrollArea({
  children,
  className,
  role,
  ariaLabel,
}: SidebarScrollAreaProps) {
  const area = useRef<HTMLDivElement>(null);
  // Starts as false, so the content is clipped until the first measurement reports an overflow.
  const [isOverflowing, setIsOverflowing] = useState(false);

  // `scrollHeight` covers clipped content too, so the measurement works in both modes. Content of
  // 501 px in an area of 500 px doesn't count as overflowing, 502 px does. What `watchContentSize`
  // returns is handed to React as the effect's cleanup.
  useEffect(() => {
    const element = area.current;
    if (!element) return;
    return watchContentSize(element, () =>
      // A pixel more may come from rounding.
      setIsOverflowing(element.scrollHeight - element.clientHeight > 1),
    );
  }, []);

  return (
    // biome-ignore lint/a11y/useAriaPropsSupportedByRole: the caller names it together with a role.
    <div
      ref={area}
      role={role}
      aria-label={ariaLabel}
      data-sidebar-scroll-overflow={isOverflowing}
      className={joinClassNames(
        'flex min-h-0 min-w-0 flex-1 flex-col',
        isOverflowing ? 'overflow-y-auto overflow-x-hidden' : 'overflow-hidden',
        className,
      )}
    >
      {children}
    </div>
  );
}

export interface SidebarPanelProps {
  children?: ReactNode;
  className?: string;
  ariaLabel?: string;
}

/**
 * The outer box clips to the rounded corners. In the inner one, hiding the horizontal overflow
 * makes the browser treat the vertical one as `auto`, so it scrolls if its children can't shrink
 * enough.
 */
export function SidebarPanel({ children, className, ariaLabel }: SidebarPanelProps) {
  return (
    <aside
      aria-label={ariaLabel}
      className={joinClassNames(
        'box-border flex size-full min-h-0 min-w-0 shrink-0 flex-col items-start overflow-hidden rounded-[16px] bg-ds-neutral-default-default p-1',
        className,
      )}
    >
      <div className="flex size-full min-h-0 max-w-full flex-col overflow-x-hidden">{children}</div>
    </aside>
  );
}

export interface SidebarGroupProps {
  label?: ReactNode;
  children?: ReactNode;
  className?: string;
}

export function SidebarGroup({ label, children, className }: SidebarGroupProps) {
  return (
    <div className={joinClassNames('flex w-full flex-col', className)}>
      {label && (
        <div className="px-3 pb-1 font-bold text-ds-ink-subtle-default text-ds-text-meta uppercase tracking-wide">
          {label}
        </div>
      )}
      <div className="flex flex-col gap-1">{children}</div>
    </div>
  );
}

/**
 * "fixed" keeps the height of the content. "fill" takes the height that is left and may become
 * smaller than its content, which gives a `SidebarScrollArea` inside it a limit to scroll within.
 */
const SECTION_GROWTH = {
  fixed: 'shrink-0 gap-1',
  fill: 'min-h-0 flex-1 overflow-hidden',
};

export interface SidebarSectionProps {
  children?: ReactNode;
  className?: string;
  grow?: keyof typeof SECTION_GROWTH;
}

export function SidebarSection({ children, className, grow = 'fixed' }: SidebarSectionProps) {
  return (
    <div className={joinClassNames('flex w-full flex-col', SECTION_GROWTH[grow], className)}>
      {children}
    </div>
  );
}

export function SidebarSeparator({ className }: { className?: string }) {
  return (
    <div className={joinClassNames('px-3 py-2', className)}>
      <div className="h-px w-full bg-ds-border-neutral-default-default" />
    </div>
  );
}
