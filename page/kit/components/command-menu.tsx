/*
 * Lets the user narrow a list by typing and choose from it by key or pointer, while the focus
 * stays in the search field. The menu holds the search text, the list's id and the active row's
 * id, and shares them through a context. The input writes the search; the list then hides rows
 * directly in the DOM and makes the first one left active. Keys bubble up from the input to the
 * menu, which looks the rows up in the document, so rows need no registration and may be nested in
 * groups.
 */
import { Search } from 'lucide-react';
import {
  type ComponentProps,
  createContext,
  type Dispatch,
  type KeyboardEvent,
  type ReactNode,
  type SetStateAction,
  useContext,
  useEffect,
  useId,
  useMemo,
  useState,
} from 'react';
import { useTranslation } from 'react-i18next';
import { joinClassNames } from './class-names.ts';
import { isCompositionKey } from './composition.ts';
import { Dialog, DialogContent, type DialogContentProps, DialogTitle } from './dialog.tsx';
import { MENU_ROW_CLASS } from './surfaces.ts';

interface CommandMenuState {
  search: string;
  setSearch: (search: string) => void;
  /**
   * Ties the parts together: the input names it in `aria-controls`, the list carries it, and the
   * menu finds the rows through it.
   */
  listId: string;
  /** The row that Enter would choose; the focus stays in the search field. */
  activeId: string | undefined;
  setActiveId: Dispatch<SetStateAction<string | undefined>>;
}

const CommandMenuContext = createContext<CommandMenuState | null>(null);

function useCommandMenu(): CommandMenuState {
  const menu = useContext(CommandMenuContext);
  // The context is null by default, so a part outside a menu fails here with a clear message.
  if (!menu) throw new Error('Parts of a command menu stand in a CommandMenu');
  return menu;
}

/** A searchable list. */
export function CommandMenu({ className, onKeyDown, ...attributes }: ComponentProps<'div'>) {
  const listId = useId();
  const [search, setSearch] = useState('');
  const [activeId, setActiveId] = useState<string>();
  // Keeps the same object until a value changes, so that other renders of the menu don't make
  // every part render again.
  const menu = useMemo(
    () => ({ search, setSearch, listId, activeId, setActiveId }),
    [search, listId, activeId],
  );

  const answerKey = (event: KeyboardEvent<HTMLDivElement>) => {
    // The caller's handler goes first and can keep a key from the menu with `preventDefault`.
    onKeyDown?.(event);
    if (event.defaultPrevented || isCompositionKey(event)) return;
    // How far each key moves through the rows. Enter moves by 0, and other keys give undefined and
    // go on to the search field.
    const step = { ArrowDown: 1, ArrowUp: -1, Enter: 0 }[event.key];
    if (step === undefined) return;

    // Keeps the arrows from moving the text cursor and Enter from submitting a form around the
    // menu, even if no row is left.
    event.preventDefault();
    const rows = choosableRows(document.getElementById(listId));
    const active = rows.findIndex((row) => row.id === activeId);
    // Stops at both ends instead of wrapping: with three rows, 2 + 1 becomes 2. If no row is
    // active, -1 + 1 gives the first row on ArrowDown, and Enter's -1 is raised to 0 as well.
    // Without rows the index is -1, which finds nothing.
    const row = rows[Math.min(Math.max(active + step, 0), rows.length - 1)];
    if (!row) return;
    // A click runs the row's own `onClick`, so Enter and the mouse choose in the same way.
    if (step === 0) return row.click();
    setActiveId(row.id);
    row.scrollIntoView({ block: 'nearest' });
  };

  return (
    <CommandMenuContext value={menu}>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the keys come from the search field. */}
      <div
        {...attributes}
        onKeyDown={answerKey}
        className={joinClassNames(
          'flex w-full flex-col overflow-hidden text-ds-ink-default-default',
          className,
        )}
      />
    </CommandMenuContext>
  );
}

/**
 * The value and the change handler follow the caller's attributes and replace them, because the
 * menu owns the search text. The label can be overridden; by default it is the placeholder.
 */
export function CommandMenuInput({ className, ...attributes }: ComponentProps<'input'>) {
  const { search, setSearch, listId, activeId } = useCommandMenu();
  return (
    <div className="flex shrink-0 items-center gap-2 border-ds-hairline-default-default border-b px-ds-12">
      <Search aria-hidden className="size-icon-md shrink-0 text-ds-ink-muted-default" />
      <input
        aria-label={attributes.placeholder}
        {...attributes}
        role="combobox"
        aria-expanded
        aria-autocomplete="list"
        aria-controls={listId}
        aria-activedescendant={activeId}
        autoComplete="off"
        spellCheck={false}
        value={search}
        onChange={(event) => setSearch(event.target.value)}
        className={joinClassNames(
          'h-control-xl min-w-0 flex-1 bg-transparent text-ds-text-base outline-none placeholder:text-ds-ink-muted-default',
          className,
        )}
      />
    </div>
  );
}

