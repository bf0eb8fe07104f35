/*
 * Lays out settings screens: a scrolling centred column, a stack of sections, titled boxes,
 * divided rows and placeholders for the time of loading. The components keep no state and don't
 * depend on each other; the caller nests them. Optional parts are left out of the markup when they
 * are empty, so that they take up no gap. The loading view has the same outer spacing as the
 * section page and can take its place without a jump.
 */
import { Children, type ComponentProps, Fragment, type ReactNode, type Ref } from 'react';
import { joinClassNames } from './class-names.ts';
import { Placeholder } from './placeholder.tsx';

interface SettingsSectionPageProps {
  children?: ReactNode;
  className?: string;
}

/** The column of everything that one section of the settings shows. */
export function SettingsSectionPage({ children, className }: SettingsSectionPageProps) {
  return (
    <section className={joinClassNames('flex w-full flex-col gap-ds-16 py-ds-16', className)}>
      {children}
    </section>
  );
}

interface SettingsSectionProps {
  id?: string;
  title?: ReactNode;
  description?: ReactNode;
  action?: ReactNode;
  children?: ReactNode;
  variant?: 'vertical' | 'horizontal';
  /**
   * "hidden" leaves out the description and the action along with the title, as all three share
   * one header.
   */
  titleVariant?: 'default' | 'hidden';
  className?: string;
  boxClassName?: string;
}

/** A titled box. */
export function SettingsSection({
  id,
  title,
  description,
  action,
  children,
  variant = 'vertical',
  titleVariant = 'default',
  className,
  boxClassName,
}: SettingsSectionProps) {
  // The action spans both grid rows of the second column, so title and description stack beside
  // it. The first column may shrink to nothing, which lets a long title wrap instead of pushing
  // the action out.
  return (
    <section id={id} className={joinClassNames('flex w-full flex-col', className)}>
      {title && titleVariant === 'default' && (
        <div className="mb-ds-8 grid grid-cols-[minmax(0,1fr)_auto] gap-x-ds-16 px-ds-16">
          <h2 className="font-bold text-ds-ink-default-default text-ds-text-base">{title}</h2>
          {action && <div className="col-start-2 row-span-2 row-start-1 shrink-0">{action}</div>}
          {description && (
            <div className="col-start-1 text-ds-ink-muted-default text-ds-text-meta">
              {description}
            </div>
          )}
        </div>
      )}
      <div
        className={joinClassNames(
          'flex w-full rounded-card bg-ds-neutral-default-default p-ds-16',
          variant === 'vertical' ? 'flex-col' : 'flex-row',
          boxClassName,
        )}
      >
        {children}
      </div>
    </section>
  );
}

/** Rows with a line between them. */
export function SettingsRowGroup({ children, className, ...attributes }: ComponentProps<'div'>) {
  // `Children.toArray` drops null, undefined and booleans, so a row switched off by a condition
  // gets no divider: row, false, row gives two entries and one line. It can't tell when a row's
  // component renders nothing. If that happens to the last row, its divider becomes the last child
  // of the box and `last:hidden` hides it. A fragment passed as a child counts as a single row.
  return (
    <div
      {...attributes}
      data-settings-row-group=""
      className={joinClassNames(
        'flex w-full flex-col overflow-hidden rounded-card bg-ds-neutral-default-default',
        className,
      )}
    >
      {Children.toArray(children).map((row, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the rows have keys of their own.
        <Fragment key={index}>
          {index > 0 && (
            <div
              aria-hidden
              data-settings-row-divider=""
              className="mx-ds-16 h-px shrink-0 bg-ds-hairline-subtle-default last:hidden"
            />
          )}
          {row}
        </Fragment>
      ))}
    </div>
  );
}

interface SettingsRowProps {
  title: ReactNode;
  description?: ReactNode;
  action?: ReactNode;
  /** Shown below the title and the action. */
  children?: ReactNode;
  actionClassName?: string;
}

export function SettingsRow({
  title,
  description,
  action,
  children,
  actionClassName,
}: SettingsRowProps) {
  // The line wraps: the text asks for 48 spacing steps of width, and an action that doesn't fit
  // beside it moves to a line of its own, where the automatic start margin keeps it at the end.
  return (
    <div data-settings-row="" className="flex w-full flex-col gap-ds-16 p-ds-16">
      <div className="flex flex-wrap items-center gap-ds-16">
        <div className="flex min-w-0 flex-1 basis-48 flex-col gap-0.5">
          <div className="font-semibold text-ds-ink-default-default text-ds-text-base">{title}</div>
          {description && (
            <div className="text-ds-ink-muted-default text-ds-text-base">{description}</div>
          )}
        </div>
        {action && (
          <div
            data-settings-row-action=""
            className={joinClassNames(
              'ms-auto flex max-w-full shrink-0 items-center justify-end',
              actionClassName,
            )}
          >
            {action}
          </div>
        )}
      </div>
      {children && <div className="w-full">{children}</div>}
    </div>
  );
}

interface SettingsSectionLoadingProps {
  /** For screen readers. */
  label: string;
  /**
   * With 0, only the label for screen readers remains.
   */
  rows?: number;
  className?: string;
}

export function SettingsSectionLoading({
  label,
  rows = 3,
  className,
}: SettingsSectionLoadingProps) {
  // The region is announced politely, so it waits until the screen reader has finished speaking.
  // The hidden label gives it a text to read.
  return (
    <div
      role="status"
      aria-live="polite"
      className={joinClassNames('flex w-full flex-col gap-ds-16 py-ds-16', className)}
    >
      <span className="sr-only">{label}</span>
      {Array.from({ length: rows }, (_, index) => (
        <Placeholder
          // biome-ignore lint/suspicious/noArrayIndexKey: all are alike.
          key={index}
          className="h-24 w-full rounded-card"
        />
      ))}
    </div>
  );
}

interface SettingsScrollAreaProps {
  children?: ReactNode;
  className?: string;
  contentClassName?: string;
  /**
   * Receives the outer element, the one that scrolls, and not the centred column within it.
   */
  scrollRef?: Ref<HTMLDivElement>;
}

/** The centred column in which a section scrolls. */
export function SettingsScrollArea({
  children,
  className,
  contentClassName,
  scrollRef,
}: SettingsScrollAreaProps) {
  // `min-h-0` lets the area become smaller than its content inside a flex column; without it, the
  // area would grow and not scroll. The scrollbar's space is kept even when the content is short,
  // so the centred column doesn't shift sideways as content grows. Of the column's 964 px, the
  // padding takes 32 on either side, which leaves 900 for the content.
  return (
    <div
      ref={scrollRef}
      className={joinClassNames(
        'flex min-h-0 w-full flex-1 flex-col overflow-y-scroll [scrollbar-gutter:stable]',
        className,
      )}
    >
      <div
        className={joinClassNames(
          // A long table would rather shrink and scroll by itself.
          'mx-auto flex min-h-full w-full max-w-[964px] shrink-0 flex-col px-8',
          contentClassName,
        )}
      >
        {children}
      </div>
    </div>
  );
}
