import { randomUUID } from 'node:crypto';
import {
  closeSync,
  constants,
  lstatSync,
  openSync,
  readFile,
  readlinkSync,
  readSync,
  rmSync,
  statSync,
  writeSync,
} from 'node:fs';
import { readdir } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { setImmediate } from 'node:timers/promises';
import { findUtf16 } from '#api/decode-text.ts';
import { inParallel } from '#api/in-parallel.ts';
import {
  isReviewImagePath,
  REVIEW_IMAGE_LIMIT_BYTES,
  REVIEW_TEXT_LIMIT_BYTES,
} from '#api/reviewed-files.ts';
import { createTurns } from '#api/turns.ts';
import { isInside } from '#disk/inside.ts';
import { listFiles, NOT_THE_USERS } from '../list-files.ts';
import { type FileStats, isLink, type ReadFolders, statsOf } from '../read-folders.ts';
import { digestOf } from './run-copies.ts';

/** Beyond this, each look would take too long. */
const MOST_FILES = 50_000;
/** From this many on, each look takes noticeable time. */
const MANY_FILES = 2000;
/** The insides of repositories, and what tools and systems leave behind. */
const SKIPPED = new Set([...NOT_THE_USERS, '.venv', '.git', '.DS_Store', 'Thumbs.db']);
/** Tools mark folders with it whose files they can create again. */
const CACHE_MARK = 'CACHEDIR.TAG';
/** Where programs keep their data in a user's home folder. They change it all the time. */
const DATA_FOLDER = /^(\.[^/]*|Library|AppData)$/;
/** For all copies together. */
const MOST_BYTES = 500_000_000;
/**
 * Most files are this small. Reading one takes less time than handing it to another thread, which
 * would make a folder of thousands several times as slow.
 */
const SMALL_BYTES = 64 * 1024;
/** How long small files are read before others may work. */
const TURN_MS = 5;
/** Only pictures are larger than texts. Many of them would need much memory. */
const AT_ONCE = { small: 1, texts: 32, pictures: 4 };
/** As much as Git looks at to decide whether a file is text. */
const LOOKED_AT = 8000;

export interface FileState {
  size: number;
  modifiedAt: number;
  createdAt: number;
  /** Includes changes that keep the other times, such as renaming. */
  changedAt: number;
  isLink: boolean;
  /** Its content is in a cloud, and comes when somebody reads it. */
  isAway: boolean;
  /** Null until the file has been read, and if it is too large for that. */
  digest: string | null;
  isText: boolean;
  /** Where the copy begins. Null if there is none. */
  place: number | null;
  /** The run that has written exactly this file. */
  writer?: string;
}

/** A folder's files at one moment, by path. */
export interface FolderState {
  files: ReadonlyMap<string, FileState>;
  /** There are more files than these. */
  isCut: boolean;
  /** The paths of the folders with a Git repository of their own. The folder itself is an empty one. */
  repositories: readonly string[];
  /** The folder isn't there. These are the files that it had. */
  isMissing?: boolean;
}

/**
 * Keeps copies of a folder's texts and pictures, so that it is known what they were before somebody
 * changes them. Copies only what has changed since the last look.
 */
export class FolderCopies {
  private state: FolderState = { files: new Map(), isCut: false, repositories: [] };
  private size = 0;
  private copying: Promise<unknown> = Promise.resolve();
  private readonly inTurn = createTurns();
  /** The open file that contains them. */
  private copies: number | null = null;
  private readonly disk;
  /** Leads to the folder even if somebody renames it. */
  private inode;

  /** `place` is the folder for the copies. `readMany` is a fast way to read thousands of folders. */
  constructor(
    private readonly folder: string,
    private readonly place: string,
    private readonly readMany?: ReadFolders,
  ) {
    const { dev, ino } = statSync(folder);
    this.disk = dev;
    this.inode = ino;
  }

  /** Whether old copies may soon leave no room for new ones. */
  get isFilling(): boolean {
    return this.size > MOST_BYTES / 2;
  }

  /** Whether it takes noticeable time to look at all files. */
  get isLarge(): boolean {
    return this.state.files.size > MANY_FILES;
  }

  /** Resolves when all files that were seen are copied. */
  get copied(): Promise<unknown> {
    return this.copying;
  }

