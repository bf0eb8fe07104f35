import type { PreviewFile } from '#page/foundation/tabs/preview-tabs.ts';
import { matchesSearch } from '#page/foundation/texts/matches-search.ts';
import { fileTreePath } from './file-identity.ts';

export interface FolderNode {
  name: string;
  /** From the top of the tree; empty for the root. */
  path: string;
  folders: FolderNode[];
  files: PreviewFile[];
}

export type TreeRow = { level: number } & (
  | { folder: FolderNode; isExpanded: boolean }
  | { file: PreviewFile }
);

const { compare } = new Intl.Collator();

export function buildFileTree(files: readonly PreviewFile[]): FolderNode {
  const root: FolderNode = { name: '', path: '', folders: [], files: [] };
  const folders = new Map([['', root]]);
  const folderAt = (path: string): FolderNode => {
    const known = folders.get(path);
    if (known) return known;
    const cut = path.lastIndexOf('/');
    const folder: FolderNode = { name: path.slice(cut + 1), path, folders: [], files: [] };
    folders.set(path, folder);
    folderAt(path.slice(0, Math.max(cut, 0))).folders.push(folder);
    return folder;
  };

  for (const file of files) {
    const segments = fileTreePath(file).split('/').filter(Boolean);
    if (segments.length > 0) folderAt(segments.slice(0, -1).join('/')).files.push(file);
  }
  for (const folder of folders.values()) {
    folder.folders.sort((one, other) => compare(one.name, other.name));
    folder.files.sort((one, other) => compare(one.name, other.name));
  }
  return root;
}

/** Keeps the files whose name or place contains the text, and everything in folders named so. */
export function filterFileTree(folder: FolderNode, query: string): FolderNode {
  if (!query.trim()) return folder;
  const matches = (path: string) => matchesSearch(query, path);
  const folders = folder.folders.flatMap((inner) => {
    if (matches(inner.path)) return inner;
    const kept = filterFileTree(inner, query);
    return kept.folders.length + kept.files.length > 0 ? kept : [];
  });
  return { ...folder, folders, files: folder.files.filter((file) => matches(fileTreePath(file))) };
}

/** The rows to draw, from top to bottom: folders before files. */
export function treeRows(
  { folders, files }: FolderNode,
  isExpanded: (path: string) => boolean,
  level = 1,
): TreeRow[] {
  const rows: TreeRow[] = [];
  const add = (folder: FolderNode) => {
    const isOpen = isExpanded(folder.path);
    rows.push({ level, folder, isExpanded: isOpen });
    if (isOpen) for (const row of treeRows(folder, isExpanded, level + 1)) rows.push(row);
  };
  folders.forEach(add);
  for (const file of files) rows.push({ level, file });
  return rows;
}

/** Adds the path if it isn't in the set, and removes it otherwise. */
export function withToggled(paths: ReadonlySet<string>, path: string): ReadonlySet<string> {
  const toggled = new Set(paths);
  if (!toggled.delete(path)) toggled.add(path);
  return toggled;
}

/** The folders on the way to a path, outermost first. */
export function ancestorFolderPaths(path: string): string[] {
  const segments = path.split('/').filter(Boolean);
  return segments.slice(0, -1).map((_, index) => segments.slice(0, index + 1).join('/'));
}
