import { Fragment, type ReactNode, useDeferredValue, useEffect, useRef } from 'react';
import { useListFocus } from '../use-list-focus.ts';
import { useVisibleRows } from '../visible-rows.ts';
import { TableBody } from './table.tsx';

/** About the height of most windows, in pixels. */
const FIRST_HEIGHT = 800;

/** To be set on the row's element. */
export interface WindowedRowAttributes {
  'data-item': string;
  'aria-rowindex': number;
  style: { height: number };
  onFocus: () => void;
}

interface WindowedTableBodyProps<Item> {
  items: readonly Item[];
  idOf: (item: Item) => string;
  /** In pixels, and the same for all rows. */
  rowHeight: number;
  /** Called with the ids of the items near the visible area, separated by blanks. */
  onShow?: (ids: string) => void;
  children: (item: Item, attributes: WindowedRowAttributes) => ReactNode;
}

/** The rows below a table's header. Only those near the visible area are rendered: there may be thousands. */
export function WindowedTableBody<Item>({
  items,
  idOf,
  rowHeight,
  onShow,
  children,
}: WindowedTableBodyProps<Item>) {
  const body = useRef<HTMLTableSectionElement>(null);
  const { first, end } = useVisibleRows(body, rowHeight);
  const { focusedId, setFocusedId } = useListFocus(body, items, idOf);
  const nearIds = items.slice(first, end).map(idOf).join(' ');
  useEffect(() => onShow?.(nearIds), [onShow, nearIds]);
  // Rows below the window's edge can be rendered a moment later.
  const isOpen = useDeferredValue(true, false);
  const drawnEnd = isOpen ? end : Math.ceil(FIRST_HEIGHT / rowHeight);
  let next = 0;
  return (
    <TableBody ref={body}>
      {items.map((item, index) => {
        const id = idOf(item);
        if ((index < first || index >= drawnEnd) && id !== focusedId) return null;
        const skipped = index - next;
        next = index + 1;
        return (
          <Fragment key={id}>
            <Gap height={skipped * rowHeight} />
            {children(item, {
              'data-item': id,
              'aria-rowindex': index + 2,
              style: { height: rowHeight },
              onFocus: () => setFocusedId(id),
            })}
          </Fragment>
        );
      })}
      <Gap height={(items.length - next) * rowHeight} />
    </TableBody>
  );
}

/** Takes the place of rows that aren't rendered. */
function Gap({ height }: { height: number }) {
  return height > 0 && <tr aria-hidden style={{ height }} />;
}
