/*
 * Lays the Spaces out as cards in one to three columns and renders only those near the visible
 * area. The list gets its full height up front and each card is placed absolutely from its index,
 * so the scrollbar stays right while most cards may be absent. The measured width gives the number
 * of columns, the scroll position gives the rows, and both together give the range of cards. The
 * ids in that range go to the caller through onShow.
 */
import { LayoutGrid } from 'lucide-react';
import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { spaceStatusLabel, spaceTagLabel } from '#page/foundation/spaces/space-kinds.ts';
import { Button } from '#page/kit/components/button.tsx';
import { Card } from '#page/kit/components/card.tsx';
import { IconGlyph } from '#page/kit/components/icon-glyph.tsx';
import { Tag } from '#page/kit/components/tag.tsx';
import { useListFocus } from '#page/kit/use-list-focus.ts';
import { useVisibleRows } from '#page/kit/visible-rows.ts';
import { useHomeNavigation } from '../address/use-home-navigation.ts';
import { useHomeHub } from '../home-hub.tsx';
import { ItemMenu, isOnItem, useItemMenu } from '../item-menu.tsx';
import { listSpaceActions } from '../space-actions.tsx';
import { useWorkspaceNavigation } from '../use-workspace-navigation.ts';
import type { ListedSpace, SpacesViewProps } from './listed-space.ts';

/**
 * In pixels, between columns as well as between rows.
 */
const GAP = 16;
const CARD_HEIGHT = 132;
/**
 * The distance from the top of one row to the top of the next. Placement and the search for
 * visible rows both count in it, so cards must keep their fixed height.
 */
const ROW_HEIGHT = CARD_HEIGHT + GAP;
/** Cards are large: a few rows more are enough for scrolling. */
const ROWS_AT_ONCE = 2;
/**
 * In pixels. It decides how many columns fit, but a single column may be narrower.
 */
const MIN_CARD_WIDTH = 360;
const MAX_COLUMNS = 3;

/**
 * Indexed by the status of a Space, so each status needs an entry.
 */
const STATUS_TONES = { disconnected: 'error', archived: 'neutral', active: 'success' } as const;

/** Renders only the cards near the visible area. */
export function SpacesGrid({ spaces, onShow }: SpacesViewProps) {
  const { t } = useTranslation();
  const list = useRef<HTMLUListElement>(null);
  const columns = useColumns(list);
  const { first, end } = useVisibleRows(list, ROW_HEIGHT, ROWS_AT_ONCE);
  const { focusedId, setFocusedId } = useListFocus(list, spaces, idOf);
  // Turns rows into indexes, with the end left out: rows 1 to 3 in 3 columns are the cards 3 to 8.
  const isNear = (index: number) => index >= first * columns && index < end * columns;

  // Joined into one string because effects compare strings by value. An array would be new at each
  // render and would call onShow every time. A focused card outside the range is rendered too, so
  // that it keeps the focus, but its id isn't reported.
  const shownIds = spaces
    .filter((_, index) => isNear(index))
    .map(({ space }) => space.id)
    .join(' ');
  useEffect(() => onShow(shownIds), [onShow, shownIds]);

  // The last row has no gap below it: 7 Spaces in 3 columns take 3 rows, so 3 * 148 - 16 = 428
  // pixels. In a list 1112 pixels wide, each card is (1112 + 16) / 3 - 16 = 360 wide, and the card
  // with index 4 starts 148 from the top and 376 from the inline start.
  return (
    <ul
      ref={list}
      aria-label={t('layout.spaces')}
      className="relative"
      style={{ height: Math.ceil(spaces.length / columns) * ROW_HEIGHT - GAP }}
    >
      {spaces.map(
        (listed, index) =>
          (isNear(index) || listed.space.id === focusedId) && (
            <li
              key={listed.space.id}
              data-item={listed.space.id}
              aria-setsize={spaces.length}
              aria-posinset={index + 1}
              onFocus={() => setFocusedId(listed.space.id)}
              className="absolute"
              style={{
                top: Math.floor(index / columns) * ROW_HEIGHT,
                insetInlineStart: `calc((100% + ${GAP}px) * ${(index % columns) / columns})`,
                width: `calc((100% + ${GAP}px) / ${columns} - ${GAP}px)`,
                height: CARD_HEIGHT,
              }}
            >
              <HomeHubCard {...listed} />
            </li>
          ),
      )}
    </ul>
  );
}