/** Hides rows that don't match, however deeply nested and whenever they are added. */
export function CommandMenuList({ className, ...attributes }: ComponentProps<'div'>) {
  const { search, listId, setActiveId } = useCommandMenu();

  useEffect(() => {
    const list = document.getElementById(listId);
    if (!list) return;
    const narrow = () => {
      // Rows are hidden, not removed, so they can come back as soon as the search matches them
      // again.
      for (const row of list.querySelectorAll<HTMLElement>('[role="option"]')) {
        row.hidden = !containsWords(row.dataset.value ?? row.textContent, search);
      }
      return choosableRows(list).map(({ id }) => id);
    };
    // A new search starts again at its first match, or at no row if nothing matches.
    setActiveId(narrow()[0]);
    // Rows may come and change while the user is choosing.
    const rows = new MutationObserver(() => {
      const ids = narrow();
      // Keeps the user's row as long as it can still be chosen, and otherwise falls back to the
      // first.
      setActiveId((id) => (id && ids.includes(id) ? id : ids[0]));
    });
    // Attributes are not watched, so setting `hidden` in `narrow` doesn't set off the observer
    // again.
    rows.observe(list, { childList: true, subtree: true, characterData: true });
    // The observer's callback holds the search it was made with, so it has to go before the next
    // one starts.
    return () => rows.disconnect();
  }, [search, listId, setActiveId]);

  return (
    <div
      {...attributes}
      id={listId}
      role="listbox"
      className={joinClassNames(
        'group/command-list max-h-[300px] scroll-py-1 overflow-y-auto overflow-x-hidden p-1',
        className,
      )}
    />
  );
}

/** In any order. */
function containsWords(text: string, words: string): boolean {
  const searched = text.toLowerCase();
  // "chat new" matches "New chat", since each word is looked for on its own and may be part of a
  // longer one. An empty search splits into one empty word, which every text includes, so all rows
  // show.
  return words
    .toLowerCase()
    .split(/\s+/)
    .every((word) => searched.includes(word));
}

/**
 * In document order, without hidden or disabled rows. The keys and the list both use it, so they
 * agree on what can be active.
 */
function choosableRows(list: HTMLElement | null): HTMLElement[] {
  return [
    ...(list?.querySelectorAll<HTMLElement>(
      '[role="option"]:not([hidden], [aria-disabled="true"])',
    ) ?? []),
  ];
}

/** Shown while no row matches. */
export function CommandMenuEmpty({ className, ...attributes }: ComponentProps<'div'>) {
  return (
    <div
      {...attributes}
      role="presentation"
      className={joinClassNames(
        'py-6 text-center text-ds-ink-muted-default text-ds-text-base group-has-[[role=option]:not([hidden])]/command-list:hidden',
        className,
      )}
    />
  );
}

export interface CommandMenuGroupProps extends ComponentProps<'div'> {
  heading?: ReactNode;
}

/**
 * Hidden by CSS alone while none of its options is visible. It stays in the document, so its rows
 * are still found and can bring it back.
 */
export function CommandMenuGroup({
  heading,
  className,
  children,
  ...attributes
}: CommandMenuGroupProps) {
  const headingId = useId();
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is no part of a list.
    <div
      {...attributes}
      role="group"
      aria-labelledby={heading ? headingId : undefined}
      className={joinClassNames('not-has-[[role=option]:not([hidden])]:hidden', className)}
    >
      {heading && (
        <div
          id={headingId}
          className="px-2 py-1.5 font-medium text-ds-ink-muted-default text-ds-text-meta"
        >
          {heading}
        </div>
      )}
      {children}
    </div>
  );
}

export interface CommandMenuItemProps extends Omit<ComponentProps<'div'>, 'onSelect'> {
  /** The text to search in. Default: the row's own. */
  value?: string;
  /**
   * Gets `value`, or the row's text if there is none.
   */
  onSelect?: (value: string) => void;
  disabled?: boolean;
}

export function CommandMenuItem({
  value,
  onSelect,
  disabled = false,
  className,
  ...attributes
}: CommandMenuItemProps) {
  // Stands after the caller's attributes in the row, so a caller's `id` has no effect: the active
  // row is recognised by this one.
  const id = useId();
  const { activeId, setActiveId } = useCommandMenu();
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: the search field has the focus and its keys.
    <div
      {...attributes}
      id={id}
      role="option"
      tabIndex={-1}
      data-value={value}
      aria-selected={id === activeId}
      data-highlighted={id === activeId ? '' : undefined}
      aria-disabled={disabled}
      data-disabled={disabled ? '' : undefined}
      // The focus stays in the search field.
      onMouseDown={(event) => event.preventDefault()}
      onPointerMove={() => setActiveId(id)}
      onClick={(event) => onSelect?.(value ?? event.currentTarget.textContent)}
      className={joinClassNames(MENU_ROW_CLASS, 'min-h-control-lg gap-2 px-2 py-1.5', className)}
    />
  );
}

/** Hidden during a search, when the groups around it may be hidden too. */
export function CommandMenuSeparator({ className, ...attributes }: ComponentProps<'div'>) {
  const { search } = useCommandMenu();
  // Any text counts as a search, even a single space.
  if (search) return null;
  return (
    <div
      {...attributes}
      // A list of options may contain no real separator.
      role="presentation"
      className={joinClassNames(
        '-mx-1 my-1 h-px bg-ds-hairline-default-default last:hidden',
        className,
      )}
    />
  );
}

/**
 * `className` is split in two, one for the dialog's box and one for the menu inside it.
 */
export interface CommandMenuDialogProps extends Omit<DialogContentProps, 'className' | 'title'> {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  /** For screen readers only. */
  title?: string;
  contentClassName?: string;
  commandClassName?: string;
}

export function CommandMenuDialog({
  open,
  onOpenChange,
  title,
  contentClassName,
  commandClassName,
  children,
  ...content
}: CommandMenuDialogProps) {
  const { t } = useTranslation();
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent
        {...content}
        className={joinClassNames(
          // The search field stays in its place when the list under it gets shorter.
          'mt-[max(5vh,50vh-180px)]',
          contentClassName,
        )}
      >
        <DialogTitle className="sr-only">{title ?? t('dashboard.search')}</DialogTitle>
        <CommandMenu
          className={joinClassNames(
            // The search field stands in line with the close button.
            '[&_[role=combobox]]:h-[56px] [&_[role=combobox]]:pe-10',
            commandClassName,
          )}
        >
          {children}
        </CommandMenu>
      </DialogContent>
    </Dialog>
  );
}
