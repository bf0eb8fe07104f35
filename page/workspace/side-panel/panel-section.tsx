/*
 * Supplies the foldable sections, lists and rows of which the panel is built. PanelList splits its
 * items by scope, shows the current ones at once and passes the rest to EarlierRows, which puts
 * them in a section of its own that starts closed. Both end in Rows, which leaves it to LongList
 * to divide the items into parts and draws each part as a list. What a row looks like is up to the
 * child function of the caller.
 */
import { History } from 'lucide-react';
import { type ReactNode, useId, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { formatNumber } from '#page/foundation/texts/formats.ts';
import { FOCUS_RING_CLASS, joinClassNames } from '#page/kit/components/class-names.ts';
import { IconGlyph } from '#page/kit/components/icon-glyph.tsx';
import { LongList } from '#page/kit/long-list.tsx';
import { ARRIVING_CLASS } from '../arriving.ts';
import { Fold, FoldChevron } from '../chat/messages/cards/fold.tsx';
import { type SessionItem, splitByScope } from '../run-reader/index.ts';

/**
 * In pixels. It has to agree with the h-10 class of PanelRow, which is 40 px by Tailwind's default
 * scale and a root font of 16 px.
 */
const ROW_HEIGHT = 40;

/**
 * The keys are also the variants that a section accepts, by way of its props' type.
 */
const HEADER_STYLES = {
  section: 'font-semibold text-ds-ink-default-default',
  subcategory: 'font-medium text-ds-ink-muted-default',
  earlier: 'font-medium text-ds-ink-subtle-default',
};

interface SectionProps {
  title: string;
  /**
   * Without it no number is shown; a zero is shown.
   */
  count?: number;
  variant?: keyof typeof HEADER_STYLES;
  /** Followed until the user opens or closes the section. */
  isOpenByDefault?: boolean;
  leading?: ReactNode;
  /**
   * Stands beside the button that folds the section, not in it, because HTML allows no button
   * inside another.
   */
  headerAction?: ReactNode;
  children: ReactNode;
}

/** A part of the panel that can be folded away. */
export function PanelSection({
  title,
  count,
  variant = 'section',
  isOpenByDefault = true,
  leading,
  headerAction,
  children,
}: SectionProps) {
  // Links the header's button to the body that it opens. Each section gets an id of its own, so
  // several can be on the page at once.
  const bodyId = useId();
  // Undefined as long as the user hasn't clicked the header.
  const [choice, setChoice] = useState<boolean>();
  // If the default goes from true to false, an untouched section closes by itself, but one that
  // the user opened stays open. A choice of false must count too, so the operator can't be ||.
  const isOpen = choice ?? isOpenByDefault;
  return (
    <section>
      <header
        className={joinClassNames(
          'flex h-10 items-center gap-1 pe-2',
          // Stays in view while its rows scroll under it.
          variant === 'section' && 'sticky top-0 z-10 bg-ds-neutral-subtle-default',
        )}
      >
        <button
          type="button"
          aria-expanded={isOpen}
          aria-controls={bodyId}
          onClick={() => setChoice(!isOpen)}
          className={joinClassNames(
            'group/header flex h-full min-w-0 flex-1 cursor-pointer items-center gap-2 rounded-menu-row px-3 text-start text-ds-text-base',
            HEADER_STYLES[variant],
            FOCUS_RING_CLASS,
            '-outline-offset-2',
          )}
        >
          {leading}
          <span className="truncate">{title}</span>
          {count !== undefined && (
            <span className="rounded-full bg-ds-neutral-muted-default px-1.5 font-bold text-ds-ink-muted-default text-ds-text-meta tabular-nums">
              {formatNumber(count)}
            </span>
          )}
          <FoldChevron
            open={isOpen}
            className={
              variant === 'earlier'
                ? undefined
                : 'opacity-0 group-hover/header:opacity-100 group-focus-visible/header:opacity-100'
            }
          />
        </button>
        {headerAction}
      </header>
      <Fold id={bodyId} open={isOpen}>
        {children}
      </Fold>
    </section>
  );
}

interface ListProps<Item> {
  items: readonly Item[];
  textOf(item: Item): string;
  children(item: Item): ReactNode;
}

/** The items of the current run, and below them what earlier runs have left. */
export function PanelList<Item extends SessionItem>({
  order,
  ...list
}: ListProps<Item> & { order?: 'newest' | 'source' }) {
  // The order matters only for the split, so it is kept out of the props for the rows.
  const { primary, earlier } = splitByScope(list.items, order);
  // The items have to come after the spread props, because the later prop wins; the other way
  // round, both lists would show all items.
  return (
    <>
      <Rows {...list} items={primary} />
      <EarlierRows {...list} items={earlier} />
    </>
  );
}

/**
 * Doesn't split the items itself, so callers pass only earlier ones. For an empty list it renders
 * nothing, not even the header, which spares them a check.
 */
export function EarlierRows<Item extends SessionItem>(list: ListProps<Item>) {
  const { t } = useTranslation();
  if (list.items.length === 0) return null;
  return (
    <PanelSection
      title={t('layout.session-panel-earlier')}
      variant="earlier"
      isOpenByDefault={false}
      leading={<IconGlyph icon={History} />}
    >
      <Rows {...list} />
    </PanelSection>
  );
}

/**
 * The ids serve as React keys, so they must be unique among the items of a part.
 */
export function Rows<Item extends SessionItem>({ items, textOf, children }: ListProps<Item>) {
  return (
    <LongList items={items} textOf={textOf} rowHeight={ROW_HEIGHT}>
      {(part) => (
        <ul>
          {part.map((item) => (
            <li key={item.id} className={ARRIVING_CLASS}>
              {children(item)}
            </li>
          ))}
        </ul>
      )}
    </LongList>
  );
}

interface RowProps {
  leading: ReactNode;
  label: string;
  trailing?: ReactNode;
  isDone?: boolean;
  onClick?: () => void;
}

/**
 * With a handler the row is a button that the keyboard can reach, without one a plain div. Both
 * share the same layout, so they line up in a list. A label that is too long is cut off, and its
 * full text remains in the title.
 */
export function PanelRow({ leading, label, trailing, isDone = false, onClick }: RowProps) {
  const className =
    'flex h-10 w-full items-center gap-2.5 rounded-menu-row px-3 text-start font-medium text-ds-ink-default-default text-ds-text-base';
  const content = (
    <>
      <span className="flex size-4 shrink-0 items-center justify-center text-ds-ink-muted-default">
        {leading}
      </span>
      <span
        dir="auto"
        title={label}
        className={joinClassNames(
          'min-w-0 flex-1 truncate',
          isDone && 'text-ds-ink-subtle-default line-through',
        )}
      >
        {label}
      </span>
      {trailing}
    </>
  );
  if (!onClick) return <div className={className}>{content}</div>;
  return (
    <button
      type="button"
      onClick={onClick}
      className={joinClassNames(
        className,
        'cursor-pointer transition-colors hover:bg-ds-neutral-default-hover active:shadow-control-pressed',
        FOCUS_RING_CLASS,
        '-outline-offset-2',
      )}
    >
      {content}
    </button>
  );
}
