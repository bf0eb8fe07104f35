/*
 * Draws a flat list of tree rows as a scrolling tree with keyboard control. The scroll position
 * and height of the list decide which rows exist in the document; each is placed absolutely inside
 * a box as tall as all rows together. The list itself holds the DOM focus, and a remembered key
 * tells which row the keys act on. Clicks and keys are passed on to the caller, who owns the
 * selection and the open folders and answers with new rows.
 */
import { ChevronRight, Folder, FolderOpen } from 'lucide-react';
import {
  type KeyboardEvent,
  type ReactNode,
  useEffect,
  useId,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { useTranslation } from 'react-i18next';
import type { PreviewFile } from '#page/foundation/tabs/preview-tabs.ts';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import { fileIconFor } from '../file-kinds.ts';
import type { TreeRow } from './file-tree.ts';

/**
 * In pixels. Positions, the total height and scrolling are all reckoned from it, so every row must
 * be exactly this high.
 */
const ROW_HEIGHT = 28;
/** Rows drawn beyond the visible ones, so that quick scrolling shows no gaps. */
const OVERSCAN = 12;
/**
 * Added per level: a row of level 1 starts at 4 pixels, one of level 3 at 32.
 */
const INDENT = 14;

interface Props {
  rows: TreeRow[];
  /** Made by `treeKey`. */
  selectedKey: string | null;
  onToggleFolder: (path: string) => void;
  onSelect: (row: TreeRow) => void;
  /** Shown at the end of the file's row. */
  marksOf?: (file: PreviewFile) => ReactNode;
}

/**
 * The prefix keeps a folder and a file with the same path apart.
 */
export function treeKey({ path, isFolder }: Pick<PreviewFile, 'path' | 'isFolder'>): string {
  return `${isFolder ? 'folder' : 'file'}:${path}`;
}

function rowKey(row: TreeRow): string {
  return treeKey('folder' in row ? { path: row.folder.path, isFolder: true } : row.file);
}

/** Draws only the rows in view, because a folder may hold tens of thousands of files. */
export function FileTree({ rows, selectedKey, onToggleFolder, onSelect, marksOf }: Props) {
  const { t } = useTranslation();
  const id = useId();
  const list = useRef<HTMLDivElement>(null);
  // Starts without a height and is measured in a layout effect, so the right rows are there before
  // the browser paints.
  const [view, setView] = useState({ top: 0, height: 0 });
  // A key and not an index, so that the focus stays with its row when others appear above it.
  const [focusedKey, setFocusedKey] = useState<string | null>(null);
  // Scrolled to 1000 in a list 400 high, the rows from 35 up to 50 are in view, and those from 23
  // up to 62 are drawn. Near the end `last` may exceed the number of rows, which `slice` allows.
  const first = Math.max(0, Math.floor(view.top / ROW_HEIGHT) - OVERSCAN);
  const last = Math.ceil((view.top + view.height) / ROW_HEIGHT) + OVERSCAN;
  // Until the user moves the focus it follows the selection. If the row is gone or nothing is
  // selected, the first row takes it.
  const focused = Math.max(
    0,
    rows.findIndex((row) => rowKey(row) === (focusedKey ?? selectedKey)),
  );

  useLayoutEffect(() => {
    const element = list.current;
    if (!element) return;
    const measure = () => setView({ top: element.scrollTop, height: element.clientHeight });
    const observer = new ResizeObserver(measure);
    observer.observe(element);
    element.addEventListener('scroll', measure, { passive: true });
    measure();
    return () => {
      observer.disconnect();
      element.removeEventListener('scroll', measure);
    };
  }, []);
  const selected = rows.findIndex((row) => rowKey(row) === selectedKey);
  const lastSelected = useRef<string>(null);
  useEffect(() => {
    // Other files come and go while the user looks around.
    if (selected < 0 || selectedKey === lastSelected.current) return;
    // Remembered only once the row exists. A selected file inside a closed folder is therefore
    // scrolled to when the folder opens.
    lastSelected.current = selectedKey;
    showRow(list.current, selected);
  }, [selected, selectedKey]);

  function focusRow(index: number): void {
    const row = rows[index];
    // Callers may pass an index outside the list, such as -1 for going up from the first row. The
    // focus then stays where it is.
    if (!row) return;
    setFocusedKey(rowKey(row));
    showRow(list.current, index);
  }

  function handleKey(event: KeyboardEvent): void {
    const row = rows[focused];
    // Combinations with these keys are left to the browser and to other shortcuts.
    if (!row || event.ctrlKey || event.metaKey || event.altKey) return;
    // In a right-to-left layout the tree is mirrored, so the arrow that points into a folder is
    // the left one.
    const isRtl = getComputedStyle(event.currentTarget).direction === 'rtl';
    const key = isRtl
      ? ({ ArrowLeft: 'ArrowRight', ArrowRight: 'ArrowLeft' }[event.key] ?? event.key)
      : event.key;
    const isOpen = 'folder' in row && row.isExpanded;
    const actions: Record<string, () => void> = {
      ArrowDown: () => focusRow(focused + 1),
      ArrowUp: () => focusRow(focused - 1),
      Home: () => focusRow(0),
      End: () => focusRow(rows.length - 1),
      ArrowRight: () => {
        // The row after an open folder is its first child, if it has one. On a file this key does
        // nothing.
        if (isOpen) focusRow(focused + 1);
        else if ('folder' in row) onToggleFolder(row.folder.path);
      },
      ArrowLeft: () => {
        // Rows list children after their parent, so the nearest earlier row of a lower level is
        // the parent. With levels 1, 2, 3, 3 and the focus on the last, that is the row at index
        // 1. At the top level there is none, and `focusRow` ignores the -1.
        if (isOpen) onToggleFolder(row.folder.path);
        else focusRow(rows.findLastIndex((one, at) => at < focused && one.level < row.level));
      },
      Enter: () => onSelect(row),
      ' ': () => onSelect(row),
    };
    // Other keys, such as Tab, must keep their usual effect, so the default is prevented only
    // after this check.
    if (!actions[key]) return;
    event.preventDefault();
    actions[key]();
  }

  return (
    <div
      ref={list}
      role="tree"
      tabIndex={0}
      aria-label={t('chat.files')}
      aria-activedescendant={`${id}-${focused}`}
      // A row that was clicked would take the focus with it when it is scrolled out of view.
      onFocus={() => list.current?.focus({ preventScroll: true })}
      onKeyDown={handleKey}
      className="group/tree min-h-0 flex-1 overflow-y-auto overflow-x-hidden outline-none"
    >
      <div className="relative" style={{ height: rows.length * ROW_HEIGHT }}>
        {rows.slice(first, last).map((row, offset) => {
          // The position in the whole list, not in the drawn part. The row's offset, its `id` and
          // the comparison with the focus depend on it.
          const index = first + offset;
          const key = rowKey(row);
          return (
            <Row
              key={`${key}:${index}`}
              id={`${id}-${index}`}
              row={row}
              onToggleFolder={onToggleFolder}
              marksOf={marksOf}
              top={index * ROW_HEIGHT}
              isSelected={key === selectedKey}
              isFocused={index === focused}
              onSelect={() => {
                // Lets the arrow keys go on from the row that was clicked.
                setFocusedKey(key);
                onSelect(row);
              }}
            />
          );
        })}
      </div>
    </div>
  );
}

interface RowProps extends Pick<Props, 'onToggleFolder' | 'marksOf'> {
  id: string;
  row: TreeRow;
  top: number;
  isSelected: boolean;
  isFocused: boolean;
  onSelect: () => void;
}

/** The tree itself holds the focus; its rows take clicks only. */
function Row({ id, row, top, isSelected, isFocused, onSelect, ...tree }: RowProps) {
  const { t } = useTranslation();
  const folder = 'folder' in row ? row.folder : null;
  const isExpanded = 'folder' in row && row.isExpanded;
  const name = 'folder' in row ? row.folder.name : row.file.name;
  const FolderIcon = isExpanded ? FolderOpen : Folder;
  const Icon = 'folder' in row ? FolderIcon : fileIconFor(row.file);
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: the tree handles the keys.
    <div
      id={id}
      role="treeitem"
      tabIndex={-1}
      aria-label={folder?.name}
      aria-level={row.level}
      aria-selected={isSelected}
      aria-expanded={folder ? isExpanded : undefined}
      title={name}
      onClick={onSelect}
      className={joinClassNames(
        'absolute inset-x-0 flex cursor-pointer items-center gap-1.5 rounded-[8px] pe-2 text-ds-ink-default-default text-ds-text-base hover:bg-ds-neutral-default-hover',
        isSelected && 'bg-ds-neutral-muted-default hover:bg-ds-neutral-muted-default',
        isFocused &&
          'group-focus-visible/tree:ring-2 group-focus-visible/tree:ring-ds-ring-focus group-focus-visible/tree:ring-inset',
      )}
      style={{ top, height: ROW_HEIGHT, paddingInlineStart: 4 + (row.level - 1) * INDENT }}
    >
      {folder ? (
        <button
          type="button"
          tabIndex={-1}
          aria-label={t(isExpanded ? 'folder.collapse-folder' : 'folder.expand-folder', { name })}
          onClick={(event) => {
            // The row's own click handler would otherwise select the folder as well.
            event.stopPropagation();
            tree.onToggleFolder(folder.path);
          }}
          className="flex size-4 shrink-0 cursor-pointer items-center justify-center"
        >
          <ChevronRight
            aria-hidden
            className={`size-3.5 ${isExpanded ? 'rotate-90' : 'rtl:rotate-180'}`}
          />
        </button>
      ) : (
        <span className="w-4 shrink-0" />
      )}
      <Icon aria-hidden className="size-4 shrink-0 text-ds-ink-muted-default" />
      <span dir="auto" className="truncate">
        {name}
      </span>
      {'file' in row && tree.marksOf?.(row.file)}
    </div>
  );
}

/**
 * Scrolls as little as possible: up until the row is at the top edge, or down until it is at the
 * bottom edge. In a list 280 high that isn't scrolled, row 20 ends at 588, so `scrollTop` becomes
 * 308. A row in full view moves nothing.
 */
function showRow(list: HTMLElement | null, index: number): void {
  if (!list) return;
  const top = index * ROW_HEIGHT;
  // The row may not be drawn yet, so its place comes from its index and not from an element.
  const { scrollTop, clientHeight } = list;
  if (top < scrollTop) list.scrollTop = top;
  else if (top + ROW_HEIGHT > scrollTop + clientHeight) {
    list.scrollTop = top + ROW_HEIGHT - clientHeight;
  }
}
