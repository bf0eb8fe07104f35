/*
 * Lays out one row of a leading part, a title, free content and actions pushed to the end, leaving
 * out the wrappers of an empty title or empty actions. Small tables turn height and inset into
 * classes, and the caller's className comes last.
 */
import type { ReactNode } from 'react';
import { joinClassNames } from './class-names.ts';

const ROW_CLASS = 'flex w-full shrink-0 items-center gap-ds-6 overflow-visible';
/**
 * "routine" fixes the height, while "adaptive" sets only a minimum, so that taller content can
 * stretch the row.
 */
const HEIGHTS = {
  routine: 'h-row-header min-h-row-header',
  adaptive: 'min-h-row-header',
};
const INSETS = { default: 'px-ds-8', none: '' };

const ROW_HEADER_TITLE_CLASS =
  'min-w-0 truncate font-semibold text-ds-ink-default-default text-ds-text-body-large!';

export interface RowHeaderProps {
  leading?: ReactNode;
  title?: ReactNode;
  /** The title is an element with its own style. */
  titleAsChild?: boolean;
  /** The title is the heading of the whole page. */
  isPageTitle?: boolean;
  /** Shown at the end of the row. */
  actions?: ReactNode;
  children?: ReactNode;
  border?: boolean;
  height?: keyof typeof HEIGHTS;
  inset?: keyof typeof INSETS;
  className?: string;
}

/** The header of a pane. */
export function RowHeader({
  leading,
  title,
  titleAsChild = false,
  isPageTitle = false,
  actions,
  children,
  border = true,
  height = 'routine',
  inset = 'default',
  className,
}: RowHeaderProps) {
  // Used only when the title is wrapped here; with titleAsChild the title is rendered as given,
  // and isPageTitle has no effect.
  const Title = isPageTitle ? 'h1' : 'span';
  return (
    <header
      className={joinClassNames(
        ROW_CLASS,
        HEIGHTS[height],
        INSETS[inset],
        border && 'border-ds-hairline-subtle-default border-b border-solid',
        className,
      )}
    >
      {leading}
      {title &&
        (titleAsChild ? (
          title
        ) : (
          <Title dir="auto" className={ROW_HEADER_TITLE_CLASS}>
            {title}
          </Title>
        ))}
      {children}
      {actions && <div className="ms-auto flex shrink-0 items-center gap-ds-8">{actions}</div>}
    </header>
  );
}
