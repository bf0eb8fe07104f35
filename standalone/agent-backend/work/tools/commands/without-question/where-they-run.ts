import { readdir } from 'node:fs/promises';
import { join, parse, resolve, sep } from 'node:path';
import { isInside, isOnForeignShare, realPlace } from '#disk/inside.ts';
import type { SimpleCommand, Word } from '../../shell-words.ts';

export interface Place {
  /** The agents' folder. */
  root: string;
  /** Where the command runs, which is inside. Both are real paths. */
  folder: string;
}

export interface PlacedCommand {
  program: string;
  rest: Word[];
  /** The files that it gets as input. */
  inputs: Word[];
  /** All folders where it may run. */
  folders: string[];
}

/** After more changes of the folder, hardly anybody knows where a command runs. */
const MOST_FOLDERS = 20;

/**
 * Finds out where each command runs. Returns null if one may lead out of the folder or writes into a file, or if there
 * is none.
 */
export async function placeCommands(
  commands: SimpleCommand[],
  root: string,
): Promise<PlacedCommand[] | null> {
  const placed: PlacedCommand[] = [];
  const known = new Set([root]);
  let folders = [root];
  for (const [index, { words, inputs, outputs, after }] of commands.entries()) {
    if (outputs.length > 0 || known.size > MOST_FOLDERS) return null;
    // It also runs if a change of the folder has failed, or was left out.
    if (!/^(&&|\|)$/.test(after)) folders = [...known];
    const [first, ...rest] = words;
    const program = first?.text ?? '';
    if (first?.isPattern) return null;
    if (program !== 'cd') {
      placed.push({ program, rest, inputs, folders });
      continue;
    }
    const targets = await Promise.all(folders.map((folder) => enter(rest, { root, folder })));
    const entered = targets.filter((target) => target !== null);
    if (entered.length < targets.length) return null;
    for (const target of entered) known.add(target);
    const isCertain = /^(;|&&|)$/.test(after) && commands[index + 1]?.after === '&&';
    folders = isCertain ? entered : [...known];
  }
  return placed.length > 0 ? placed : null;
}

/** Returns the folder to which "cd" leads, or null if that isn't certain or outside. */
export async function enter(words: Word[], place: Place): Promise<string | null> {
  const [word] = words;
  if (!word || words.length > 1 || word.isPattern || word.text.startsWith('-')) return null;
  if (!(await staysInside(word, place))) return null;
  const target = resolve(place.folder, word.text);
  const real = await realPlace(target);
  // After a link, shells and programs don't agree on where ".." leads.
  return real === target || real === place.root ? real : null;
}

const PATTERN = /[*?[]/;
/** Each pattern could stand for thousands of folders. */
const MOST_PATTERNS = 2;

/** Whether a word can't lead out of the agents' folder if it is a path, not even through a link. */
export async function staysInside(
  { text, isPattern }: Word,
  { root, folder }: Place,
): Promise<boolean> {
  // After a link, ".." leads to somewhere else. Some programs load addresses.
  if (/(^|\/)\.\.(\/|$)/.test(text.replace(/^(\.\.(\/+|$))+/, '')) || text.includes('://')) {
    return false;
  }
  const path = resolve(folder, text);
  if (isOnForeignShare(path, [root])) return false;
  if (!isPattern) return isInside(root, await realPlace(path));
  // In some shells, ".*" finds "..", too.
  if (/(^|\/)\.[*?[]/.test(text)) return false;
  const top = parse(path).root;
  const parts = path.slice(top.length).split(sep);
  if (parts.filter((part) => PATTERN.test(part)).length > MOST_PATTERNS) return false;
  return leadsInside(root, top, parts);
}

/** Compares only what stands around the signs of the pattern. */
function mayFit(name: string, pattern: string): boolean {
  const [start = ''] = /^[\w-]*/.exec(pattern) ?? [];
  const [end = ''] = /(?<![\w-])[\w-]*$/.exec(pattern) ?? [];
  const plain = name.toLowerCase();
  return plain.startsWith(start.toLowerCase()) && plain.endsWith(end.toLowerCase());
}

/** Whether all places that fit the patterns of a path, and some more, are in the agents' folder. */
async function leadsInside(root: string, parent: string, parts: string[]): Promise<boolean> {
  const place = await realPlace(parent);
  const [part, ...rest] = parts;
  if (part === undefined) return isInside(root, place);
  if (!PATTERN.test(part)) return leadsInside(root, join(parent, part), rest);
  if (!isInside(root, place)) return false;
  const all = await readdir(place, { withFileTypes: true }).catch(() => []);
  const entries = all.filter(({ name }) => mayFit(name, part));
  // Commands would take a file named "-R" for an option.
  if (entries.some(({ name }) => name.startsWith('-'))) return false;
  const further = entries.filter(
    (entry) => entry.isSymbolicLink() || (rest.length > 0 && entry.isDirectory()),
  );
  const checks = further.map(({ name }) => leadsInside(root, join(parent, name), rest));
  return (await Promise.all(checks)).every(Boolean);
}
