import { sep } from 'node:path';

/** Whether a path is a folder or leads into it. Both must be real paths: links aren't followed. */
export function isInside(folder: string, path: string): boolean {
  return path === folder || path.startsWith(folder.endsWith(sep) ? folder : folder + sep);
}
