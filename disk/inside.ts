import { sep } from 'node:path';

/**
 * Whether a path is in a folder, or is the folder itself. Both must be real paths, because links
 * aren't followed.
 */
export function isInside(folder: string, path: string): boolean {
  return path === folder || path.startsWith(folder.endsWith(sep) ? folder : folder + sep);
}
