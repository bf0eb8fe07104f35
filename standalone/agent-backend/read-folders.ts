import { constants, lstat, lstatSync, readdir, readdirSync, type Stats } from 'node:fs';

/** Stands for the bytes of a name that aren't valid UTF-8. */
const DAMAGED = '\uFFFD';

export type FileStats = Pick<
  Stats,
  'mode' | 'size' | 'mtimeMs' | 'ctimeMs' | 'birthtimeMs' | 'blocks'
>;

/** A folder, file or link. */
export interface Entry {
  name: string;
  /** Null for a folder. */
  stats: FileStats | null;
}

/** What a folder contains, or the code of the error if that can't be read. */
export type FolderContent = Entry[] | string;

/** Never rejects. */
export type ReadFolders = (places: string[]) => Promise<FolderContent[]>;

/** The places end with a slash. */
export const readFolders: ReadFolders = (places) => Promise.all(places.map(readFolder));

/** With callbacks, Node.js does this several times as fast as with promises. */
function readFolder(place: string): Promise<FolderContent> {
  return new Promise((resolve) => {
    readdir(place, { withFileTypes: true }, (error, found) => {
      if (error) return resolve(error.code ?? error.message);
      const entries: Entry[] = [];
      let waiting = 1;
      const done = () => {
        waiting -= 1;
        if (waiting === 0) resolve(entries);
      };
      const damaged = new Set<string>();
      for (const entry of found) {
        const { name } = entry;
        if (entry.isDirectory()) entries.push({ name, stats: null });
        if (!entry.isFile() && !entry.isSymbolicLink()) continue;
        if (name.includes(DAMAGED)) {
          damaged.add(name);
          continue;
        }
        waiting += 1;
        lstat(place + name, (missing, stats) => {
          if (!missing) entries.push({ name, stats });
          done();
        });
      }
      if (damaged.size > 0) entries.push(...readDamaged(place, damaged));
      done();
    });
  });
}

/** Takes half the work, but keeps its thread waiting. */
export function readFolderAtOnce(place: string): FolderContent {
  const entries: Entry[] = [];
  const damaged = new Set<string>();
  try {
    for (const entry of readdirSync(place, { withFileTypes: true })) {
      const { name } = entry;
      if (entry.isDirectory()) entries.push({ name, stats: null });
      if (!entry.isFile() && !entry.isSymbolicLink()) continue;
      if (name.includes(DAMAGED)) damaged.add(name);
      else entries.push(...withStats(name, place + name));
    }
  } catch (error) {
    const { code, message } = error as NodeJS.ErrnoException;
    return code ?? message;
  }
  if (damaged.size > 0) entries.push(...readDamaged(place, damaged));
  return entries;
}

/** Only the bytes of their names lead to these files. */
function readDamaged(place: string, names: ReadonlySet<string>): Entry[] {
  try {
    return readdirSync(place, 'buffer').flatMap((bytes) => {
      const name = bytes.toString();
      return names.has(name) ? withStats(name, Buffer.concat([Buffer.from(place), bytes])) : [];
    });
  } catch {
    // The folder is being deleted.
    return [];
  }
}

/** Returns nothing if the file is gone. */
function withStats(name: string, path: string | Buffer): Entry[] {
  try {
    return [{ name, stats: lstatSync(path) }];
  } catch {
    return [];
  }
}

/** Returns null if there is no such file. Doesn't follow links. */
export function statsOf(path: string): Promise<Stats | null> {
  return new Promise((resolve) => lstat(path, (error, stats) => resolve(error ? null : stats)));
}

export function isLink({ mode }: FileStats): boolean {
  return (mode & constants.S_IFMT) === constants.S_IFLNK;
}
