/*
 * Describes regular files below a root and lists a whole tree of them, sorted by path. The walk
 * keeps its own stack of folders instead of recursing, and builds the entries of one folder at a
 * time. What can't be read is left out instead of failing the list.
 */
import { lstat, readdir } from 'node:fs/promises';
import { basename, join, relative, sep } from 'node:path';
import type { FileEntry } from '#bridge/records.ts';
import { mediaType } from './media-type.ts';

/** Tools fill these with thousands of files that no user looks for. */
const TOOL_FOLDERS = ['node_modules', '__pycache__', 'venv'];

/** Returns null for anything but a regular file, including links. */
export async function readFileEntry(path: string, root: string): Promise<FileEntry | null> {
  // Unlike stat, lstat describes a link itself and not its target, which is why links fail the
  // next check.
  const stats = await lstat(path).catch(() => null);
  if (!stats?.isFile()) return null;
  const name = basename(path);
  return {
    path,
    name,
    type: name.includes('.') ? name.slice(name.lastIndexOf('.') + 1).toLowerCase() : '',
    isFolder: false,
    relativePath: relative(root, path).split(sep).join('/'),
    size: stats.size,
    modifiedAt: stats.mtime.getTime(),
    mimeType: mediaType(path),
  };
}

/** Lists all files in a folder, except those that tools put there. */
export async function listFiles(root: string): Promise<FileEntry[]> {
  const files: FileEntry[] = [];
  const folders = [root];
  for (let folder = folders.pop(); folder !== undefined; folder = folders.pop()) {
    // A folder that can't be read counts as empty. This includes the root, so a missing root gives
    // an empty list.
    const content = await readdir(folder, { withFileTypes: true }).catch(() => []);
    const names: string[] = [];
    for (const entry of content) {
      if (entry.name.startsWith('.')) continue;
      // A link is neither a file nor a directory here, so the walk can't leave the root through
      // one or run in circles.
      if (entry.isFile()) names.push(entry.name);
      const isShown = entry.isDirectory() && !TOOL_FOLDERS.includes(entry.name);
      if (isShown) folders.push(join(folder, entry.name));
    }
    const found = await Promise.all(names.map((name) => readFileEntry(join(folder, name), root)));
    // A file may vanish after its folder was read; its entry is then null.
    for (const file of found) if (file) files.push(file);
  }
  return sortByPath(files);
}

export function sortByPath(files: FileEntry[]): FileEntry[] {
  // Sorts the given array in place. The order is by character code, not by language: "B.txt" comes
  // before "a.txt".
  return files.sort((a, b) => (a.path < b.path ? -1 : Number(a.path > b.path)));
}
