import { type Dirent, lstat, lstatSync, readdir, readdirSync, type Stats } from 'node:fs';

const FOLDERS_AT_ONCE = 100;
const MOST_OF_USERS = 10_000;
/** Installed packages. Like hidden files, they aren't the user's own work. */
export const NOT_THE_USERS = new Set(['node_modules', '__pycache__', 'venv']);
/** Stands for the bytes of a name that aren't valid UTF-8. */
const DAMAGED = '\uFFFD';

interface Wanted<File> {
  /** Once there are this many, no more folders are opened. */
  most: number;
  /**
   * Chooses from what a folder contains. The folder's path is empty, or ends with a slash. Null
   * leaves it unlisted.
   */
  choose(entries: Dirent[], parent: string): Dirent[] | null;
  /** Returns what is kept of a file: thousands of `Stats` would take much memory and time. */
  describe(path: string, stats: Stats): File;
}

interface Listing<File> {
  /** By path, with slashes. Those near the top come first. */
  files: Map<string, File>;
  /** There are more files than these. */
  isCut: boolean;
  /** The paths of the folders that weren't opened any more. They end with a slash. */
  unopened: string[];
  /**
   * The paths of folders whose files are unknown, for example because they can't be read. They end
   * with a slash. The listed folder's own is empty.
   */
  unlisted: Set<string>;
}

/** Lists a folder's files and links. */
export async function listFiles<File>(
  folder: string,
  wanted: Wanted<File>,
): Promise<Listing<File>> {
  const listing: Listing<File> = {
    files: new Map(),
    isCut: false,
    unopened: [],
    unlisted: new Set(),
  };
  const folders = [''];
  while (folders.length > 0) {
    if (listing.files.size >= wanted.most) return { ...listing, isCut: true, unopened: folders };
    const next = folders.splice(0, FOLDERS_AT_ONCE);
    await Promise.all(
      next.map((parent) => listFolder(`${folder}/${parent}`, parent, { wanted, listing, folders })),
    );
  }
  return listing;
}

/** Lists the user's own files in a folder with their sizes and times. */
export function listUsersFiles(
  folder: string,
  most = MOST_OF_USERS,
): Promise<Listing<{ size: number; modifiedAt: number }>> {
  return listFiles(folder, {
    most,
    choose: (entries) =>
      entries.filter(
        (entry) =>
          !entry.name.startsWith('.') && !NOT_THE_USERS.has(entry.name) && !entry.isSymbolicLink(),
      ),
    describe: (_, { size, mtimeMs }) => ({ size, modifiedAt: mtimeMs }),
  });
}

/** With callbacks, Node.js does this several times as fast as with promises. */
function listFolder<File>(
  place: string,
  parent: string,
  { wanted, listing, folders }: { wanted: Wanted<File>; listing: Listing<File>; folders: string[] },
): Promise<void> {
  const { files, unlisted } = listing;
  const add = (name: string, stats: Stats) => {
    files.set(parent + name, wanted.describe(parent + name, stats));
  };
  return new Promise((resolve) => {
    readdir(place, { withFileTypes: true }, (error, entries) => {
      const chosen = error ? null : wanted.choose(entries, parent);
      if (!chosen) {
        // A running program may delete its folders in the meantime.
        if (error?.code !== 'ENOENT') unlisted.add(parent);
        return resolve();
      }
      let waiting = 1;
      const done = () => {
        waiting -= 1;
        if (waiting === 0) resolve();
      };
      const damaged = new Set<string>();
      for (const entry of chosen) {
        const { name } = entry;
        if (entry.isDirectory()) folders.push(`${parent}${name}/`);
        if (!entry.isFile() && !entry.isSymbolicLink()) continue;
        if (name.includes(DAMAGED)) {
          damaged.add(name);
          continue;
        }
        waiting += 1;
        lstat(place + name, (missing, stats) => {
          if (!missing) add(name, stats);
          done();
        });
      }
      if (damaged.size > 0) findDamaged(place, damaged, add);
      done();
    });
  });
}

/** Only the bytes of their names lead to these files. */
function findDamaged(
  place: string,
  names: ReadonlySet<string>,
  add: (name: string, stats: Stats) => void,
): void {
  try {
    for (const bytes of readdirSync(place, 'buffer')) {
      const name = bytes.toString();
      if (names.has(name)) add(name, lstatSync(Buffer.concat([Buffer.from(place), bytes])));
    }
  } catch {
    // They are being deleted.
  }
}

/** Returns null if there is no such file. Doesn't follow links. */
export function statsOf(path: string): Promise<Stats | null> {
  return new Promise((resolve) => lstat(path, (error, stats) => resolve(error ? null : stats)));
}
