import { readdir, readFile } from 'node:fs/promises';
import { dirname, join, resolve } from 'node:path';
import { isInside, isOnForeignShare, realPlace } from '#disk/inside.ts';
import { kindOf } from '../../versions/allowed-commands.ts';
import { farReachingSettings, findRepository } from '../../versions/repository.ts';

/** Commands that only read, with their allowed options. None of these follows links or names a file. */
const LOOKING = new Map([
  ['cat', /^-[Abens]+$/],
  ['cksum', /^$/],
  ['cmp', /^-[bls]+$/],
  ['cut', /^-[bcdfs]/],
  ['df', /^-[Thik]+$/],
  ['dir', /^-[1AFRSadhlrt]+$/],
  ['du', /^-[achks]+$|^-d\d*$/],
  ['echo', /^-/],
  ['file', /^-[bi]+$/],
  ['grep', /^-[ABCEFHPcehilnorsvwx]+\d*$|^--(color|include|exclude|exclude-dir)(=[^/]*)?$/],
  ['head', /^-[cnq]?\d*$/],
  ['ls', /^-[1AFRSadhlrt]+$/],
  ['pwd', /^$/],
  ['sleep', /^$/],
  ['sort', /^-[bdfghinrRuV]+$|^-k\d+(,\d+)?[bdfghinrV]*$/],
  ['stat', /^$/],
  ['tail', /^-[cnq]?\d*$/],
  ['tr', /^-[cds]+$/],
  ['uniq', /^-[cdiu]+$/],
  ['wc', /^-[Lclmw]+$/],
]);
/**
 * On Windows, the shell looks for all others in the folder first, and for these two if their name is in
 * quotes. It takes "," and "=" for spaces, and gives the other signs a meaning even within quotes.
 */
const LOOKING_ON_WINDOWS = /^(dir|echo)([ \t][^',=|<>`$&;\n\r\\~%^]*)?$/;
const QUOTED = /'[^']*'|"[^"]*"/g;
/** They only say where error messages go. */
const HARMLESS_REDIRECTION = /(?<=\s)2>(?:&1|\/dev\/null)(?=\s|$|[|;&])/g;
const BETWEEN_COMMANDS = /\|\|?|&&|;/;
/** The numbers stand for texts in quotes. */
const PLAIN = /^(?:[\p{L}\p{M}\d \t_.,:=+@/*?[\]~%^-]|'\d+')+$/u;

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
  if (platform === 'win32' && !LOOKING_ON_WINDOWS.test(command)) return false;
  const root = await realPlace(folder);
  const programs = new Set<string>();
  const texts: string[] = [];
  // To the shell, these are only text, whatever they contain.
  const withoutTexts = command.replace(QUOTED, (quoted) => {
    const isText = quoted.startsWith("'") || !/[$`\\]/.test(quoted);
    return isText ? `'${texts.push(quoted.slice(1, -1)) - 1}'` : quoted;
  });
  const withText = (word: string) =>
    word.replace(/'(\d+)'/g, (_, index: string) => texts[Number(index)] ?? '');
  const parts = withoutTexts.replace(HARMLESS_REDIRECTION, '').split(BETWEEN_COMMANDS);
  const checks = parts.map(async (part) => {
    if (!PLAIN.test(part)) return false;
    const words = part.match(/\S+/g) ?? [];
    const [program = '', ...rest] = words.map(withText);
    programs.add(program);
    if (program === 'git') {
      // The shell could put the names of files in their place, which Git may take for options.
      if (words.some((word) => PATTERN.test(word))) return false;
      // Its output never goes to a terminal, so there is no pager anyway.
      return kindOf(rest[0] === '--no-pager' ? rest.slice(1) : rest) === 'read';
    }
    const options = LOOKING.get(program);
    // "~" leads to a home folder.
    if (!options || part.includes('~')) return false;
    const isHarmless = (word: string) => {
      if (word.startsWith('-')) return options.test(word);
      // It writes to the second file that is named.
      return program !== 'uniq' && staysInside(root, word);
    };
    return (await Promise.all(rest.map(isHarmless))).every(Boolean);
  });
  if (!(await Promise.all(checks)).every(Boolean)) return false;
  const inside = await filesInside(root, await programFolders);
  // Agents may have written them. Some disks don't tell "LS" from "ls".
  if (inside.some((file) => programs.has(file.toLowerCase()))) return false;
  if (!programs.has('git')) return true;
  // Git starts more of them, for example to check signatures.
  if (inside.length > 0) return false;
  return (await isHarmlessForGit(root)) && 'with Git';
}

/**
 * Whether Git shows only this folder and starts no program of the repository's choice. Anyone who can write to the
 * folder can also change the repository's settings.
 */
async function isHarmlessForGit(root: string): Promise<boolean> {
  try {
    const repository = await findRepository(root);
    if (!repository || repository.prefix) return false;
    if (!(await hasOwnHistory(root, repository.gitFolder))) return false;
    return (await farReachingSettings(repository)).length === 0;
  } catch {
    return false;
  }
}

/** False if a file or link in the folder leads Git to the history of another one. */
async function hasOwnHistory(root: string, gitFolder: string): Promise<boolean> {
  const placeIn = async (file: string) => {
    const path = await readFile(join(gitFolder, file), 'utf8').catch(() => '');
    return realPlace(resolve(gitFolder, path.trim()));
  };
  const shared = await placeIn('commondir');
  if (isInside(root, shared)) return true;
  // The repository of a further worktree knows where that is.
  const isListed = isInside(shared, await realPlace(gitFolder));
  return isListed && (await placeIn('gitdir')) === join(root, '.git');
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
  if (isOnForeignShare(path, [root])) return false;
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
