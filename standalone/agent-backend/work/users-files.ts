import type { Dirent } from 'node:fs';
import { readdir, stat } from 'node:fs/promises';
import { join } from 'node:path';

const MOST_FILES = 10_000;
/** Installed packages. Like hidden files, they aren't the user's own work. */
export const NOT_THE_USERS = new Set(['node_modules', '__pycache__', 'venv']);

/** The size and time of each of the user's files in a folder, by path. */
export type FolderState = Map<string, { size: number; modifiedAt: number }>;

export async function readFolder(folder: string, mostFiles = MOST_FILES): Promise<FolderState> {
  const state: FolderState = new Map();
  // Files near the top come first, so that a large folder can't crowd them out.
  const folders = [folder];
  for (const next of folders) {
    if (state.size >= mostFiles) break;
    const entries: Dirent[] = await readdir(next, { withFileTypes: true }).catch(() => []);
    const files: string[] = [];
    for (const entry of entries) {
      if (entry.name.startsWith('.') || NOT_THE_USERS.has(entry.name)) continue;
      const path = join(next, entry.name);
      if (entry.isDirectory()) folders.push(path);
      if (entry.isFile()) files.push(path);
    }
    const found = await Promise.all(
      // A running program may delete its files in the meantime.
      files.map(async (path) => ({ path, stats: await stat(path).catch(() => null) })),
    );
    for (const { path, stats } of found) {
      if (stats) state.set(path, { size: stats.size, modifiedAt: stats.mtimeMs });
    }
  }
  return state;
}
