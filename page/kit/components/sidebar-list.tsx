import { type ReactNode, useEffect, useRef } from 'react';
import { useListFocus } from '../use-list-focus.ts';
import { useVisibleRows } from '../visible-rows.ts';

const ROW_HEIGHT = 36;
/** Each row is made of many parts, so few are rendered in advance. */
const ROWS_AT_ONCE = 6;

interface SidebarListProps<Item> {
  items: readonly Item[];
  idOf: (item: Item) => string;
  /** Scrolled into view when it is chosen elsewhere. */
  selectedId?: string;
  /** Returns a `SidebarNavItem`. */
  children: (item: Item) => ReactNode;
}

/** Renders only the items near the visible area: there may be thousands. */
export function SidebarList<Item>({ items, idOf, selectedId, children }: SidebarListProps<Item>) {
  const list = useRef<HTMLUListElement>(null);
  const { first, end } = useVisibleRows(list, ROW_HEIGHT, ROWS_AT_ONCE);
  const { focusedId, setFocusedId } = useListFocus(list, items, idOf);
  const isSelectedListed = items.some((item) => idOf(item) === selectedId);

  useEffect(() => {
    if (!isSelectedListed || selectedId === undefined) return;
    const selected = list.current?.querySelector(`[data-item="${CSS.escape(selectedId)}"]`);
    selected?.scrollIntoView({ block: 'nearest' });
  }, [selectedId, isSelectedListed]);

  return (
    <ul ref={list} className="relative shrink-0" style={{ height: items.length * ROW_HEIGHT }}>
      {items.map((item, index) => {
        const id = idOf(item);
        const isNear = index >= first && index < end;
        if (!isNear && id !== focusedId && id !== selectedId) return null;
        return (
          <li
            key={id}
            data-item={id}
            aria-setsize={items.length}
            aria-posinset={index + 1}
            onFocus={() => setFocusedId(id)}
            className="absolute inset-x-0"
            style={{ top: index * ROW_HEIGHT }}
          >
            {children(item)}
          </li>
        );
      })}
    </ul>
  );
}
