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
    const isThere = existsSync(path);
    const names = isThere ? [given] : [given, withoutMarks(given).replace(/^@/, '')];
    const named = attached.filter(
      (file) => file !== path && names.some((one) => isNamed(file, one)),
    );
    const places = isThere ? [`./${given}`, ...named] : named;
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
 * is at the top of the disk, where only administrators can put something. Others write a name in quotes, as a
 * link, or with an "@" before it.
 */
function meantPath(given: string, folder: string): string {
  const isThere = (path: string) => existsSync(join(folder, path));
  const named = isThere(given) ? given : withoutMarks(given);
  // Folders such as "@types" are real.
  const [mention] = /^@[^\\/]+/.exec(named) ?? [];
  const isMention = mention && !isThere(mention) && isThere(named.slice(1));
  const path = isMention ? named.slice(1) : named;
  const pretended = PRETENDED.find((one) => `${path}/`.startsWith(`${one}/`));
  const top = pretended ?? /^[\\/][^\\/]+/.exec(path)?.[0];
  if (!top || existsSync(top)) return path;
  if (existsSync(join(folder, top))) return `.${path}`;
  const rest = path.slice(top.length);
  if (pretended || top.slice(1) === basename(folder)) return `.${rest}`;
  return rest ? path : `.${path}`;
}

function withoutMarks(path: string): string {
  return path
    .trim()
    .replace(/^(["'`])(.+)\1$/, '$2')
    .replace(/^\[[^\]]+\]\((.+)\)$/, '$1');
}
