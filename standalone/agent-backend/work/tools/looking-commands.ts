import { readdir, readFile, stat } from 'node:fs/promises';
import { join, parse, resolve, sep } from 'node:path';
import { isInside, isOnForeignShare, realPlace } from '#disk/inside.ts';
import { kindOf } from '../../versions/allowed-commands.ts';
import { CAREFUL_GIT } from '../../versions/git.ts';
import { farReachingSettings, findRepository } from '../../versions/repository.ts';
import { readingOf } from './looking-programs.ts';
import { readCommands, type SimpleCommand, type Word } from './shell-words.ts';

/**
 * On Windows, the shell looks for all others in the folder first, and for these two if their name is in
 * quotes. It takes "," and "=" for spaces, and gives the other signs a meaning even within quotes.
 */
const LOOKING_ON_WINDOWS = /^(dir|echo)([ \t][^',=|<>`$&;\n\r\\~%^#]*)?$/;
/** These start further programs, for example to check signatures or to unpack something. */
const STARTS_OTHERS = /^(git|tar)$/;

/** Environment variables for commands that nobody was asked about. Without them, settings could lead elsewhere. */
export const CAREFUL = { ...CAREFUL_GIT, CDPATH: '', RIPGREP_CONFIG_PATH: '' };

/**
 * Returns whether a command only reads inside the folder. False if that isn't certain. The shell finds its programs in
 * `programFolders`.
 */
export async function onlyLooks(
  command: string,
  folder: string,
  programFolders: Promise<string[]>,
  platform = process.platform,
): Promise<boolean> {
  if (platform === 'win32' && !LOOKING_ON_WINDOWS.test(command)) return false;
  const root = await realPlace(folder);
  const commands = await placeCommands(readCommands(command) ?? [], root);
  if (!commands) return false;
  const checks = commands.flatMap(({ program, rest, folders }) =>
    folders.map((place) => onlyReads(program, rest, { root, folder: place })),
  );
  if (!(await Promise.all(checks)).every(Boolean)) return false;
  const programs = new Set(commands.map(({ program }) => program));
  const folders = new Set(commands.flatMap((one) => one.folders));
  return !(await mayFindOthers(programs, [...folders], root, await programFolders));
}

interface Place {
  /** The agents' folder. */
  root: string;
  /** Where the command runs, which is inside. Both are real paths. */
  folder: string;
}

interface PlacedCommand {
  program: string;
  rest: Word[];
  /** All folders where it may run. */
  folders: string[];
}

/** Finds out where each command runs. Returns null if one may lead out of the folder, or if there is none. */
async function placeCommands(
  commands: SimpleCommand[],
  root: string,
): Promise<PlacedCommand[] | null> {
  const placed: PlacedCommand[] = [];
  const known = new Set([root]);
  let folders = [root];
  for (const [index, { words, after }] of commands.entries()) {
    // It also runs if a change of the folder has failed, or was left out.
    if (!/^(&&|\|)$/.test(after)) folders = [...known];
    const [first, ...rest] = words;
    const program = first?.text ?? '';
    if (first?.isPattern) return null;
    if (program !== 'cd') {
      placed.push({ program, rest, folders });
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
async function enter(words: Word[], place: Place): Promise<string | null> {
  const [word] = words;
  if (!word || words.length > 1 || word.isPattern || word.text.startsWith('-')) return null;
  if (!(await staysInside(word, place))) return null;
  const target = resolve(place.folder, word.text);
  const real = await realPlace(target);
  // After a link, shells and programs don't agree on where ".." leads.
  return real === target || real === place.root ? real : null;
}

async function onlyReads(program: string, words: Word[], place: Place): Promise<boolean> {
  if (program === 'git') return onlyAsksGit(words, place);
  const reading = readingOf(program, words);
  if (!reading) return false;
  const { files, needsFiles } = reading;
  const isFree = async (word: Word) => {
    if (!(await staysInside(word, place))) return false;
    if (!needsFiles) return true;
    const stats = await stat(resolve(place.folder, word.text)).catch(() => null);
    return !word.isPattern && !stats?.isDirectory();
  };
  const patterns = words.filter(({ isPattern }) => isPattern);
  return (await Promise.all([...files, ...patterns].map(isFree))).every(Boolean);
}

/** These show no text of a repository's other folders. */
const ASKS_FOR_NAMES = /^(status|rev-parse|ls-files|branch( --show-current)?$)/;

async function onlyAsksGit(words: Word[], place: Place): Promise<boolean> {
  // The shell could put the names of files in their place, which Git may take for options.
  if (words.some(({ isPattern }) => isPattern)) return false;
  const [option, value, ...rest] = words;
  if (option?.text === '-C' && value) {
    const folder = await enter([value], place);
    return folder !== null && onlyAsksGit(rest, { ...place, folder });
  }
  const texts = words.map(({ text }) => text);
  if (texts.join() === '--version') return true;
  // Its output never goes to a terminal, so there is no pager anyway.
  const asked = texts[0] === '--no-pager' ? texts.slice(1) : texts;
  if (kindOf(asked) !== 'read') return false;
  return isHarmlessForGit(place, ASKS_FOR_NAMES.test(asked.join(' ')));
}

/**
 * Whether Git shows only the agents' folder and starts no program of the repository's choice. Anyone who can write to
 * the folder can also change the repository's settings.
 */
async function isHarmlessForGit({ root, folder }: Place, isForNames: boolean): Promise<boolean> {
  try {
    const repository = await findRepository(folder);
    if (!repository) return false;
    const top = join(folder, repository.prefix.replace(/[^/]+/g, '..'));
    if (!isInside(root, top)) {
      if (!isForNames) return false;
    } else if (!(await hasOwnHistory(top, root, repository.gitFolder))) return false;
    return (await farReachingSettings(repository)).length === 0;
  } catch {
    return false;
  }
}

/** False if a file or link in the repository leads Git to the history of a folder outside. */
async function hasOwnHistory(top: string, root: string, gitFolder: string): Promise<boolean> {
  const placeIn = async (file: string) => {
    const path = await readFile(join(gitFolder, file), 'utf8').catch(() => '');
    return realPlace(resolve(gitFolder, path.trim()));
  };
  const shared = await placeIn('commondir');
  if (isInside(root, shared)) return true;
  // The repository of a further worktree knows where that is.
  const isListed = isInside(shared, await realPlace(gitFolder));
  return isListed && (await placeIn('gitdir')) === join(top, '.git');
}

/** Programs there start the version that a file says, which may lie beside that file. */
const CHOOSING: [RegExp, string[]][] = [
  [
    /[\\/]shims$/,
    [
      '.tool-versions',
      '.python-version',
      '.node-version',
      '.ruby-version',
      '.mise.toml',
      'mise.toml',
    ],
  ],
  [/[\\/]\.volta[\\/]bin$/, ['package.json']],
];

/** Whether the shell may start other programs than the usual ones, which agents may have written. */
async function mayFindOthers(
  programs: Set<string>,
  folders: string[],
  root: string,
  programFolders: string[],
): Promise<boolean> {
  const places = folders.flatMap((folder) => programFolders.map((one) => resolve(folder, one)));
  const inside = (await Promise.all(places.map(realPlace))).filter((place) =>
    isInside(root, place),
  );
  const own = await namesIn(inside);
  // Some disks don't tell "LS" from "ls".
  if (own.some((file) => programs.has(file.toLowerCase()))) return true;
  if (own.length > 0 && [...programs].some((program) => STARTS_OTHERS.test(program))) return true;
  for (const [kind, settings] of CHOOSING) {
    const names = await namesIn(programFolders.filter((one) => kind.test(one)));
    if (!names.some((name) => programs.has(name))) continue;
    const near = await namesIn([...new Set([root, ...folders])]);
    if (settings.some((name) => near.includes(name))) return true;
  }
  return false;
}

async function namesIn(folders: string[]): Promise<string[]> {
  return (await Promise.all(folders.map((one) => readdir(one).catch(() => [])))).flat();
}

const PATTERN = /[*?[]/;
/** Each of them could stand for thousands of folders. */
const MOST_PATTERNS = 2;

/** Whether a word can't lead out of the agents' folder if it is a path, not even through a link. */
async function staysInside({ text, isPattern }: Word, { root, folder }: Place): Promise<boolean> {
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

/** The same for all that fits a pattern, and some more. */
async function leadsInside(root: string, parent: string, parts: string[]): Promise<boolean> {
  const place = await realPlace(parent);
  const [part, ...rest] = parts;
  if (part === undefined) return isInside(root, place);
  if (!PATTERN.test(part)) return leadsInside(root, join(parent, part), rest);
  if (!isInside(root, place)) return false;
  const entries = await readdir(place, { withFileTypes: true }).catch(() => []);
  // Commands would take a file named "-R" for an option.
  if (entries.some(({ name }) => name.startsWith('-'))) return false;
  const further = entries.filter(
    (entry) => entry.isSymbolicLink() || (rest.length > 0 && entry.isDirectory()),
  );
  const checks = further.map(({ name }) => leadsInside(root, join(parent, name), rest));
  return (await Promise.all(checks)).every(Boolean);
}
