import { readdir } from 'node:fs/promises';
import { dirname, join, resolve } from 'node:path';
import { isInside, realPlace } from '#disk/inside.ts';
import { kindOf } from '../../versions/allowed-commands.ts';
import { farReachingSettings, findRepository } from '../../versions/repository.ts';

/** Commands that only read, with their allowed options. None of these follows links or names a file. */
const LOOKING = new Map([
  ['cat', /^-[Abens]+$/],
  ['cmp', /^-[bls]+$/],
  ['cut', /^-[bcdfs][\d\s,:-]*$/],
  ['df', /^-[Thik]+$/],
  ['dir', /^-[1AFRSadhlrt]+$/],
  ['du', /^-[achks]+$|^-d\d*$/],
  ['echo', /^-[en]+$/],
  ['file', /^-[bi]+$/],
  ['grep', /^-[ABCEFHPcehilnorsvwx]+\d*$|^--(color|include|exclude|exclude-dir)(=[^/]*)?$/],
  ['head', /^-[cnq]?\d*$/],
  ['ls', /^-[1AFRSadhlrt]+$/],
  ['pwd', /^$/],
  ['stat', /^$/],
  ['tail', /^-[cnq]?\d*$/],
  ['tr', /^-[cds]+$/],
  ['wc', /^-[Lclmw]+$/],
]);
/**
 * On Windows, the shell looks for all others in the folder first, and for these two if their name is in
 * quotes. It takes "," and "=" for spaces.
 */
const LOOKING_ON_WINDOWS = /^(dir|echo)(\s[^|',=]*)?$/;
/** These can redirect or substitute, in some shells even within quotes. */
const POWERFUL = /[<>`$&;\n\r\\]/;
/** The same for Windows' shell, and for names that lead to a home folder. */
const POWERFUL_IN_NAMES = /[~%^]/;
/** They only say where error messages go. */
const HARMLESS_REDIRECTION = /(?<=\s)2>(?:&1|\/dev\/null)(?=\s|$|[|;&])/g;
const BETWEEN_COMMANDS = /\|\|?|&&|;/;
const PLAIN = /^(?:[\p{L}\p{M}\d \t_.,:=+@/*?[\]~%^-]|'[^']*'|"[^"]*")+$/u;
const WORD = /(?:[^\s'"]|'[^']*'|"[^"]*")+/g;
const QUOTED = /(['"])(.*?)\1/g;

/**
 * Returns whether a command only reads inside the folder, and whether it asks Git. False if that isn't certain. The
 * shell finds its programs in `programFolders`.
 */
export async function onlyLooks(
  command: string,
  folder: string,
  programFolders: Promise<string[]>,
  platform = process.platform,
): Promise<'with Git' | boolean> {
  if (platform === 'win32') {
    const isPlain = !POWERFUL.test(command) && !POWERFUL_IN_NAMES.test(command);
    if (!isPlain || !LOOKING_ON_WINDOWS.test(command)) return false;
  }
  const root = await realPlace(folder);
  const programs = new Set<string>();
  const parts = command.replace(HARMLESS_REDIRECTION, '').split(BETWEEN_COMMANDS);
  const checks = parts.map(async (part) => {
    if (POWERFUL.test(part) || !PLAIN.test(part)) return false;
    const words = part.match(WORD) ?? [];
    const [program = '', ...rest] = words.map((word) => word.replace(QUOTED, '$2'));
    programs.add(program);
    if (program === 'git') {
      // The shell could put the names of files in their place, which Git may take for options.
      const hasPattern = words.some((word) => PATTERN.test(word.replace(QUOTED, '')));
      return !hasPattern && kindOf(rest) === 'read';
    }
    const options = LOOKING.get(program);
    if (!options || POWERFUL_IN_NAMES.test(part)) return false;
    const isHarmless = (word: string) =>
      word.startsWith('-') ? options.test(word) : staysInside(root, word);
    return (await Promise.all(rest.map(isHarmless))).every(Boolean);
  });
  if (!(await Promise.all(checks)).every(Boolean)) return false;
  const inside = await filesInside(root, await programFolders);
  // Agents may have written them. Some disks don't tell "LS" from "ls".
  if (inside.some((file) => programs.has(file.toLowerCase()))) return false;
  if (!programs.has('git')) return true;
  return (await isHarmlessForGit(folder)) && 'with Git';
}

/**
 * Whether Git shows only this folder and starts no program of the repository's choice. Anyone who can write to the
 * folder can also change the repository's settings.
 */
async function isHarmlessForGit(folder: string): Promise<boolean> {
  try {
    const repository = await findRepository(folder);
    if (!repository || repository.prefix) return false;
    return (await farReachingSettings(repository)).length === 0;
  } catch {
    return false;
  }
}

/** Returns the names of the files in those of the folders that are inside `root`. */
async function filesInside(root: string, folders: string[]): Promise<string[]> {
  const places = await Promise.all(folders.map((folder) => realPlace(resolve(root, folder))));
  const inside = places.filter((place) => isInside(root, place));
  return (await Promise.all(inside.map((place) => readdir(place).catch(() => [])))).flat();
}

const PATTERN = /[*?[]/;

/** Whether a word can't lead out of the folder if it is a path, not even through a link. */
async function staysInside(root: string, word: string): Promise<boolean> {
  // After a link, ".." leads to somewhere else. In some shells, ".*" finds it, too.
  if (/\.\.|(^|\/)\.[*?[]/.test(word)) return false;
  const path = resolve(root, word);
  const paths = [path];
  if (PATTERN.test(word)) {
    const parent = dirname(path);
    const entries = await readdir(parent, { withFileTypes: true }).catch(() => []);
    // Commands would take a file named "-R" for an option.
    const hasOption = entries.some(({ name }) => name.startsWith('-'));
    if (hasOption || PATTERN.test(dirname(word))) return false;
    const links = entries.filter((entry) => entry.isSymbolicLink());
    paths.push(parent, ...links.map(({ name }) => join(parent, name)));
  }
  return (await Promise.all(paths.map(realPlace))).every((place) => isInside(root, place));
}
