/*
 * Lists the changed files as a folder tree with a search field, a filter menu and a count of what
 * is visible. Data flows one way: the files are filtered, the visible ones are built into a tree,
 * and the tree is flattened into the rows that FileTree draws. Search, filters and collapsed
 * folders are state of this component, while the selected file, the reviewed files and the comment
 * counts come from the parent.
 */
import { CircleCheck, ListFilter } from 'lucide-react';
import { useDeferredValue, useMemo, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { extensionOf, lastPathSegment } from '#page/foundation/file-names.ts';
import type { PreviewFile } from '#page/foundation/tabs/preview-tabs.ts';
import { matchesSearch } from '#page/foundation/texts/matches-search.ts';
import { joinClassNames, PRESSED_CLASS } from '#page/kit/components/class-names.ts';
import {
  DropdownMenu,
  DropdownMenuCheckboxItem,
  DropdownMenuContent,
  DropdownMenuTrigger,
} from '#page/kit/components/dropdown-menu.tsx';
import { IconButton } from '#page/kit/components/icon-button.tsx';
import { SearchInput } from '#page/kit/components/search-input.tsx';
import { buildFileTree, type TreeRow, treeRows, withToggled } from '../folder/file-tree.ts';
import { FileTree, treeKey } from '../folder/file-tree-view.tsx';
import type { ReviewFile } from './review-file.ts';
import { STATUSES, StatusLetter } from './status-letter.tsx';

interface Props {
  id: string;
  files: ReviewFile[];
  /**
   * This id, those in reviewedIds and the keys of commentCounts are ids of review files, not
   * paths.
   */
  selectedId: string | undefined;
  reviewedIds: ReadonlySet<string>;
  /** Of pending comments, by file. */
  commentCounts: ReadonlyMap<string, number>;
  /** It covers the file instead of standing beside it. */
  isOver: boolean;
  onSelect: (fileId: string) => void;
}

type Status = ReviewFile['status'];
/**
 * The filter menu lists the statuses in the order of these keys.
 */
const STATUS_NAMES = Object.keys(STATUSES) as Status[];

/** The changed files in their folders. */
export function ReviewFileTree({
  id,
  files,
  selectedId,
  reviewedIds,
  commentCounts,
  isOver,
  onSelect,
}: Props) {
  const { t } = useTranslation();
  const [search, setSearch] = useState('');
  // An empty list means no filter, so files of every status are shown.
  const [statuses, setStatuses] = useState<Status[]>([]);
  const [isUnreviewedOnly, setUnreviewedOnly] = useState(false);
  // Holds the closed folders instead of the open ones, so a folder that turns up later starts
  // open.
  const [collapsed, setCollapsed] = useState<ReadonlySet<string>>(new Set());
  // Deferred, so that typing stays smooth while a long list is filtered. Spaces alone count as no
  // search.
  const query = useDeferredValue(search).trim();

  // Rows carry tree files, whose path is a review file's id. This leads from there back to the
  // status.
  const byId = useMemo(() => new Map(files.map((file) => [file.id, file])), [files]);
  // Null while the filter is off, so marking a file as reviewed doesn't filter the list and
  // rebuild the tree for nothing.
  const hiddenIds = isUnreviewedOnly ? reviewedIds : null;
  // A file has to pass all three filters, but any one of the chosen statuses will do. With added
  // and deleted chosen, a modified file is left out even if its path matches the search.
  const visible = useMemo(
    () =>
      files.filter(
        (file) =>
          matchesSearch(query, file.path) &&
          (statuses.length === 0 || statuses.includes(file.status)) &&
          !hiddenIds?.has(file.id),
      ),
    [files, query, statuses, hiddenIds],
  );
  // The tree is built from the visible files only, so a folder without matches has no row.
  const root = useMemo(() => buildFileTree(visible.map(toTreeFile)), [visible]);
  // A search opens all folders, as a match in a closed one would stay unseen. The collapsed set is
  // left as it is and applies again when the search is cleared.
  const rows = useMemo(
    () => treeRows(root, (path) => query !== '' || !collapsed.has(path)),
    [root, query, collapsed],
  );

  const toggleFolder = (path: string) => setCollapsed(withToggled(collapsed, path));
  function select(row: TreeRow): void {
    // What looks like a path is the file's id, which is what onSelect expects; toTreeFile has put
    // it there. Folders have real paths and are only opened or closed.
    if ('file' in row) onSelect(row.file.path);
    else toggleFolder(row.folder.path);
  }

  // The filter button is pressed while a status or the unreviewed filter is on, and the footer
  // sets the visible files against the total, so users can tell that some are hidden. Choosing a
  // status first removes it from the list and then adds it, so it can't be in there twice.
  return (
    <aside
      id={id}
      aria-label={t('chat.files')}
      className={joinClassNames(
        'flex w-66 max-w-full shrink-0 flex-col border-ds-hairline-subtle-default border-s',
        isOver && 'absolute inset-y-0 end-0 z-10 bg-ds-neutral-subtle-default shadow-lg',
      )}
    >
      <div className="flex items-center gap-1 p-2">
        <SearchInput
          value={search}
          onChange={({ target }) => setSearch(target.value)}
          placeholder={t('layout.review-filter-files')}
          clearOnEscape
        />
        <DropdownMenu>
          <DropdownMenuTrigger asChild>
            <IconButton
              size="sm"
              label={t('layout.review-filter-status')}
              title={t('layout.review-filter-status')}
              aria-pressed={statuses.length > 0 || isUnreviewedOnly}
              className={PRESSED_CLASS}
            >
              <ListFilter aria-hidden />
            </IconButton>
          </DropdownMenuTrigger>
          <DropdownMenuContent align="end">
            {STATUS_NAMES.map((status) => (
              <DropdownMenuCheckboxItem
                key={status}
                checked={statuses.includes(status)}
                onCheckedChange={(isChosen) =>
                  setStatuses([
                    ...statuses.filter((one) => one !== status),
                    ...(isChosen ? [status] : []),
                  ])
                }
                onSelect={stayOpen}
                className={STATUSES[status].color}
              >
                {t(STATUSES[status].label)}
              </DropdownMenuCheckboxItem>
            ))}
            <DropdownMenuCheckboxItem
              checked={isUnreviewedOnly}
              onCheckedChange={setUnreviewedOnly}
              onSelect={stayOpen}
            >
              {t('layout.review-unreviewed')}
            </DropdownMenuCheckboxItem>
          </DropdownMenuContent>
        </DropdownMenu>
      </div>
      <div className="flex min-h-0 flex-1 flex-col px-2">
        {rows.length > 0 ? (
          <FileTree
            rows={rows}
            selectedKey={selectedId ? treeKey({ path: selectedId }) : null}
            onToggleFolder={toggleFolder}
            onSelect={select}
            marksOf={({ path }) => (
              <Marks
                status={byId.get(path)?.status ?? 'modified'}
                isReviewed={reviewedIds.has(path)}
                comments={commentCounts.get(path) ?? 0}
              />
            )}
          />
        ) : (
          <p className="px-2 py-4 text-ds-ink-muted-default text-ds-text-base">
            {t('layout.review-no-matches')}
          </p>
        )}
      </div>
      <footer className="border-ds-hairline-subtle-default border-t px-3 py-2 text-ds-ink-muted-default text-ds-text-meta">
        {t('layout.review-visible-files', { visible: visible.length, total: files.length })}
      </footer>
    </aside>
  );
}

/**
 * Preventing the default keeps the menu open after a choice, so several filters can be set in one
 * go.
 */
const stayOpen = (event: Event) => event.preventDefault();

/** The tree knows files by their path, which need not be theirs alone here. */
function toTreeFile({ id, path }: ReviewFile): PreviewFile {
  // Falls back to the whole path when there is no last segment, so that the row has a name to
  // show.
  const name = lastPathSegment(path) || path;
  // A file with the id `overlay:7:src/a.ts` gets that as its path and `src/a.ts` as its relative
  // path. Two entries with the same path thus stay apart in selection, review marks and comment
  // counts.
  return { name, path: id, relativePath: path, type: extensionOf(name) };
}

interface MarksProps {
  status: Status;
  isReviewed: boolean;
  comments: number;
}

/**
 * The status letter is always drawn and comes last, so the letters line up at the end of the rows
 * whatever other marks a file has.
 */
function Marks({ status, isReviewed, comments }: MarksProps) {
  const { t } = useTranslation();
  // A bare number says little to a screen reader, so the badge has this text as its label and
  // tooltip.
  const commentsLabel = t('folder.review-comment-count', { count: comments });
  return (
    <span className="ms-auto flex shrink-0 items-center gap-1.5">
      {comments > 0 && (
        <span
          role="img"
          aria-label={commentsLabel}
          title={commentsLabel}
          className="min-w-4 rounded-full bg-ds-neutral-muted-default px-1 text-center text-ds-text-meta"
        >
          {comments}
        </span>
      )}
      {isReviewed && (
        <CircleCheck
          role="img"
          aria-label={t('folder.reviewed')}
          className="size-3.5 text-ds-success-text"
        />
      )}
      <StatusLetter status={status} />
    </span>
  );
}
