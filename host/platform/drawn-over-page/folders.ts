/*
 * Lists folders, makes them and finds out what a save would overwrite. Names go through
 * `checkedName` before they are joined to a folder, and the file system's error codes become a
 * `DesktopError` with a readable text. Nothing is kept between calls, so an answer holds only for
 * the moment it was given.
 */
import { mkdir, readdir, stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import { basename, dirname, join, resolve } from 'node:path';
import { fill, texts } from '#host/texts/index.ts';
import { DesktopError } from '../desktop-error.ts';
import type { FolderListing, SaveTarget } from './contract.ts';
import { leadsToFolder, listPlaces } from './places.ts';

/** Lists folders first and leaves out hidden entries. Defaults to the home folder. */
export async function listFolder(wanted = '~', acceptsFile = false): Promise<FolderListing> {
  // "~" alone or before a slash stands for the home folder, while "~a" stays an ordinary name. A
  // relative path starts from the home folder too, not from the process's working directory.
  const given = resolve(homedir(), wanted.replace(/^~(?=$|[/\\])/, homedir()));
  // The path of a file lists the folder around it. A missing path counts as no file here, and
  // `readEntries` then reports why it can't be opened.
  const file = acceptsFile && (await isFile(given)) ? given : undefined;
  const path = file ? dirname(file) : given;
  const [entries, places] = await Promise.all([readEntries(path), listPlaces()]);
  // A hidden file was left out of the entries. When its path was given, it is added after the
  // sorted ones, so that it can be selected.
  if (file && !entries.some((entry) => entry.path === file)) {
    entries.push({ name: basename(file), path: file, isFolder: false });
  }
  const parent = dirname(path);
  return { path, parent: parent === path ? null : parent, entries, file, places };
}

function isFile(path: string): Promise<boolean> {
  // `stat` follows links, so a link to a file counts as a file.
  return stat(path).then(
    (found) => found.isFile(),
    () => false,
  );
}

async function readEntries(folder: string): Promise<FolderListing['entries']> {
  const found = await readdir(folder, { withFileTypes: true }).catch((error: unknown) => {
    throw new DesktopError(whyNotOpened(folder, error));
  });
  const entries = await Promise.all(
    found
      .filter(({ name }) => !isHidden(name))
      .map(async (entry) => {
        const path = join(folder, entry.name);
        // `isDirectory` is false for a link's own entry. Only links cost another look at the disk.
        const isFolder = entry.isSymbolicLink() ? await leadsToFolder(path) : entry.isDirectory();
        return { name: entry.name, path, isFolder };
      }),
  );
  const { compare } = new Intl.Collator(undefined, { numeric: true });
  // Folder "b" and file "a" give 0 - 1 = -1, so the folder comes first whatever the names are.
  // Only a 0 lets the names decide.
  return entries.sort((a, b) => Number(b.isFolder) - Number(a.isFolder) || compare(a.name, b.name));
}

export async function makeFolder(parent: string, name: string): Promise<string> {
  // Outside the `try`, so that the message about a bad name isn't replaced by one about creating
  // the folder.
  const path = join(parent, checkedName(name));
  try {
    // Not recursive: a name that exists must fail with EEXIST instead of passing for a new folder.
    await mkdir(path);
    return path;
  } catch (error) {
    const reasons: Record<string, string> = {
      EEXIST: texts.nameTaken,
      EACCES: texts.cannotWrite,
      EPERM: texts.cannotWrite,
      EROFS: texts.cannotWrite,
    };
    throw new DesktopError(fill(reasons[codeOf(error)] ?? texts.cannotCreate, name));
  }
}

export async function findSaveTarget(folder: string, name: string): Promise<SaveTarget> {
  const path = join(folder, checkedName(name));
  try {
    return { path, taken: (await stat(path)).isDirectory() ? 'folder' : 'file' };
  } catch (error) {
    // For saving, a missing entry is the good case: the name is free.
    if (codeOf(error) === 'ENOENT') return { path, taken: null };
    throw new DesktopError(whyNotOpened(path, error));
  }
}

function isHidden(name: string): boolean {
  if (name.startsWith('.')) return true;
  // Node can't read the "hidden" attribute on Windows, so this covers the entries that always have
  // it.
  return process.platform === 'win32' && /^(\$|ntuser\.|desktop\.ini$|System Volume)/i.test(name);
}

/** Accepts a single name, never a path, which could lead out of the folder that the user sees. */
function checkedName(name: string): string {
  // On Windows a dot or space at the end is refused as well. Elsewhere a backslash is an ordinary
  // character in a name.
  const isBad =
    process.platform === 'win32'
      ? /[<>:"/\\|?*]|[. ]$/.test(name)
      : name.includes('/') || name === '.' || name === '..';
  if (isBad || name === '' || name.includes('\0'))
    throw new DesktopError(fill(texts.invalidName, name));
  return name;
}

function whyNotOpened(path: string, error: unknown): string {
  const reasons: Record<string, string> = {
    ENOENT: texts.missing,
    ENOTDIR: texts.notFolder,
    EACCES: texts.noAccess,
    EPERM: texts.noAccess,
  };
  return fill(reasons[codeOf(error)] ?? texts.unreadable, path);
}

function codeOf(error: unknown): string {
  return error instanceof Error && 'code' in error ? String(error.code) : '';
}
