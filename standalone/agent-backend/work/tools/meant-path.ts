import { existsSync } from 'node:fs';
import { basename, join } from 'node:path';

/** Where models believe to work. */
const PRETENDED = ['workspace', 'sandbox'];

/**
 * Small models write "/notes.txt" for a file in their folder. That is what they mean if nothing of this name
 * is at the top of the disk, where only administrators can put something.
 */
export function meantPath(path: string, folder: string): string {
  const [, first = '', rest = ''] = /^[\\/]([^\\/]+)(.*)$/s.exec(path) ?? [];
  if (!first || existsSync(`/${first}`)) return path;
  if (!rest || existsSync(join(folder, first))) return `.${path}`;
  return first === basename(folder) || PRETENDED.includes(first) ? `.${rest}` : path;
}
