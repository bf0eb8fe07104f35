import { lstat, readdir, type Stats } from 'node:fs';
import { join } from 'node:path';
import { NOT_THE_USERS } from '../work/users-files.ts';

/** Beyond this, each listing would take noticeable time. */
const MOST_FILES = 50_000;
const FOLDERS_AT_ONCE = 100;
/** The insides of repositories, and what tools and systems leave behind. */
const SKIPPED = new Set([...NOT_THE_USERS, '.venv', '.git', '.DS_Store', 'Thumbs.db']);
/** Tools mark folders with it whose files they can create again. */
const CACHE_MARK = 'CACHEDIR.TAG';

/** Where programs keep their data in a user's home folder. */
const DATA_FOLDER = /^(\.[^/]*|Library|AppData)$/;

interface Listing<File> {
  /** By path, with slashes. */
  files: Map<string, File>;
  /** There are more files than these. */
  isCut: boolean;
}

/**
 * Lists a folder's files and links. Those near the top come first. Without the data of programs in a
 * home folder, because these change it all the time. `describe` returns what is kept of each file:
 * thousands of `Stats` would take much memory and time.
 */
export async function listFiles<File>(
  folder: string,
  isHome: boolean,
  describe: (path: string, stats: Stats) => File,
): Promise<Listing<File>> {
  const files: Listing<File>['files'] = new Map();
  const folders = [''];
  const add = (path: string, stats: Stats) => files.set(path, describe(path, stats));
  while (folders.length > 0) {
    if (files.size >= MOST_FILES) return { files, isCut: true };
    const next = folders.splice(0, FOLDERS_AT_ONCE);
    await Promise.all(next.map((parent) => listFolder(folder, parent, { add, folders, isHome })));
  }
  return { files, isCut: false };
}

/** With callbacks, Node.js does this several times as fast as with promises. */
function listFolder(
  root: string,
  parent: string,
  found: { add(path: string, stats: Stats): void; folders: string[]; isHome: boolean },
): Promise<void> {
  return new Promise((resolve) => {
    readdir(join(root, parent), { withFileTypes: true }, (error, entries) => {
      // A running program may delete its files in the meantime.
      if (error || (parent && entries.some(({ name }) => name === CACHE_MARK))) return resolve();
      let waiting = 1;
      const done = () => {
        waiting -= 1;
        if (waiting === 0) resolve();
      };
      for (const entry of entries) {
        if (SKIPPED.has(entry.name)) continue;
        const path = parent + entry.name;
        const isData = found.isHome && DATA_FOLDER.test(path);
        if (entry.isDirectory() && !isData) found.folders.push(`${path}/`);
        if (!entry.isFile() && !entry.isSymbolicLink()) continue;
        waiting += 1;
        lstat(`${root}/${path}`, (missing, stats) => {
          if (!missing) found.add(path, stats);
          done();
        });
      }
      done();
    });
  });
}

/** Returns null if there is no such file. Doesn't follow links. */
export function statsOf(path: string): Promise<Stats | null> {
  return new Promise((resolve) => lstat(path, (error, stats) => resolve(error ? null : stats)));
}
