/*
 * Draws the side panel with a folder's files: a search field above a tree, or a notice when there
 * are no rows. The flat list of files becomes a tree, the tree is filtered by the search, and what
 * remains is flattened into the rows to draw. The search text is this panel's own state, while the
 * selection and the open folders belong to the caller and change through callbacks.
 */
import { useDeferredValue, useMemo, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { PreviewFile } from '#page/foundation/tabs/preview-tabs.ts';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import { LoadFailure } from '#page/kit/components/load-failure.tsx';
import { RowHeader } from '#page/kit/components/row-header.tsx';
import { SearchInput } from '#page/kit/components/search-input.tsx';
import { SIDE_PANEL_WIDTH_CLASS } from '#page/kit/components/shell-layout.ts';
import { buildFileTree, filterFileTree, type TreeRow, treeRows } from './file-tree.ts';
import { FileTree, treeKey } from './file-tree-view.tsx';

interface Props {
  id: string;
  /** Null until the first listing is there. */
  files: readonly PreviewFile[] | null;
  /**
   * Matters while there is nothing to draw: it shows placeholder lines before the first listing,
   * or marks a retry as running.
   */
  isListing: boolean;
  /** Given when the files couldn't be listed. */
  onRetry?: () => void;
  selectedFile: PreviewFile | null;
  expandedFolders: ReadonlySet<string>;
  onToggleFolder: (path: string) => void;
  onSelectFile: (file: PreviewFile) => void;
}

export function FileTreeRail({ id, files, isListing, onRetry, selectedFile, ...tree }: Props) {
  const { t } = useTranslation();
  const [search, setSearch] = useState('');
  // Deferred, so that typing stays quick while the rows of a large folder follow a little later. A
  // search of spaces alone counts as none.
  const query = useDeferredValue(search).trim();
  // Kept apart from the filtering, so that a changed search doesn't build the tree again.
  const root = useMemo(() => buildFileTree(files ?? []), [files]);
  const { expandedFolders } = tree;
  const rows = useMemo(
    // A search shows everything that it found, and leaves the user's own choice for later.
    () => treeRows(filterFileTree(root, query), (path) => !!query || expandedFolders.has(path)),
    [root, query, expandedFolders],
  );

  function select(row: TreeRow): void {
    if ('file' in row) {
      tree.onSelectFile(row.file);
      return;
    }
    const { name, path } = row.folder;
    // A folder has no `PreviewFile` of its own, so one is made up. Its `isFolder` tells callers
    // what was chosen and gives `treeKey` the folder's key, which lets the row be marked as
    // selected.
    tree.onSelectFile({ name, path, relativePath: path, type: 'folder', isFolder: true });
    tree.onToggleFolder(path);
  }

  return (
    <aside
      id={id}
      aria-label={t('chat.files')}
      className={joinClassNames(
        SIDE_PANEL_WIDTH_CLASS,
        'flex max-w-2/5 shrink-0 flex-col border-ds-hairline-subtle-default border-s',
      )}
    >
      <RowHeader title={t('chat.files')} border={false} />
      <div className="px-2 pb-2">
        <SearchInput
          value={search}
          onChange={({ target }) => setSearch(target.value)}
          placeholder={t('chat.search')}
          ariaLabel={t('folder.search-files')}
          clearOnEscape
        />
      </div>
      <div className="flex min-h-0 flex-1 flex-col px-2 pb-2">
        {rows.length > 0 ? (
          <FileTree
            rows={rows}
            selectedKey={selectedFile && treeKey(selectedFile)}
            onToggleFolder={tree.onToggleFolder}
            onSelect={select}
          />
        ) : onRetry && !files?.length ? (
          <LoadFailure text={t('setting.load-failed')} isRetrying={isListing} onRetry={onRetry} />
        ) : isListing && !files ? (
          <PlaceholderLines count={7} label={t('folder.loading-files')} />
        ) : (
          <p className="px-2 py-4 text-ds-ink-muted-default text-ds-text-base">
            {t(query ? 'folder.no-search-results' : 'folder.no-files')}
          </p>
        )}
      </div>
    </aside>
  );
}

/** Stands for lines of text that are on their way. */
export function PlaceholderLines({ count, label }: { count: number; label: string }) {
  // The widths vary without being random, so they stay the same from render to render: 90, 73, 56
  // and 79 percent for the first four lines, and never below 51.
  return (
    <div role="status" aria-label={label} className="flex w-full flex-col gap-3 p-2">
      {Array.from({ length: count }, (_, line) => (
        <span
          // biome-ignore lint/suspicious/noArrayIndexKey: lines never move.
          key={line}
          className="h-4 animate-pulse rounded-[6px] bg-ds-neutral-muted-default motion-reduce:animate-none"
          style={{ width: `${90 - ((line * 17) % 40)}%` }}
        />
      ))}
    </div>
  );
}
