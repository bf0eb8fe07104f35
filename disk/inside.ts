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

/**
 * Whether a Windows path leads to a server or device from which nothing has been accepted yet. Even checking whether a
 * file exists there tells the server its name, and signs the user in.
 */
export function isOnForeignShare(
  path: string,
  accepted: string[],
  platform: NodeJS.Platform = process.platform,
): boolean {
  if (platform !== 'win32') return false;
  const server = serverOf(path);
  return server !== null && !accepted.some((place) => serverOf(place) === server);
}

function serverOf(path: string): string | null {
  return /^[\\/]{2}([^\\/]*)/.exec(path)?.[1]?.toLowerCase() ?? null;
}
