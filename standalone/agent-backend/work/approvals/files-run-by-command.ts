import { createHash } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { lstat, readdir, stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import { basename, dirname, extname, join, resolve } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { isInside, isOnForeignShare, realPlace } from '#disk/inside.ts';
import { readingOf } from '../tools/programs-that-only-read.ts';
import { readCommands, type Word } from '../tools/shell-words.ts';
import { isWindows } from '../tools/terminal-environment.ts';
import { isObeyedByName } from './names-programs-obey.ts';

/** Files that say what a command runs, without being named by it. */
const STEERING = new Set([
  ...['package.json', '.npmrc', '.yarnrc', '.yarnrc.yml', '.pnpmfile.cjs', 'pnpm-workspace.yaml'],
  ...['nx.json', 'turbo.json', 'lerna.json', 'deno.json', 'deno.jsonc', 'composer.json'],
  ...['makefile', 'gnumakefile', 'justfile', '.justfile', 'taskfile.yml', 'taskfile.yaml'],
  ...['taskfile.dist.yml', 'taskfile.dist.yaml', 'tasks.py', 'fabfile.py', 'bunfig.toml'],
  ...['rakefile', 'gemfile', 'procfile', 'gruntfile.js', 'gulpfile.js', 'gulpfile.mjs'],
  ...['pyproject.toml', 'setup.py', 'setup.cfg', 'tox.ini', 'pytest.ini', 'noxfile.py'],
  ...['cargo.toml', 'build.rs', 'build.zig', 'build.xml', 'pom.xml', 'cmakelists.txt', 'mix.exs'],
  ...['build.gradle', 'build.gradle.kts', 'settings.gradle', 'settings.gradle.kts', 'meson.build'],
  ...['dockerfile', 'compose.yml', 'compose.yaml', 'docker-compose.yml', 'docker-compose.yaml'],
  ...['compose.override.yml', 'compose.override.yaml', 'vagrantfile'],
  ...['docker-compose.override.yml', 'docker-compose.override.yaml'],
]);
/** Besides documents, programs write these, but hardly ever run them. */
const DATA = /\.(?:dat|db|gz|jsonl?|ndjson|out|parquet|sqlite3?|xml|ya?ml|zip)$/i;
/** What names no file: results, dates, and addresses. */
const NO_FILE =
  /\$(?:\?|\{PIPESTATUS\[\d\]\}|\((?=date\b[^()$`]*\)))|\b(?:https?|wss?|ssh|git):\/\/(?!\S*\.\.)[^\s"'|;&<>()$`]*/g;
/** A shell that runs what another command says. */
const PASSED_ON = /\|\s*(?:sudo\s+)?\S*\b(?:ba|da|k|z|fi)?sh\b|<\(/;
/** On Windows, also variables and the sign that hides others. */
const HIDDEN_ON_WINDOWS = /[%^!]/;
/** Another user's home folder, or one that the shell remembers. */
const OTHER_HOME = /(?:^|\s)~[^/\s]/;
/** Programs that run a file or folder without its whole name. */
const INTERPRETER = /\b(?:bun|deno|node|py|python[\d.]*|ts-node|tsx)\b/;
const LEFT_OUT = ['.js', '.mjs', '.cjs', '.ts', '.py', '/index.js', '/index.ts', '/__main__.py'];
/** Where "npx" and its like find programs. */
const PACKAGED = 'node_modules/.bin';
const LEFT_OUT_ON_WINDOWS = ['.com', '.exe', '.bat', '.cmd', '.ps1'];

const WORD = /(?:\\.|"(?:\\.|[^"\\])*"|'[^']*'|[^\s"'\\;&|<>()])+/gs;
const QUOTED = /\\(.)|"((?:\\.|[^"\\])*)"|'([^']*)'/gs;
const DEEPEST_QUOTES = 3;

/** Longer ones hardly come a second time. */
const LONGEST_COMMAND = 2000;
const MOST_PATHS = 5000;
const MOST_BYTES = 100_000_000;

/** Stands behind the path of a link. */
export const LINK = ' ->';

/** The contents of files, and where links lead, by path. */
type Files = Map<string, string>;

interface CommandState {
  state: Record<string, string>;
  /** Call this when the command has run. Returns what it has written of that. */
  findWritten(): Promise<string[]>;
}

/**
 * Returns what decides about what a command does: the files that it names, and those such as "package.json". Null if
 * that isn't certain. The shell finds its programs in `programFolders`.
 */
export async function stateOfCommand(
  command: string,
  folder: string,
  programFolders: string[],
): Promise<CommandState | null> {
  const root = await realPlace(folder);
  const read = () => readFiles(command, root, programFolders);
  const files = await read();
  if (!files) return null;
  return {
    state: { folder: root, ...Object.fromEntries(files) },
    async findWritten() {
      const now = (await read()) ?? files;
      const paths = [...new Set([...files.keys(), ...now.keys()])];
      return paths.filter((path) => isData(path) && files.get(path) !== now.get(path));
    },
  };
}

/** Whether hardly any program would run the file. */
export const isData = (path: string) => isDocument(path) || (DATA.test(path) && !isSteering(path));
const isSteering = (path: string) => STEERING.has(basename(path).toLowerCase());

async function readFiles(
  command: string,
  root: string,
  programFolders: string[],
): Promise<Files | null> {
  if (command.length > LONGEST_COMMAND) return null;
  const plain = command.replace(/\\\r?\n/g, '').replace(NO_FILE, ' ');
  if (isWindows && HIDDEN_ON_WINDOWS.test(plain)) return null;
  if ([INDIRECT, PASSED_ON, OTHER_HOME].some((pattern) => pattern.test(plain))) return null;
  const text = isWindows ? plain.replaceAll('\\', '/') : plain;
  const names = [...new Set(namesIn(text))].map((name) => name.replace(/^~(?=\/|$)/, homedir()));
  if (names.some((name) => isOnForeignShare(name, [root]))) return null;
  const places = await findPlaces(root, names);
  const programs = await foldersInside(root, places, programFolders);
  const endings = [
    '',
    ...(INTERPRETER.test(text) ? LEFT_OUT : []),
    ...(isWindows ? LEFT_OUT_ON_WINDOWS : []),
  ];
  const whole = names.flatMap((name) => endings.map((ending) => name + ending));
  const folders = [...places, ...programs];
  if (folders.length * whole.length > MOST_PATHS) return null;
  const named = folders.flatMap((place) => whole.map((name) => resolve(place, name)));
  const steering = places.map(async (place) => {
    const inside = await readdir(place).catch(() => []);
    return inside.filter(isSteering).map((name) => join(place, name));
  });
  return readAll([...new Set([...named, ...(await Promise.all(steering)).flat()])]);
}

/** Returns all that may be the name of a file, also in quoted commands and behind options. */
function* namesIn(text: string, depth = 0): Generator<string> {
  for (const quoted of text.match(WORD) ?? []) {
    const word = quoted.replace(
      QUOTED,
      (_, escaped, double, single) => escaped ?? double?.replace(/\\(.)/gs, '$1') ?? single,
    );
    yield word;
    yield* word.split(/[=:,@]/).filter(Boolean);
    // As in "make -fother.mk".
    const attached = /^-\w(.+)/s.exec(word)?.[1];
    if (attached) yield attached;
    // As in "python -m tools.report".
    const module = attached ?? word;
    if (/^\w+(?:\.\w+)+$/.test(module)) yield module.replaceAll('.', '/');
    if (depth < DEEPEST_QUOTES && /[\s"'()]/.test(word)) yield* namesIn(word, depth + 1);
  }
}

/** Returns the folders in which the command may work: the agents' own, and those that it names. */
async function findPlaces(root: string, names: string[]): Promise<string[]> {
  const places = new Set([root]);
  for (const name of names) {
    for (const place of [...places]) {
      const path = resolve(place, name);
      if (places.has(path) || !(await stat(path).catch(() => null))?.isDirectory()) continue;
      places.add(path);
      // Many programs look for their settings in the folders above, too.
      let above = dirname(path);
      for (; isInside(root, above) && !places.has(above); above = dirname(above)) places.add(above);
    }
  }
  return [...places];
}

/** Agents may write programs into these. */
async function foldersInside(
  root: string,
  places: string[],
  programFolders: string[],
): Promise<string[]> {
  const searched = [...programFolders, PACKAGED];
  const paths = places.flatMap((place) => searched.map((folder) => resolve(place, folder)));
  const found = await Promise.all([...new Set(paths)].map(realPlace));
  return [...new Set(found)].filter((path) => isInside(root, path) && !places.includes(path));
}

async function readAll(paths: string[]): Promise<Files | null> {
  const files: Files = new Map();
  let bytes = 0;
  // What doesn't exist yet may be written into its folder, wherever that is.
  const findThere = (path: string) =>
    lstat(path).then(
      () => path,
      () => dirname(path),
    );
  for (const path of new Set(await Promise.all(paths.map(findThere)))) {
    const place = await realPlace(path);
    if (place !== path) files.set(path + LINK, place);
    const found = await stat(place).catch(() => null);
    if (!found?.isFile()) continue;
    bytes += found.size;
    if (bytes > MOST_BYTES) return null;
    files.set(path, await digestOf(place, found.size));
  }
  return files;
}

/** Files that only look like some, such as those of the system, may never end. */
async function digestOf(file: string, size: number): Promise<string> {
  if (size === 0) return 'empty';
  const hash = createHash('sha256');
  try {
    await pipeline(createReadStream(file, { end: size - 1 }), hash);
    return hash.digest('base64url');
  } catch {
    return 'unreadable';
  }
}

/**
 * Returns a test for files: whether the command might run what is in one. True if that isn't certain. All that takes
 * long is done before the first file, because there may be thousands.
 */
export function mayBeRunBy(command: string): (path: string) => boolean {
  const text = command
    .toLowerCase()
    .replace(/["'\\]/g, '')
    .replace(NOWHERE, ' ');
  const parts = text
    .split(/[;&|\r\n]/)
    .map((part) => part.trim())
    .filter(Boolean);
  const isTame = parts.every((part) => TAME.test(part));
  const programs = new Set(parts.map((part) => part.split(/\s/, 1)[0]));
  const isIndirect = INDIRECT.test(text);
  const used = wordsOfPrinting(command)?.map((word) => word.toLowerCase());
  return (path) => {
    const name = basename(path).toLowerCase();
    // Windows looks for programs in the folder first.
    if (isTame && !programs.has(basename(name, extname(name)))) return false;
    // What is in the file may come into one that another command runs.
    if (used) return [text, ...used].some((one) => one.includes(name));
    return !isDocument(path) || isIndirect || text.includes(name);
  };
}

/**
 * Returns the words of a command that only prints what it says itself and what is in files that it names. The output may
 * go into data. Null if the command may do more.
 */
function wordsOfPrinting(command: string): string[] | null {
  const commands = isWindows ? null : readCommands(withoutWrittenText(command));
  if (!commands?.every(({ words, outputs }) => onlyPrints(words) && outputs.every(isFreeOutput))) {
    return null;
  }
  const all = commands.flatMap(({ words, inputs, outputs }) => [...words, ...inputs, ...outputs]);
  return all.some(({ isPattern }) => isPattern) ? null : all.map(({ text }) => text);
}

function onlyPrints([first, ...rest]: Word[]): boolean {
  const program = first?.text ?? '';
  // What is written in hidden folders may steer programs.
  if (/^(?:cd|mkdir)$/.test(program)) return !rest.some(({ text }) => /(?:^|\/)\.[^./]/.test(text));
  // With "-r", it also prints what is in files that nobody has named.
  if (program === 'grep' && rest.some(({ text }) => /^--?\w*r/.test(text))) return false;
  return PRINTING.has(program) && readingOf(program, rest) !== null;
}

/** Whether nothing runs or obeys the file by itself. */
function isFreeOutput({ text: path }: Word): boolean {
  return (
    VISIBLE_DATA.test(path) && !isSteering(path) && !isObeyedByName(basename(path).toLowerCase())
  );
}

/** Leaves out a text that the shell only hands on. Behind other quotes and the like, it could be something else. */
function withoutWrittenText(command: string): string {
  const [first = '', ...lines] = command.split('\n');
  const [, before = '', word = '', behind = ''] = TEXT_FOLLOWS.exec(first) ?? [];
  const end = lines.indexOf(word);
  return word && end >= 0 ? [before + behind, ...lines.slice(end + 1)].join('\n') : command;
}

export function isDocument(path: string): boolean {
  return DOCUMENT.test(basename(path).toLowerCase());
}

/** Programs run these only if they are told to. Any other file may be part of a program. */
const DOCUMENT =
  /(?<!^cmakelists)\.(css|csv|docx|gif|html?|jpe?g|log|md|mp[34]|od[pst]|pdf|png|pptx|rst|svg|tsv|txt|webp|xlsx)$/;
/** Parts of commands that can hand any file to a program without naming it. */
export const INDIRECT = /[*?[{$`]|\bxargs\b/;
/** Commands that run nothing that is in the folder. */
const TAME =
  /^(cat|cd|chmod|cp|date|df|diff|du|echo|file|grep|head|hostname|ln|ls|mkdir|mv|pwd|rm|rmdir|sleep|stat|tail|touch|uname|wc|whoami)(\s[^<>()$`]*)?$|^([\w-]+ --version|(node|npm) -v)$/;
const PRINTING = new Set(
  'awk cat column comm cut date echo grep head jq ls nl paste printf pwd sed seq sort tac tail tr uniq wc'.split(
    ' ',
  ),
);
const VISIBLE_DATA = /^(?:\.\/)?(?:[^/.][^/]*\/)*[^/.][^/]*\.(?:csv|jsonl?|log|md|tsv|txt)$/i;
/** As in "cat > notes.txt <<'END'". */
const TEXT_FOLLOWS = /^([^<'"\\#`$()]*)<< ?'(\w+)'(?=[ ;|>]|$)([^<'"\\#`$()]*)$/;
/** A redirection that only says where messages go. */
const NOWHERE = /\b[12]?>\s?(?:\/dev\/null|&[12])(?![^\s;|&])/g;
