/*
 * Renders the bar above the Spaces: title and count, search field, a button for a new Space, sort
 * menu and view toggle. Search text and view mode belong to the caller, so a change goes up
 * through a callback and comes back as a prop. The sort order takes another way: the menu reads
 * and sets it in the home hub, from where the list of Spaces takes it as well.
 */
import {
  ArrowDownNarrowWide,
  ArrowDownWideNarrow,
  ArrowUpDown,
  LayoutGrid,
  List,
} from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { Button } from '#page/kit/components/button.tsx';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import { CollectionToolbar } from '#page/kit/components/collection-toolbar.tsx';
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
  DropdownMenuTrigger,
} from '#page/kit/components/dropdown-menu.tsx';
import { IconPillToggle } from '#page/kit/components/icon-pill-toggle.tsx';
import { SearchInput } from '#page/kit/components/search-input.tsx';
import { TooltipSimple } from '#page/kit/components/tooltip.tsx';
import { useFocusedHeading } from '#page/kit/use-focused-heading.ts';
import { useHomeHub } from '../home-hub.tsx';
import { chooseSortKey } from '../list-order.ts';
import type { HomeHubViewMode } from './view-mode.ts';

interface HomeHubToolbarProps {
  /**
   * Undefined until the Spaces are there, which differs from a count of 0.
   */
  spaceCount?: number;
  search: string;
  onSearchChange: (search: string) => void;
  viewMode: HomeHubViewMode;
  onViewModeChange: (mode: HomeHubViewMode) => void;
}

export function HomeHubToolbar({
  spaceCount,
  search,
  onSearchChange,
  viewMode,
  onViewModeChange,
}: HomeHubToolbarProps) {
  const { t } = useTranslation();
  const { dialogs } = useHomeHub();
  const heading = useFocusedHeading();
  return (
    <CollectionToolbar
      headingRef={heading}
      aria-label={t('layout.spaces-toolbar')}
      title={t('layout.spaces')}
      headingLevel={1}
      width="wide"
      count={spaceCount}
      search={
        <SearchInput
          value={search}
          onChange={({ target }) => onSearchChange(target.value)}
          placeholder={t('layout.search-spaces')}
          clearOnEscape
        />
      }
      action={
        <Button size="sm" buttonRadius="full" onClick={() => dialogs.createSpace('home_hub')}>
          {t('layout.spaces-new-space')}
        </Button>
      }
    >
      <SortMenu />
      <IconPillToggle
        value={viewMode}
        onValueChange={onViewModeChange}
        layoutId="home-view-mode"
        aria-label={t('layout.home-view')}
        options={[
          { value: 'grid', label: t('dashboard.grid'), icon: LayoutGrid },
          { value: 'list', label: t('dashboard.list'), icon: List },
        ]}
      />
    </CollectionToolbar>
  );
}

/**
 * In the order of the menu. Each key also completes a translation key, such as
 * layout.home-sort-name, so a new one needs its text there and a value to sort by in the list.
 */
const SORT_KEYS = ['created', 'updated', 'name'] as const;

/**
 * An entry hands the present order and its own key to chooseSortKey and stores what comes back.
 * That function thus decides about the direction, also when the current key is picked again.
 */
function SortMenu() {
  const { t } = useTranslation();
  const { order, setOrder } = useHomeHub();
  // Names the sort key for both the tooltip and screen readers, since the button shows only an
  // icon. The direction isn't part of it and appears in the open menu alone.
  const label = t(`layout.home-sort-${order.sortBy}`);
  // Taken from the current order and shared by all entries; the entries of the other keys hide it
  // but keep its room.
  const Direction = order.sortDirection === 'desc' ? ArrowDownWideNarrow : ArrowDownNarrowWide;
  return (
    <DropdownMenu>
      <TooltipSimple content={label} variant="instant" side="bottom">
        <DropdownMenuTrigger asChild>
          <Button
            variant="secondary"
            size="sm"
            buttonContent="icon-only"
            buttonRadius="full"
            aria-label={label}
          >
            <ArrowUpDown aria-hidden />
          </Button>
        </DropdownMenuTrigger>
      </TooltipSimple>
      <DropdownMenuContent align="end">
        <DropdownMenuRadioGroup value={order.sortBy}>
          {SORT_KEYS.map((key) => (
            <DropdownMenuRadioItem
              key={key}
              value={key}
              onSelect={() => setOrder(chooseSortKey(order, key))}
              className="gap-4"
            >
              {t(`layout.home-sort-${key}`)}
              {/* Every entry has one, because an open menu keeps its entries as they are. */}
              <Direction
                aria-hidden
                className={joinClassNames(
                  'ms-auto size-icon-md text-ds-ink-muted-default',
                  key !== order.sortBy && 'invisible',
                )}
              />
            </DropdownMenuRadioItem>
          ))}
        </DropdownMenuRadioGroup>
      </DropdownMenuContent>
    </DropdownMenu>
  );
}
