import type { ComponentProps, ReactNode, Ref } from 'react';
import { formatNumber } from '#page/foundation/texts/formats.ts';
import { Badge } from './badge.tsx';
import { joinClassNames } from './class-names.ts';
import { RowHeader } from './row-header.tsx';

/** How wide the content of a collection's page grows. */
const COLLECTION_WIDTH_CLASSES = {
  standard: 'max-w-[964px]',
  wide: 'max-w-[1100px]',
};

/** Leaves room for a scrollbar as the content below does, so that both are centred alike. */
export const PAGE_HEADER_ROW_CLASS = 'overflow-hidden [scrollbar-gutter:stable]';
/** Lets the headers of all pages begin at the same place. */
export const PAGE_HEADER_CLASS = 'mx-auto w-full max-w-[1100px] px-8';

/** For the name of a page in its header. */
export const PAGE_TITLE_CLASS =
  'min-w-0 truncate font-semibold text-ds-ink-default-default text-ds-text-title outline-none';

interface CollectionToolbarProps extends Omit<ComponentProps<'section'>, 'title'> {
  title: ReactNode;
  /** How many things there are. */
  count?: number;
  /** Follows title and count. */
  notice?: ReactNode;
  headingLevel?: 1 | 2;
  /** Lets the page move the focus to its title. */
  headingRef?: Ref<HTMLHeadingElement>;
  width?: keyof typeof COLLECTION_WIDTH_CLASSES;
  /** Stays beside the title when there are too many controls for one line. */
  search?: ReactNode;
  /** What the page is for, such as a button that adds something. Stays beside the search. */
  action?: ReactNode;
}

/** The title of a page that lists things, with the controls for its list. */
export function CollectionToolbar({
  title,
  count,
  notice,
  headingLevel = 2,
  headingRef,
  width = 'standard',
  search,
  action,
  className,
  children,
  ...attributes
}: CollectionToolbarProps) {
  const Heading = headingLevel === 1 ? 'h1' : 'h2';
  return (
    <RowHeader
      height="adaptive"
      inset="none"
      className={joinClassNames(PAGE_HEADER_ROW_CLASS, '@container')}
    >
      <section
        {...attributes}
        className={joinClassNames(
          'mx-auto flex w-full flex-wrap items-center gap-ds-8 px-8 py-[5px]',
          COLLECTION_WIDTH_CLASSES[width],
          className,
        )}
      >
        {/* It grows, so that controls in a line of their own begin where the title does. */}
        <div className="flex min-w-0 grow items-center gap-ds-8">
          <Heading
            ref={headingRef}
            tabIndex={headingRef ? -1 : undefined}
            className={PAGE_TITLE_CLASS}
          >
            {title}
          </Heading>
          {count !== undefined && (
            <Badge
              variant="secondary"
              size="xs"
              className="bg-ds-neutral-muted-default px-2 tabular-nums"
            >
              {formatNumber(count)}
            </Badge>
          )}
          {notice}
        </div>
        {search && <div className="min-w-0 max-w-56 grow-999 basis-36">{search}</div>}
        <div
          className={joinClassNames(
            'flex min-w-0 flex-wrap items-center gap-ds-8',
            action && '@max-3xl:order-last @max-3xl:basis-full',
          )}
        >
          {children}
        </div>
        {action}
      </section>
    </RowHeader>
  );
}
