/*
 * Renders the button that names the active Space and the popover behind it: a searchable list of
 * Spaces, followed by rows for a new Space, the active one's details and its versions. The outer
 * component owns the open state and the rename and delete dialogs, because these outlast the
 * popover. Actions of the list pass through `closeThen`, which restores the focus and closes the
 * popover before anything else happens. The list draws a part of its rows, and the arrow keys work
 * on whatever rows are in the document, so the two depend on each other.
 */
import { Brain, ChevronsUpDown, Plus, Search, Settings2 } from 'lucide-react';
import { type KeyboardEvent, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { WorkspaceSavePoint } from '#page/files/index.ts';
import { FIELDS } from '#page/foundation/keyboard/fields-and-surfaces.ts';
import { isLegacySpace } from '#page/foundation/spaces/space-kinds.ts';
import { spaceDisplayName } from '#page/foundation/spaces/space-names.ts';
import type { Space } from '#page/foundation/spaces/space-records.ts';
import { getSpaceStore, useSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { matchesSearch } from '#page/foundation/texts/matches-search.ts';
import {
  DeleteSpaceDialog,
  RenameSpaceDialog,
  SpaceActionsMenu,
  type SpaceDialogs,
  useSpaceSearch,
} from '#page/home/index.ts';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import { isCompositionKey } from '#page/kit/components/composition.ts';
import { Popover, PopoverContent, PopoverTrigger } from '#page/kit/components/popover.tsx';
import { SPACE_SELECTOR_LIST_CLASS, TOPBAR_PILL_CLASS } from '#page/kit/components/shell-layout.ts';
import { useVisibleRows } from '#page/kit/visible-rows.ts';
import { Row } from './space-selector-row.tsx';
import { VersionRows } from './version-rows.tsx';

export interface SpaceSelectorProps {
  /** Null when the Space's files have no versions. */
  savePoint: WorkspaceSavePoint | null;
  onOpenHistory: () => void;
  onNewSpace: () => void;
  onOpenDetail: (spaceId: string, tab: 'workspace-profile' | 'memory') => void;
}

/** Names the active Space and leads to the others. */
export function SpaceSelector(props: SpaceSelectorProps) {
  const { savePoint, onOpenHistory, onNewSpace, onOpenDetail } = props;
  const { t } = useTranslation();
  const trigger = useRef<HTMLButtonElement>(null);
  /** Where the user was writing when they opened the list with the mouse. */
  const field = useRef<HTMLElement>(null);
  const [isOpen, setIsOpen] = useState(false);
  // The Space to rename also serves as the dialog's open state: null means closed. The same goes
  // for `deleted`.
  const [renamed, setRenamed] = useState<Space | null>(null);
  const [deleted, setDeleted] = useState<Space | null>(null);
  // Undefined if no Space is active or its record isn't in the store. The button then shows a
  // prompt, and the rows for details are left out.
  const active = useSpaceStore(({ spaces, activeSpaceId }) => spaces[activeSpaceId ?? '']);
  const name = active ? spaceDisplayName(active.name, t) : t('layout.spaces-select-space');

  /** Closes the list first: a dialog returns the focus to the element that had it on opening. */
  function closeThen<Args extends unknown[]>(action: (...args: Args) => void) {
    return (...args: Args) => {
      // The focus goes back to the field where the user was writing, if it is still in the
      // document, and otherwise to the button. This must precede the action, because a dialog
      // opened by it remembers the focus of that moment.
      (field.current?.isConnected ? field : trigger).current?.focus();
      setIsOpen(false);
      action(...args);
    };
  }

  function openOrClose(open: boolean): void {
    setIsOpen(open);
    // The state of the versions is refreshed on each opening without being awaited, so the popover
    // appears at once and its last rows may change afterwards.
    if (open) void savePoint?.getState().loadStatus();
  }

  return (
    <>
      <Popover open={isOpen} onOpenChange={openOrClose}>
        <PopoverTrigger asChild>
          <button
            ref={trigger}
            type="button"
            onPointerDown={() => {
              // On pointer down the browser hasn't moved the focus yet, so the active element is
              // still the field. By the time of the click it could be this button.
              field.current = document.activeElement?.closest<HTMLElement>(FIELDS) ?? null;
            }}
            onKeyDown={() => {
              // Someone using the keyboard was on the button itself, so a field remembered from an
              // earlier click must not get the focus.
              field.current = null;
            }}
            aria-label={t('common.label-value', {
              label: t('layout.spaces-current-space'),
              value: name,
            })}
            className={joinClassNames(TOPBAR_PILL_CLASS, 'max-w-80 cursor-pointer')}
          >
            <span dir="auto" className="truncate">
              {name}
            </span>
            <ChevronsUpDown aria-hidden className="size-icon-xs shrink-0 opacity-60" />
          </button>
        </PopoverTrigger>
        <PopoverContent
          aria-label={t('layout.spaces-select-space')}
          onKeyDown={moveFocus}
          className="w-[280px] bg-ds-neutral-subtle-default p-1"
        >
          <SpaceList
            onSwitch={closeThen(({ id }) => getSpaceStore().setActiveSpace(id))}
            dialogs={{
              renameSpace: closeThen(setRenamed),
              deleteSpace: closeThen(setDeleted),
            }}
          />
          <div aria-hidden className="-mx-1 my-1 h-px bg-ds-hairline-default-default" />
          <Row Icon={Plus} onClick={closeThen(onNewSpace)}>
            {t('layout.spaces-create-new-space')}
          </Row>
          {active && (
            <>
              <Row
                Icon={Settings2}
                onClick={closeThen(() => onOpenDetail(active.id, 'workspace-profile'))}
              >
                {t('layout.space-settings')}
              </Row>
              <Row Icon={Brain} onClick={closeThen(() => onOpenDetail(active.id, 'memory'))}>
                {t('setting.memory-settings')}
              </Row>
            </>
          )}
          {/* Last, because there are more of them once their state is known. */}
          {savePoint && (
            <VersionRows
              savePoint={savePoint}
              onOpenHistory={onOpenHistory}
              closeThen={closeThen}
            />
          )}
        </PopoverContent>
      </Popover>
      <RenameSpaceDialog space={renamed} onClose={() => setRenamed(null)} />
      <DeleteSpaceDialog space={deleted} onClose={() => setDeleted(null)} />
    </>
  );
}

interface SpaceListProps {
  onSwitch: (space: Space) => void;
  dialogs: SpaceDialogs;
}

/**
 * In pixels. Rows are positioned absolutely at multiples of it, so it must match their real
 * height, or they would overlap or leave gaps. Ten Spaces make a list 320 pixels high.
 */
const ROW_HEIGHT = 32;
/**
 * Makes room at the end of the name while the actions button is visible; that button lies over the
 * row and would cover a long name.
 */
const ROOM_FOR_ACTIONS_CLASS =
  'group-focus-within/space:pe-8 group-hover/space:pe-8 group-has-data-[state=open]/space:pe-8';

function SpaceList({ onSwitch, dialogs }: SpaceListProps) {
  const { t } = useTranslation();
  const [search, setSearch] = useState('');
  const activeSpaceId = useSpaceStore((state) => state.activeSpaceId);
  const listed = useSpaceSearch('', activeSpaceId);
  // Another tab may add, rename or delete Spaces while the user is about to click.
  const [shown, setShown] = useState(listed);
  // Takes the first list that arrives and keeps it while this component stays mounted, so rows
  // don't shift under the pointer. Setting state while rendering is fine here, because the
  // condition is false on the next pass.
  if (!shown && listed) setShown(listed);
  // Stays undefined until there is a list, so the message about no results can't appear while it
  // is still loading.
  const found = useMemo(
    () => shown?.filter(({ name }) => matchesSearch(search, name)),
    [shown, search],
  );
  const spaces = found ?? [];

  const scrollArea = useRef<HTMLDivElement>(null);
  const list = useRef<HTMLUListElement>(null);
  // A ref keeps its first value, so this is the position at the first render, before any search.
  // It is -1 if the active Space isn't in the list.
  const current = useRef(spaces.findIndex(({ space }) => space.id === activeSpaceId));
  // `scrollIntoView` would move the page instead, because the list isn't in its place yet.
  useLayoutEffect(() => {
    // Leaves one row visible above the active one: for index 10 it scrolls to 9 * 32 = 288.
    // Negative results, from index 0 or -1, are clamped to 0 by the browser.
    if (scrollArea.current) scrollArea.current.scrollTop = (current.current - 1) * ROW_HEIGHT;
  }, []);
  const { first, end } = useVisibleRows(list, ROW_HEIGHT);
  // Set when the focus enters a row, including its actions button. With row 50 of 500 focused, 49
  // and 51 are drawn as well even if scrolled out of sight, so the next arrow key finds its
  // target.
  const [focused, setFocused] = useState(0);
  /** There may be hundreds of Spaces. The arrow keys need the ends and the neighbours of the focused row. */
  const isDrawn = (index: number) =>
    (index >= first && index < end) ||
    index === 0 ||
    index === spaces.length - 1 ||
    Math.abs(index - focused) <= 1;

  return (
    <>
      <div className="-mx-1 -mt-1 flex items-center gap-2 border-ds-hairline-default-default border-b px-3">
        <Search aria-hidden className="size-icon-md shrink-0 text-ds-ink-muted-default" />
        <input
          dir="auto"
          type="text"
          enterKeyHint="search"
          aria-label={t('layout.search-spaces')}
          placeholder={t('layout.search-spaces')}
          value={search}
          onChange={(event) => setSearch(event.target.value)}
          onKeyDown={(event) => {
            // An Enter that belongs to composing text, as with an input method, must not choose a
            // Space.
            if (event.key !== 'Enter' || isCompositionKey(event)) return;
            // Enter goes to the first match. With a blank search it does nothing, since the first
            // row would be an arbitrary choice.
            if (search.trim() && spaces[0]) onSwitch(spaces[0].space);
          }}
          className="h-control-xl min-w-0 flex-1 bg-transparent text-ds-text-base outline-none placeholder:text-ds-ink-muted-default"
        />
      </div>
      {found?.length === 0 && (
        <p role="status" className="px-2 py-3 text-ds-ink-muted-default text-ds-text-meta">
          {t('layout.search-no-results')}
        </p>
      )}
      <div
        ref={scrollArea}
        className={joinClassNames(SPACE_SELECTOR_LIST_CLASS, 'mt-1 has-[ul:empty]:hidden')}
      >
        <ul
          ref={list}
          aria-label={t('layout.spaces')}
          className="relative"
          style={{ height: spaces.length * ROW_HEIGHT }}
        >
          {spaces.map(
            ({ space, name }, index) =>
              isDrawn(index) && (
                <li
                  key={space.id}
                  aria-setsize={spaces.length}
                  aria-posinset={index + 1}
                  className="group/space absolute inset-x-0 flex items-center"
                  style={{ top: index * ROW_HEIGHT }}
                  onFocus={() => setFocused(index)}
                >
                  <Row
                    isCurrent={space.id === activeSpaceId}
                    onClick={() => onSwitch(space)}
                    className={isLegacySpace(space) ? '' : ROOM_FOR_ACTIONS_CLASS}
                  >
                    {name}
                  </Row>
                  {!isLegacySpace(space) && (
                    <div className="absolute end-1 flex opacity-0 group-focus-within/space:opacity-100 group-hover/space:opacity-100 has-data-[state=open]:opacity-100">
                      <SpaceActionsMenu space={space} name={name} dialogs={dialogs} />
                    </div>
                  )}
                </li>
              ),
          )}
        </ul>
      </div>
    </>
  );
}

/** Moves through the search field and the rows, as in a menu. */
function moveFocus(event: KeyboardEvent<HTMLElement>): void {
  // Undefined for other keys, which therefore keep their usual effect.
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
  // Keys pressed in a menu that was opened from here arrive too.
  if (!step || event.defaultPrevented) return;
  // The stops come in document order: the search field, the drawn Spaces, then the rows below
  // them. `Row` marks itself with the attribute. Because the first and last Spaces are always
  // drawn, stepping into the list from either side lands on its true end.
  const stops = [
    ...event.currentTarget.querySelectorAll<HTMLElement>('input, [data-selector-row]'),
  ];
  const current = stops.findIndex((stop) => stop.matches(':focus'));
  // The focus is on something that isn't a stop, so the key is left alone.
  if (current < 0) return;
  event.preventDefault();
  // There is no wrapping: past either end the lookup gives undefined and the focus stays where it
  // is.
  stops[current + step]?.focus();
}
