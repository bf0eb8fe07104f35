import type { LucideIcon } from 'lucide-react';
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import { IconGlyph } from '#page/kit/components/icon-glyph.tsx';
import { Table, TableCell, TableHead, TableHeader, TableRow } from '#page/kit/components/table.tsx';
import {
  type WindowedRowAttributes,
  WindowedTableBody,
} from '#page/kit/components/windowed-table-body.tsx';
import { ItemMenu, isOnItem, type MenuAction, useItemMenu } from './item-menu.tsx';

const ROW_HEIGHT = 44;
/** In pixels, the room that the smallest windows leave. On less the table scrolls sideways. */
const MIN_WIDTH = 480;
const ROOM_CLASSES = { wide: '@max-[780px]:hidden', narrow: '@min-[780px]:hidden' };

/** A column beside the name, which takes the space that is left. */
export interface HomeHubColumn<Item> {
  header: string;
  /** In pixels, where the header needs no more. */
  width: number;
  /** Aligns the cells at the column's end, as suits figures and times. */
  isAtEnd?: boolean;
  /** Left out in windows of the other kind. Narrow ones show the rest whole. */
  onlyIn?: keyof typeof ROOM_CLASSES;
  /** Whether only screen readers get the header. */
  isHeaderHidden?: boolean;
  show: (item: Item) => ReactNode;
}

interface HomeHubTableProps<Item> {
  label: string;
  columns: HomeHubColumn<Item>[];
  items: readonly Item[];
  idOf: (item: Item) => string;
  nameOf: (item: Item) => string;
  icon: LucideIcon;
  onOpen: (item: Item) => void;
  /** Whether a click anywhere on the row opens the item. */
  opensAnywhere?: boolean;
  listActions: (item: Item) => MenuAction[];
  /** Called with the ids of the items that are rendered, separated by blanks. */
  onShow?: (ids: string) => void;
}

export function HomeHubTable<Item>({
  label,
  columns,
  items,
  idOf,
  onShow,
  ...row
}: HomeHubTableProps<Item>) {
  const { t } = useTranslation();
  return (
    <Table
      aria-label={label}
      aria-rowcount={items.length + 1}
      containerClassName="@container"
      className="table-fixed"
      style={{ minWidth: MIN_WIDTH }}
    >
      <colgroup>
        <col />
        {columns.map(({ header, width, onlyIn, isHeaderHidden }) => (
          <col
            key={header}
            className={onlyIn && ROOM_CLASSES[onlyIn]}
            // In some languages the header is wider than the cells below it.
            style={{
              width: isHeaderHidden ? width : `max(${width}px, ${widthInDigits(header) + 1}ch)`,
            }}
          />
        ))}
      </colgroup>
      <TableHeader>
        <TableRow className="hover:bg-transparent">
          <TableHead scope="col" className="truncate ps-3 text-ds-text-meta">
            {t('layout.home-list-name')}
          </TableHead>
          {columns.map(({ header, isAtEnd, onlyIn, isHeaderHidden }) => (
            <TableHead
              key={header}
              scope="col"
              className={joinClassNames(
                'truncate text-ds-text-meta',
                isAtEnd && 'text-end',
                onlyIn && ROOM_CLASSES[onlyIn],
              )}
            >
              <span className={isHeaderHidden ? 'sr-only' : undefined}>{header}</span>
            </TableHead>
          ))}
        </TableRow>
      </TableHeader>
      <WindowedTableBody items={items} onShow={onShow} idOf={idOf} rowHeight={ROW_HEIGHT}>
        {(item, attributes) => (
          <HubRow {...row} item={item} attributes={attributes} columns={columns} />
        )}
      </WindowedTableBody>
    </Table>
  );
}

/** Chinese, Japanese and Korean characters are as wide as two digits. */
function widthInDigits(text: string): number {
  return text.replace(/[\u1100-\uffff]/g, '00').length;
}

interface HubRowProps<Item>
  extends Omit<HomeHubTableProps<Item>, 'label' | 'items' | 'idOf' | 'onShow'> {
  item: Item;
  attributes: WindowedRowAttributes;
}

function HubRow<Item>({
  item,
  attributes,
  columns,
  nameOf,
  icon,
  onOpen,
  opensAnywhere = false,
  listActions,
}: HubRowProps<Item>) {
  const { t } = useTranslation();
  const menu = useItemMenu();
  const name = nameOf(item);
  return (
    <TableRow
      {...attributes}
      className={joinClassNames('group/row', opensAnywhere && 'cursor-pointer')}
      onContextMenu={menu.openAtPointer}
      // The name is a button that does the same.
      onClick={(event) => opensAnywhere && isOnItem(event) && onOpen(item)}
    >
      <TableCell className="py-0 ps-3">
        <div className="flex items-center gap-ds-8">
          <IconGlyph icon={icon} className="text-ds-ink-muted-default" />
          <button
            type="button"
            dir="auto"
            title={name}
            onClick={() => onOpen(item)}
            className={joinClassNames(
              'min-w-0 cursor-pointer truncate rounded-4 text-start text-ds-ink-default-default text-ds-text-base outline-none focus-visible:ring-2 focus-visible:ring-ds-ring-focus',
              opensAnywhere ? 'group-hover/row:underline' : 'hover:underline',
            )}
          >
            {name}
          </button>
          <ItemMenu
            label={t('layout.more-actions-for', { name })}
            menu={menu}
            listActions={() => listActions(item)}
            className="ms-auto opacity-0 focus-within:opacity-100 group-hover/row:opacity-100 has-[[aria-expanded=true]]:opacity-100"
          />
        </div>
      </TableCell>
      {columns.map(({ header, isAtEnd, onlyIn, show }) => (
        <TableCell
          key={header}
          className={joinClassNames(
            'truncate py-0 text-ds-ink-muted-default text-ds-text-base',
            isAtEnd && 'text-end tabular-nums',
            onlyIn && ROOM_CLASSES[onlyIn],
          )}
        >
          {show(item)}
        </TableCell>
      ))}
    </TableRow>
  );
}
