import { readlink, realpath } from 'node:fs/promises';
import { basename, dirname, join, resolve, sep } from 'node:path';

/** As many as Linux follows. Those that lead to each other would never end. */
const MOST_LINKS = 40;

/**
 * Whether a path is in a folder, or is the folder itself. Both must be real paths, because links
 * aren't followed.
 */
export function isInside(folder: string, path: string): boolean {
  return path === folder || path.startsWith(folder.endsWith(sep) ? folder : folder + sep);
}

/** Resolves all links in a path, even if nothing exists there yet. */
export function realPlace(path: string): Promise<string> {
  return follow(path, MOST_LINKS);
}

async function follow(path: string, mostLinks: number): Promise<string> {
  const found = await realpath(path).catch(() => null);
  if (found !== null) return found;
  const parent = dirname(path);
  if (parent === path) return path;
  const place = join(await follow(parent, mostLinks), basename(path));
  const target = mostLinks > 0 ? await readlink(place).catch(() => null) : null;
  return target === null ? place : follow(resolve(dirname(place), target), mostLinks - 1);
}
