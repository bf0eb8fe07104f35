import { existsSync } from 'node:fs';
import { homedir } from 'node:os';
import { basename, join, resolve } from 'node:path';
import { PASTED_PREFIX, pastedFileName } from '#disk/folder-names.ts';
import { isOnForeignShare } from '#disk/inside.ts';
import { FORMS, spelledAsThere } from '#disk/spelled-as-there.ts';

/** Where models believe to work. */
const PRETENDED = ['/workspace', '/sandbox', '/home/user', '/mnt/data'];

interface Places {
  /** Where the agent works. Paths are relative to it. */
  folder: string;
  /** Files that the user has sent, who knows them by their names. */
  attached: string[];
  /** More files and folders that may be read without asking. */
  readable: string[];
}

/** Returns functions that find the file that an agent means, and the one that it wants to read. */
export function fileFinder({ folder, attached, readable }: Places) {
  function find(path = '.'): string {
    const place = resolve(folder, meantPath(path, folder).replace(/^~(?=$|[\\/])/, homedir()));
    if (isOnForeignShare(place, [folder, ...attached, ...readable])) {
      throw new Error(`${place} is on another computer. Use a command to get it from there.`);
    }
    return spelledAsThere(place);
  }
  /** Attached files can also be read by their name. The user may mean them even if the folder has such a file. */
  function findToRead(given?: string): string {
    const path = find(given);
    if (!given || given !== basename(given)) return path;
    const named = attached.filter((file) => file !== path && isNamed(file, given));
    const places = existsSync(path) ? [`./${given}`, ...named] : named;
    if (places.length < 2) return named[0] ?? path;
    throw new Error(`Several files have this name. Give the path of one:\n${places.join('\n')}`);
  }
  return { find, findToRead };
}

/** Whether the user knows an attached file by this name. Pasted ones are stored under another. */
function isNamed(file: string, name: string): boolean {
  const stored = basename(file);
  if (stored.normalize() === name.normalize()) return true;
  const pasted = stored.replace(PASTED_PREFIX, '');
  return pasted !== stored && FORMS.some((form) => pastedFileName(name.normalize(form)) === pasted);
}

/**
 * Small models write "/notes.txt" for a file in their folder. That is what they mean if nothing of this name
 * is at the top of the disk, where only administrators can put something. Others put quotes around a name.
 */
function meantPath(given: string, folder: string): string {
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