  /**
   * Looks at all files, or only at this one, which the run `writer` may have written. `read` resolves
   * when those that have changed are copied.
   */
  look(only?: string, writer?: string): Promise<{ state: FolderState; read: Promise<unknown> }> {
    return this.inTurn(async () => {
      const folder = await statsOf(this.folder);
      // It may have been renamed, or its disk is gone and has left an empty one.
      if (folder?.dev !== this.disk) {
        return { state: { ...this.state, isMissing: !folder }, read: this.copying };
      }
      this.inode = folder.ino;
      const { files: known, isCut, repositories } = this.state;
      const changed: [string, FileState][] = [];
      const update = (path: string, stats: FileStats): FileState => {
        const before = known.get(path);
        const isKnown = before !== undefined && isUnchanged(before, stats);
        const now = isKnown ? before : stateOf(stats);
        if (!isKnown && path === only) now.writer = writer;
        // Reading all that lies in a cloud would download it.
        const isWanted = path === only ? now.digest === null : !isKnown && !now.isAway;
        if (isWanted) changed.push([path, now]);
        return now;
      };
      if (only === undefined) {
        this.state = await this.list(update);
      } else {
        const files = new Map(known);
        const stats = await statsOf(join(this.folder, only));
        if (stats?.isFile()) files.set(only, update(only, stats));
        else files.delete(only);
        this.state = { files, isCut, repositories };
      }
      const read = this.copy(changed);
      this.copying = Promise.all([this.copying, read]);
      return { state: this.state, read };
    });
  }

  /** Returns null if the file has no copy and isn't the same any more. */
  async read(path: string, state: FileState): Promise<Buffer | null> {
    if (state.place === null || this.copies === null) return this.readFile(path, state);
    const bytes = Buffer.alloc(state.size);
    readSync(this.copies, bytes, 0, bytes.length, state.place);
    return bytes;
  }

  /** Whether the missing folder is gone with its files. */
  async isDeleted(): Promise<boolean> {
    const parent = dirname(this.folder);
    const names = await readdir(parent).catch(() => []);
    const places = [parent, ...names.map((name) => join(parent, name))];
    const [place, ...entries] = await Promise.all(places.map(statsOf));
    if (place?.dev !== this.disk) return false;
    return !entries.some((entry) => entry?.ino === this.inode && entry.dev === this.disk);
  }

  /** Files may still be copied: they must not end up in whatever file the system opens next. */
  close(): void {
    if (this.copies !== null) closeSync(this.copies);
    this.copies = null;
    this.size = Number.POSITIVE_INFINITY;
  }

  private async list(
    describe: (path: string, stats: FileStats) => FileState,
  ): Promise<FolderState> {
    // The user's home folder is the one that also contains the copies.
    const isHome = isInside(this.folder, this.place);
    const repositories: string[] = [];
    const { files, isCut, unlisted } = await listFiles(this.folder, {
      most: MOST_FILES,
      choose(entries, parent) {
        if (parent && entries.some(({ name }) => name === CACHE_MARK)) return null;
        if (entries.some(({ name }) => name === '.git')) repositories.push(parent);
        return entries.filter(
          ({ name }) => !SKIPPED.has(name) && !(isHome && !parent && DATA_FOLDER.test(name)),
        );
      },
      describe,
      read: this.isLarge ? this.readMany : undefined,
    });
    // What can't be seen any more isn't deleted.
    for (const [path, state] of unlisted.size > 0 ? this.state.files : []) {
      if (!files.has(path) && isBelow(path, unlisted)) files.set(path, state);
    }
    return { files, isCut, repositories };
  }

  /** Begins with the smallest, because there may not be room for all. */
  private async copy(files: [string, FileState][]): Promise<void> {
    files.sort(([, one], [, other]) => one.size - other.size);
    const countUpTo = (limit: number) => files.findLastIndex(([, { size }]) => size <= limit) + 1;
    const [small, texts] = [countUpTo(SMALL_BYTES), countUpTo(REVIEW_TEXT_LIMIT_BYTES)];
    await this.copyAll(files.slice(0, small), AT_ONCE.small);
    await this.copyAll(files.slice(small, texts), AT_ONCE.texts);
    await this.copyAll(files.slice(texts), AT_ONCE.pictures);
  }

