/*
 * Draws things that can be mentioned in a message as groups of toggle rows under one title. No
 * selection is stored here: a row is ticked when its token is mentioned in the composer's text,
 * and a click only reports the item to the caller, whose change of the text then moves the tick.
 * The body is in one of three states: placeholder rows while loading, an empty message with an
 * action, or the groups.
 */
import { Check, Plus } from 'lucide-react';
import type { ReactNode } from 'react';
import { formatNumber } from '#page/foundation/texts/formats.ts';
import { Button } from '#page/kit/components/button.tsx';
import { FOCUS_RING_CLASS, joinClassNames } from '#page/kit/components/class-names.ts';
import { Placeholder } from '#page/kit/components/placeholder.tsx';
import { hasMention } from './mentions.ts';

/** Something that can be mentioned in a message. */
export interface PickerItem {
  /**
   * Serves as the React key of the row, so it must be unique within its group.
   */
  id: string;
  name: string;
  /** How it is written in the text. */
  token: string;
  iconUrl?: string;
}

interface PickerGroup {
  id: string;
  /**
   * Without it the group gets no heading, which suits a list with a single group.
   */
  label?: string;
  items: PickerItem[];
}

export interface PickerProps {
  /** The composer's text, which alone determines what is selected. */
  inputValue: string;
  /**
   * Called for adding and removing alike; the receiver finds out which from the text.
   */
  onToggleItem(item: PickerItem): void;
}

interface PickerListProps extends PickerProps {
  title: string;
  groups: PickerGroup[];
  renderTag(item: PickerItem): ReactNode;
  /**
   * When it is absent, or returns nothing, the row starts with the name and keeps no space for a
   * logo.
   */
  renderLogo?(item: PickerItem): ReactNode;
  /**
   * While true, both the groups and the empty message are held back, so that "nothing added" isn't
   * shown before the items are known.
   */
  loading?: boolean;
  emptyLabel: string;
  emptyActionLabel: string;
  onEmptyAction(): void;
}

const HEADING_CLASS = 'font-semibold text-ds-ink-muted-default text-ds-text-meta';

export function PickerList({
  title,
  groups,
  inputValue,
  onToggleItem,
  renderTag,
  renderLogo,
  loading = false,
  emptyLabel,
  emptyActionLabel,
  onEmptyAction,
}: PickerListProps) {
  // Empty groups are dropped, so that no heading stands without rows. Groups of 3, 0 and 2 items
  // leave two groups and a total of 5; a total of 0 brings up the empty message and hides the
  // count.
  const filled = groups.filter(({ items }) => items.length > 0);
  const total = filled.reduce((sum, { items }) => sum + items.length, 0);
  return (
    <div className="flex flex-col gap-1 p-1.5">
      <div className={joinClassNames(HEADING_CLASS, 'flex justify-between px-2 py-1')}>
        <span>{title}</span>
        {total > 0 && <span className="tabular-nums">{formatNumber(total)}</span>}
      </div>
      <div className="max-h-60 overflow-y-auto">
        {loading && <LoadingRows />}
        {!loading && total === 0 && (
          <div className="flex items-center justify-between gap-2 px-2 py-1 text-ds-ink-muted-default">
            {emptyLabel}
            <Button variant="text" size="xs" onClick={onEmptyAction}>
              {emptyActionLabel}
            </Button>
          </div>
        )}
        {!loading &&
          filled.map(({ id, label, items }) => (
            <div key={id}>
              {label && (
                <div className={joinClassNames(HEADING_CLASS, 'px-2 pt-2 pb-1')}>{label}</div>
              )}
              {items.map((item) => (
                <PickerRow
                  key={item.id}
                  item={item}
                  tag={renderTag(item)}
                  logo={renderLogo?.(item)}
                  added={hasMention(inputValue, item.token)}
                  onToggle={onToggleItem}
                />
              ))}
            </div>
          ))}
      </div>
    </div>
  );
}

interface PickerRowProps {
  item: PickerItem;
  tag: ReactNode;
  logo: ReactNode;
  /**
   * Sets `aria-pressed` as well as the icon. The icon is hidden from screen readers, so the
   * attribute is what tells them the state.
   */
  added: boolean;
  onToggle(item: PickerItem): void;
}

/**
 * The name takes the free width and is cut off when too long, while the tag gets at most 45%. The
 * plus appears only on hover or keyboard focus, but its space is reserved, so the row doesn't
 * shift. `dir="auto"` lets each name follow the direction of its own script.
 */
function PickerRow({ item, tag, logo, added, onToggle }: PickerRowProps) {
  return (
    <button
      type="button"
      aria-pressed={added}
      className={joinClassNames(
        'group flex h-8 w-full cursor-pointer items-center gap-2 rounded-menu-row px-2 text-start text-ds-text-base hover:bg-ds-neutral-default-hover',
        FOCUS_RING_CLASS,
        '-outline-offset-2',
      )}
      onClick={() => onToggle(item)}
    >
      {logo && <span className="flex size-5 shrink-0 items-center justify-center">{logo}</span>}
      <span dir="auto" className="min-w-0 flex-1 truncate">
        {item.name}
      </span>
      <span className="flex max-w-[45%] shrink-0 *:truncate">{tag}</span>
      <span aria-hidden className="flex size-5 shrink-0 items-center justify-center">
        {added ? (
          <Check className="size-icon-md text-ds-success-text" />
        ) : (
          <Plus className="size-icon-md text-ds-ink-muted-default opacity-0 group-focus-visible:opacity-100 group-hover:opacity-100" />
        )}
      </span>
    </button>
  );
}

/**
 * The strings are only keys. Each placeholder is as tall as a `PickerRow`, which keeps the layout
 * steadier when the items arrive.
 */
function LoadingRows() {
  return (
    <div className="flex flex-col gap-1 px-2">
      {['first', 'second', 'third'].map((row) => (
        <Placeholder key={row} className="h-8" />
      ))}
    </div>
  );
}
