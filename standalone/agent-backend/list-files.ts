import {
  type Entry,
  type FileStats,
  type FolderContent,
  isLink,
  type ReadFolders,
  readFolders,
} from './read-folders.ts';

const MOST_OF_USERS = 10_000;
/** Installed packages. Like hidden files, they aren't the user's own work. */
export const NOT_THE_USERS = new Set(['node_modules', '__pycache__', 'venv']);
/** Folders are read in groups of this size, and so many groups at once. */
const GROUP_SIZE = 50;
const GROUPS_AT_ONCE = 8;

interface Wanted<File> {
  /** Once there are this many, no more folders are opened. */
  most: number;
  /**
   * Chooses from what a folder contains. The folder's path is empty, or ends with a slash. Null
   * leaves it unlisted.
   */
  choose(entries: Entry[], parent: string): Entry[] | null;
  /** Returns what is kept of a file: thousands of `Stats` would take much memory and time. */
  describe(path: string, stats: FileStats): File;
  /** For a faster way than the usual one. */
  read?: ReadFolders;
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
  { most, choose, describe, read = readFolders }: Wanted<File>,
): Promise<Listing<File>> {
  const files = new Map<string, File>();
  const unlisted = new Set<string>();
  const folders = [''];
  const groups: { parents: string[]; reading: Promise<FolderContent[]> }[] = [];
  const add = (parent: string, content: FolderContent) => {
    const chosen = typeof content === 'string' ? null : choose(content, parent);
    // A running program may delete its folders in the meantime.
    if (!chosen && content !== 'ENOENT') unlisted.add(parent);
    for (const { name, stats } of chosen ?? []) {
      const path = parent + name;
      if (stats) files.set(path, describe(path, stats));
      else folders.push(`${path}/`);
    }
  };
  while (files.size < most || folders.length + groups.length === 0) {
    while (folders.length > 0 && groups.length < GROUPS_AT_ONCE) {
      const parents = folders.splice(0, GROUP_SIZE);
      groups.push({ parents, reading: read(parents.map((parent) => `${folder}/${parent}`)) });
    }
    // In their order, so that a list that is cut has the same files each time.
    const next = groups.shift();
    if (!next) return { files, isCut: false, unopened: [], unlisted };
    const contents = await next.reading;
    for (const [at, parent] of next.parents.entries()) add(parent, contents[at] ?? []);
  }
  const unopened = [...groups.flatMap(({ parents }) => parents), ...folders];
  return { files, isCut: true, unopened, unlisted };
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
        ({ name, stats }) =>
          !name.startsWith('.') && !NOT_THE_USERS.has(name) && !(stats && isLink(stats)),
      ),
    describe: (_, { size, mtimeMs }) => ({ size, modifiedAt: mtimeMs }),
  });
}
