import { readdir, stat } from 'node:fs/promises';
import { resolve } from 'node:path';
import { isInside, realPlace } from '#disk/inside.ts';
import { CAREFUL_GIT } from '../../../../versions/git.ts';
import { readingOf } from '../../programs-that-only-read.ts';
import { readCommands, type Word } from '../../shell-words.ts';
import { onlyAsksGit } from './reading-git.ts';
import { type Place, type PlacedCommand, placeCommands, staysInside } from './where-they-run.ts';

/**
 * On Windows, the shell looks for all others in the folder first, and for these two if their name is in
 * quotes. It takes "," and "=" for spaces, and gives the other signs a meaning even within quotes.
 */
const LOOKING_ON_WINDOWS = /^(dir|echo)([ \t][^',=|<>`$&;\n\r\\~%^#]*)?$/;
/** These start further programs, for example to check signatures or to unpack something. */
const STARTS_OTHERS = /^(git|tar)$/;

/** Environment variables for commands that do only what their words say. Settings could lead them elsewhere. */
export const CAREFUL = { ...CAREFUL_GIT, CDPATH: '', RIPGREP_CONFIG_PATH: '' };

interface Conditions {
  platform?: NodeJS.Platform;
  /** Whether a file elsewhere may be read, too. */
  mayRead?(path: string): Promise<boolean>;
}

/**
 * Returns whether a command only reads inside the folder. False if that isn't certain. The shell finds its programs in
 * `programFolders`.
 */
export async function onlyLooks(
  command: string,
  folder: string,
  programFolders: Promise<string[]>,
  { platform = process.platform, mayRead = async () => false }: Conditions = {},
): Promise<boolean> {
  if (platform === 'win32' && !LOOKING_ON_WINDOWS.test(command)) return false;
  const root = await realPlace(folder);
  const commands = await placeCommands(readCommands(command) ?? [], root);
  if (!commands) return false;
  const checks = commands.flatMap((one) =>
    one.folders.map((place) => onlyReads(one, { root, folder: place }, mayRead)),
  );
  if (!(await Promise.all(checks)).every(Boolean)) return false;
  return !(await mayFindOthers(commands, root, await programFolders));
}

/** Whether a single program only reads in the agents' folder. */
export async function onlyReads(
  { program, rest, inputs }: PlacedCommand,
  place: Place,
  mayRead?: Conditions['mayRead'],
): Promise<boolean> {
  const reading = program === 'git' ? { files: [] } : readingOf(program, rest);
  if (!reading || (program === 'git' && !(await onlyAsksGit(rest, place)))) return false;
  const { files, needsFiles } = reading;
  const isFree = async (word: Word) => {
    const path = resolve(place.folder, word.text);
    if (await staysInside(word, place)) {
      if (!needsFiles) return true;
      return !word.isPattern && !(await stat(path).catch(() => null))?.isDirectory();
    }
    // After a link, ".." would lead to another one.
    return !word.isPattern && !word.text.includes('..') && (await mayRead?.(path)) === true;
  };
  const patterns = rest.filter(({ isPattern }) => isPattern);
  return (await Promise.all([...files, ...inputs, ...patterns].map(isFree))).every(Boolean);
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
      '.prototools',
      '.mise.toml',
      'mise.toml',
    ],
  ],
  [/[\\/]\.volta[\\/]bin$/, ['package.json']],
];

/** Whether the shell may start other programs than the usual ones, which agents may have written. */
export async function mayFindOthers(
  commands: PlacedCommand[],
  root: string,
  programFolders: string[],
): Promise<boolean> {
  const programs = new Set(commands.map(({ program }) => program));
  const folders = [...new Set(commands.flatMap((one) => one.folders))];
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
