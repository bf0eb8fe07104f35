/*
 * Draws lists of versions and the small pieces of text their rows are made of. `VersionList`
 * decides how many items are shown and passes just those to its `children` function, which chooses
 * the markup. `VersionRows` is markup for such a function or for use alone, and sets its muted
 * second line with `Details`. The only state is whether a `VersionList` shows all its items.
 */
import { Fragment, type ReactNode, useId, useState } from 'react';
import { Button } from '#page/kit/components/button.tsx';

interface VersionListProps<Item> {
  description?: string;
  emptyText: string;
  items: Item[];
  /** How many are shown until the user asks for all. */
  limit?: number;
  /**
   * Gets the present state, so its text should name the opposite action. Without it no button is
   * drawn, and items past `limit` stay out of reach.
   */
  toggleText?: (isShowingAll: boolean) => string;
  children: (items: Item[]) => ReactNode;
}

/** The versions of one kind; of many, only the newest at first. */
export function VersionList<Item>(props: VersionListProps<Item>) {
  // Without a limit, `slice(0, Infinity)` keeps the whole list and the length never exceeds it, so
  // no button appears.
  const { description, emptyText, items, limit = Number.POSITIVE_INFINITY, toggleText } = props;
  const [isShowingAll, setIsShowingAll] = useState(false);
  const id = useId();
  return (
    <>
      {description && <p className="text-ds-ink-muted-default text-ds-text-base">{description}</p>}
      {items.length === 0 ? (
        <p className="py-4 text-center text-ds-ink-muted-default text-ds-text-base">{emptyText}</p>
      ) : (
        <div id={id}>{props.children(isShowingAll ? items : items.slice(0, limit))}</div>
      )}
      {toggleText && items.length > limit && (
        <Button
          variant="ghost"
          size="sm"
          aria-expanded={isShowingAll}
          aria-controls={id}
          className="self-start"
          onClick={() => setIsShowingAll((was) => !was)}
        >
          {toggleText(isShowingAll)}
        </Button>
      )}
    </>
  );
}

interface VersionRow {
  key: string;
  title: string;
  details: string[];
  trailing: ReactNode;
}

export function VersionRows({ rows }: { rows: VersionRow[] }) {
  return (
    <ul className="flex flex-col divide-y divide-ds-hairline-subtle-default rounded-field border border-ds-hairline-default-default border-solid">
      {rows.map(({ key, title, details, trailing }) => (
        <li key={key} className="flex items-center gap-3 px-3 py-2">
          <div className="min-w-0 flex-1">
            <p dir="auto" className="truncate font-medium text-ds-text-base">
              {title}
            </p>
            <p className="text-ds-ink-muted-default text-ds-text-meta">
              <Details parts={details} />
            </p>
          </div>
          {trailing}
        </li>
      ))}
    </ul>
  );
}

/** Parts of one line, each with a direction of its own: a message is often in another script. */
export function Details({ parts }: { parts: string[] }) {
  // The text itself is the key, so the parts of one line have to differ.
  return parts.map((part, index) => (
    <Fragment key={part}>
      {index > 0 && ' · '}
      <bdi>{part}</bdi>
    </Fragment>
  ));
}

export function ShortId({ oid }: { oid: string | undefined }) {
  // A missing or empty id leaves no gap; otherwise the full id stays readable in the tooltip.
  if (!oid) return null;
  return (
    <code title={oid} className="shrink-0 text-ds-ink-muted-default text-ds-text-meta">
      {oid.slice(0, 8)}
    </code>
  );
}