  private async copyAll(files: [string, FileState][], atOnce: number): Promise<void> {
    let turn = performance.now();
    await inParallel(files, atOnce, async ([path, state]) => {
      if (performance.now() - turn > TURN_MS) {
        await setImmediate();
        turn = performance.now();
      }
      const bytes = await this.readFile(path, state);
      if (!bytes) return;
      const isText = isTextIn(bytes);
      const place = isText || isReviewImagePath(path) ? this.keep(bytes) : null;
      Object.assign(state, { digest: digestOf(bytes), isText, place });
    });
  }

  /** Returns null if there is no room, for example because the disk is full. */
  private keep(bytes: Buffer): number | null {
    const place = this.size;
    if (place + bytes.length > MOST_BYTES) return null;
    try {
      this.copies ??= this.open();
      writeSync(this.copies, bytes, 0, bytes.length, place);
    } catch {
      return null;
    }
    this.size += bytes.length;
    return place;
  }

  private open(): number {
    const path = join(this.place, randomUUID());
    const copies = openSync(path, 'wx+', 0o600);
    // The file stays usable, and takes no more room once this program has ended in whatever way.
    rmSync(path);
    return copies;
  }

  /** Returns null if the file is too large to be shown, or isn't the same any more. */
  private async readFile(path: string, state: FileState): Promise<Buffer | null> {
    const limit = isReviewImagePath(path) ? REVIEW_IMAGE_LIMIT_BYTES : REVIEW_TEXT_LIMIT_BYTES;
    if (state.size > limit) return null;
    const place = join(this.folder, path);
    if (state.size <= SMALL_BYTES && !state.isAway) return readSmallFile(place, state);
    const bytes = await new Promise<Buffer | null>((resolve) => {
      readFile(place, (error, found) => resolve(error ? null : found));
    });
    const stats = await statsOf(place);
    return stats && isUnchanged(state, stats) ? bytes : null;
  }
}

export function isTextIn(bytes: Buffer): boolean {
  return findUtf16(bytes) !== null || !bytes.subarray(0, LOOKED_AT).includes(0);
}

/** Returns null if the file isn't the same any more. */
function readSmallFile(path: string, state: FileState): Buffer | null {
  try {
    const bytes = state.isLink ? readlinkSync(path, 'buffer') : readBytes(path, state.size);
    return isUnchanged(state, lstatSync(path)) ? bytes : null;
  } catch {
    return null;
  }
}

function readBytes(path: string, size: number): Buffer {
  // Somebody may have put a pipe in its place, which would otherwise be waited for.
  const file = openSync(path, constants.O_RDONLY | (constants.O_NONBLOCK ?? 0));
  try {
    const bytes = Buffer.allocUnsafe(size);
    return bytes.subarray(0, readSync(file, bytes, 0, size, 0));
  } finally {
    closeSync(file);
  }
}

function isBelow(path: string, folders: ReadonlySet<string>): boolean {
  for (let end = path.lastIndexOf('/'); end > 0; end = path.lastIndexOf('/', end - 1)) {
    if (folders.has(path.slice(0, end + 1))) return true;
  }
  return folders.has('');
}

function stateOf(stats: FileStats): FileState {
  return {
    size: stats.size,
    modifiedAt: stats.mtimeMs,
    createdAt: stats.birthtimeMs,
    changedAt: stats.ctimeMs,
    isLink: isLink(stats),
    isAway: isAway(stats),
    digest: null,
    isText: false,
    place: null,
  };
}

/** iCloud and OneDrive remove files from the disk that nobody has used for long. */
function isAway(stats: FileStats): boolean {
  // Windows keeps shorter ones where they take no blocks.
  const least = { darwin: 1, win32: 4096 }[process.platform as string];
  return least !== undefined && !isLink(stats) && stats.blocks === 0 && stats.size >= least;
}

/** Some programs keep a file's size and time when they change it. */
function isUnchanged(state: FileState, { size, mtimeMs, ctimeMs }: FileStats): boolean {
  return state.size === size && state.modifiedAt === mtimeMs && state.changedAt === ctimeMs;
}