/**
 * Defined outside the component, so useListFocus gets the same function at each render.
 */
const idOf = ({ space }: ListedSpace) => space.id;

function useColumns(list: RefObject<HTMLElement | null>): number {
  // A guess for the first render, when there is no element to measure. The layout effect corrects
  // it before the browser paints.
  const [columns, setColumns] = useState(2);
  useLayoutEffect(() => {
    const element = list.current;
    if (!element) return;
    const update = () => {
      // Cards need one gap fewer than there are columns, so a gap is added to the width as well:
      // 1112 pixels give 1128 / 376 = 3 columns, and 1111 give 2.
      const fitting = Math.floor((element.clientWidth + GAP) / (MIN_CARD_WIDTH + GAP));
      // At least 1 even in a list without width, as the callers divide by this number.
      setColumns(Math.min(MAX_COLUMNS, Math.max(1, fitting)));
    };
    // Measured at once, because the observer reports only after layout, which is too late for the
    // first placement.
    update();
    const size = new ResizeObserver(update);
    size.observe(element);
    return () => size.disconnect();
  }, [list]);
  return columns;
}

function HomeHubCard({ space, name, figures }: ListedSpace) {
  const { t } = useTranslation();
  const { dialogs } = useHomeHub();
  const { openSpace } = useHomeNavigation();
  const { openWorkspace } = useWorkspaceNavigation();
  const menu = useItemMenu();
  // Undefined while the figures aren't known; the line below the name then stays empty but keeps
  // its height. An unknown number of automations is left out, whereas 0 is shown.
  const texts = figures && [
    t('layout.home-space-stat-projects', { count: figures.sessions }),
    t('layout.home-space-stat-tasks', { count: figures.tasks }),
    ...(figures.automations === undefined
      ? []
      : [t('layout.home-space-stat-triggers', { count: figures.automations })]),
  ];
  return (
    <Card
      className="group/card flex size-full cursor-pointer flex-col gap-ds-8 p-card-inset transition-[border-color,box-shadow] hover:border-ds-hairline-strong-default hover:shadow-popover"
      onContextMenu={menu.openAtPointer}
      // The name is a button that does the same.
      onClick={(event) => isOnItem(event) && openSpace(space.id)}
    >
      <div className="flex items-center gap-ds-8">
        <IconGlyph icon={LayoutGrid} className="text-ds-ink-muted-default" />
        <button
          type="button"
          dir="auto"
          title={name}
          onClick={() => openSpace(space.id)}
          className="min-w-0 cursor-pointer truncate rounded-4 text-start font-semibold text-ds-text-body-large outline-none focus-visible:ring-2 focus-visible:ring-ds-ring-focus group-hover/card:underline"
        >
          {name}
        </button>
        <ItemMenu
          label={t('layout.more-actions-for', { name })}
          menu={menu}
          listActions={() => listSpaceActions(space, dialogs, t)}
          className="ms-auto"
        />
      </div>
      <p className="min-h-4 truncate text-ds-ink-muted-default text-ds-text-meta tabular-nums">
        {texts?.map((text, index) => (
          <span key={text}>
            {index > 0 && (
              <span aria-hidden className="mx-ds-8 text-ds-hairline-strong-default">
                |
              </span>
            )}
            <bdi>{text}</bdi>
          </span>
        ))}
      </p>
      <div className="mt-auto flex items-center gap-ds-6">
        <Tag size="xs" tone={STATUS_TONES[space.status]} text={spaceStatusLabel(space.status, t)} />
        <Tag size="xs" text={spaceTagLabel(space, t)} className="max-w-48" />
        <Button
          variant="ghost"
          size="sm"
          className="ms-auto"
          onClick={() => openWorkspace(space.id)}
        >
          {t('layout.open-workspace')}
        </Button>
      </div>
    </Card>
  );
}
