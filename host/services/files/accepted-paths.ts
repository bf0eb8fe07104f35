import { constants } from 'node:fs';
import { type FileHandle, open, realpath, stat } from 'node:fs/promises';
import { basename, dirname, isAbsolute, join } from 'node:path';
import { isInside, isOnForeignShare } from '#disk/inside.ts';
import { spelledAsThere } from '#disk/spelled-as-there.ts';
import { ToldError } from '#host/texts/index.ts';
import type { GrantedPaths } from './granted-paths.ts';

/**
 * Why a path may be used: it is in a folder that the page declared (`roots`) or in the
 * application's own (`app`), the user handed over exactly this path (`granted`), or the host itself
 * told the page about it (`listed`).
 */
type Acceptance = 'roots' | 'app' | 'granted' | 'listed';

const READABLE: readonly Acceptance[] = ['roots', 'app', 'granted', 'listed'];

const MAXIMUM_ROOTS = 4;
/** A file may be replaced at any moment, but hardly this many times in a row. */
const OPENING_ATTEMPTS = 3;
/** Errors that only mean that there is no such file. */
const MISSING = ['ENOENT', 'ENOTDIR', 'ELOOP', 'ENAMETOOLONG', 'ERR_INVALID_ARG_VALUE'];

const REFUSALS = {
  missing: 'fileMissing',
  outside: 'fileOutside',
  'no-file': 'previewNoFile',
} as const;

export class RefusedPath extends ToldError {
  constructor(readonly reason: keyof typeof REFUSALS) {
    super(REFUSALS[reason]);
  }
}

/** The caller must close `handle`. */
export interface AcceptedFile {
  path: string;
  handle: FileHandle;
  size: number;
  modifiedAt: number;
}

interface AcceptedPathsOptions {
  appFolder: string;
  granted?: GrantedPaths;
}

export type AcceptedPaths = ReturnType<typeof createAcceptedPaths>;

/**
 * Decides which files the page may access. Checks real paths, with links resolved, and uses only
 * those afterwards.
 */
export function createAcceptedPaths({ appFolder, granted = new Set() }: AcceptedPathsOptions) {
  let roots: string[] = [];
  let declarations = 0;
  const listed = new Set<string>();

  async function accepts(path: string, by: readonly Acceptance[]): Promise<boolean> {
    if (by.includes('roots') && roots.some((root) => isInside(root, path))) return true;
    if (by.includes('granted') && granted.has(path)) return true;
    if (by.includes('listed') && listed.has(path)) return true;
    if (!by.includes('app')) return false;
    const app = await realpath(appFolder).catch(() => null);
    return app !== null && isInside(app, path);
  }

  /** Returns the real path if it may be used. Looks for a relative path under each root. */
  async function find(path: string, by: readonly Acceptance[]): Promise<string> {
    const places = isAbsolute(path) ? [path] : roots.map((root) => join(root, path));
    let isMissing = places.length > 0;
    for (const place of places) {
      if (isOnForeignShare(place, [...roots, ...granted, appFolder])) {
        isMissing = false;
        continue;
      }
      const found = await findRealPath(spelledAsThere(place));
      if (found === null) continue;
      if (await accepts(found, by)) return found;
      isMissing = false;
    }
    throw new RefusedPath(isMissing ? 'missing' : 'outside');
  }

  return {
    find,

    /** Like `find`, but for a deleted file it checks the place where the file was. */
    async findPlace(path: string, by: readonly Acceptance[]): Promise<string> {
      try {
        return await find(path, by);
      } catch (error) {
        const isGone = error instanceof RefusedPath && error.reason === 'missing';
        const folder = isGone ? await findRealPath(dirname(path)) : null;
        if (folder === null) throw error;
        const place = join(folder, basename(path));
        if (await accepts(place, by)) return place;
        throw new RefusedPath('outside');
      }
    },

    async open(path: string, by = READABLE): Promise<AcceptedFile> {
      for (let attempt = 1; attempt <= OPENING_ATTEMPTS; attempt += 1) {
        const file = await openExactly(await find(path, by));
        if (file) return file;
      }
      throw new RefusedPath('outside');
    },

    /** Replaces the roots and returns their number. */
    async declareRoots(paths: unknown): Promise<number> {
      const declaration = ++declarations;
      const isList = Array.isArray(paths) && paths.every((path) => typeof path === 'string');
      if (!isList || paths.length > MAXIMUM_ROOTS) {
        throw new Error('Invalid local file preview roots');
      }
      if (!paths.every((path) => isAbsolute(path))) {
        throw new Error('Local file preview roots must be absolute paths');
      }
      const folders = await Promise.all(paths.map(findRealFolder));
      const found = folders.filter((folder) => folder !== null);
      if (found.length < folders.length) {
        throw new Error('Local file preview roots must be directories');
      }
      // A later declaration may have finished first.
      if (declaration === declarations) roots = found;
      return found.length;
    },

    /**
     * Accepts a file or a folder, but not the folder's contents. Returns its real path, and fails
     * when it doesn't exist.
     */
    async grant(path: string): Promise<string> {
      const place = await realpath(path);
      await granted.add(place);
      return place;
    },

    /** Accepts files that the host tells the page about. Takes real paths. */
    list(paths: Iterable<string>): void {
      for (const path of paths) listed.add(path);
    },
  };
}

/** Returns null when the path has been replaced in the meantime. */
async function openExactly(path: string): Promise<AcceptedFile | null> {
  if (!(await stat(path)).isFile()) throw new RefusedPath('no-file');
  // Without `O_NONBLOCK`, opening a named pipe would wait forever.
  const handle = await open(path, constants.O_RDONLY | (constants.O_NONBLOCK ?? 0));
  let isExact = false;
  try {
    const file = await handle.stat();
    // A folder in the path may have been replaced by a link since the check.
    if ((await findRealPath(path)) !== path) return null;
    const { dev, ino } = await stat(path);
    isExact = file.isFile() && file.dev === dev && file.ino === ino;
    if (!isExact) return null;
    return { path, handle, size: file.size, modifiedAt: file.mtime.getTime() };
  } finally {
    if (!isExact) await handle.close();
  }
}

/** Returns null when there is no such file, and throws when it can't be accessed. */
async function findRealPath(path: string): Promise<string | null> {
  try {
    return await realpath(path);
  } catch (error) {
    if (MISSING.includes((error as NodeJS.ErrnoException).code ?? '')) return null;
    throw error;
  }
}

async function findRealFolder(path: string): Promise<string | null> {
  try {
    const found = await realpath(path);
    return (await stat(found)).isDirectory() ? found : null;
  } catch {
    return null;
  }
}
