/*
 * Thin wrappers around the HTML table elements that add the kit's look and pass all other
 * attributes on. Rows draw their own bottom line, and header and body adjust it from outside. The
 * caller's classes are joined last.
 */
import type { ComponentProps } from 'react';
import { joinClassNames } from './class-names.ts';

export interface TableProps extends ComponentProps<'table'> {
  /** For the block in which the table scrolls. */
  containerClassName?: string;
}

/**
 * `className` goes to the table itself, while the surrounding block scrolls a table that is too
 * wide, so the page doesn't have to.
 */
export function Table({ containerClassName, className, ...attributes }: TableProps) {
  return (
    <div className={joinClassNames('relative w-full overflow-auto', containerClassName)}>
      <table
        {...attributes}
        className={joinClassNames('w-full caption-bottom text-[14px] leading-5', className)}
      />
    </div>
  );
}

export function TableHeader({ className, ...attributes }: ComponentProps<'thead'>) {
  return <thead {...attributes} className={joinClassNames('[&_tr]:border-b', className)} />;
}

/**
 * Rows bring a line beneath them, which the last one drops.
 */
export function TableBody({ className, ...attributes }: ComponentProps<'tbody'>) {
  return (
    <tbody {...attributes} className={joinClassNames('[&_tr:last-child]:border-0', className)} />
  );
}

/**
 * The caller sets `data-state="selected"`; nothing here does.
 */
export function TableRow({ className, ...attributes }: ComponentProps<'tr'>) {
  return (
    <tr
      {...attributes}
      className={joinClassNames(
        'border-ds-hairline-default-default border-b transition-colors hover:bg-ds-neutral-muted-default/50 data-[state=selected]:bg-ds-neutral-muted-default',
        className,
      )}
    />
  );
}

/**
 * A cell with a checkbox at any depth loses its end padding, but only a checkbox directly in the
 * cell is moved down.
 */
const CHECKBOX_CELL_CLASS = '[&:has([role=checkbox])]:pe-0 [&>[role=checkbox]]:translate-y-[2px]';

export function TableHead({ className, ...attributes }: ComponentProps<'th'>) {
  return (
    <th
      {...attributes}
      className={joinClassNames(
        'h-10 px-2 text-start align-middle font-medium text-ds-ink-muted-default',
        CHECKBOX_CELL_CLASS,
        className,
      )}
    />
  );
}

export function TableCell({ className, ...attributes }: ComponentProps<'td'>) {
  return (
    <td
      {...attributes}
      className={joinClassNames('p-2 align-middle', CHECKBOX_CELL_CLASS, className)}
    />
  );
}
