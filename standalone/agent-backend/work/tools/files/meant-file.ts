import { existsSync } from 'node:fs';
import { basename, join } from 'node:path';

/** Where models believe to work. */
const PRETENDED = ['/workspace', '/sandbox', '/home/user', '/mnt/data'];

/**
 * Small models write "/notes.txt" for a file in their folder. That is what they mean if nothing of this name
 * is at the top of the disk, where only administrators can put something. Others put quotes around a name.
 */
export function meantPath(given: string, folder: string): string {
  const path = existsSync(join(folder, given)) ? given : withoutQuotes(given);
  const pretended = PRETENDED.find((one) => `${path}/`.startsWith(`${one}/`));
  const top = pretended ?? /^[\\/][^\\/]+/.exec(path)?.[0];
  if (!top || existsSync(top)) return path;
  if (existsSync(join(folder, top))) return `.${path}`;
  const rest = path.slice(top.length);
  if (pretended || top.slice(1) === basename(folder)) return `.${rest}`;
  return rest ? path : `.${path}`;
}

function withoutQuotes(path: string): string {
  return path.trim().replace(/^(["'`])(.+)\1$/, '$2');
}
