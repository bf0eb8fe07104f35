import { existsSync } from 'node:fs';
import { stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import { basename, dirname, extname, isAbsolute, join, relative, resolve, sep } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { McpServer } from '#api/backend.ts';
import { normalizeConnectorArgs } from '#api/connectors.ts';
import { isInside, realPlace } from '#disk/inside.ts';
import { isDocument } from './files-run-by-command.ts';

/** What a connector runs, as a real path. Of a folder, all but the documents is part of it. */
export interface ConnectorProgram {
  connector: string;
  place: string;
}

/**
 * Returns what connectors run in this folder. They would run what an agent writes there. It is the folder where a
 * connector starts, those of the programs that its command names, and the files with their settings. Other folders
 * that it names only count where it says what to run, as in "python3 /home/ann/tool". They mostly hold what the program
 * works on, as in "npx files --root /home/ann/notes".
 */
export async function findPrograms(
  servers: Record<string, McpServer>,
  folder: string,
): Promise<ConnectorProgram[]> {
  const root = await realPlace(folder);
  const found = Object.entries(servers).map(async ([connector, server]) => {
    const words = wordsOf(server, [folder, root]);
    const places = await Promise.all((await placesRunBy(server, words, root)).map(realPlace));
    const inside = places.filter((place) => isInside(root, place));
    const above = inside.map(async (place) =>
      (await kindOf(place)) === 'folder' ? partsAbove(place, root, words) : [],
    );
    const all = new Set([...inside, ...(await Promise.all(above)).flat()]);
    return [...all].map((place) => ({ connector, place }));
  });
  return (await Promise.all(found)).flat();
}

/** Whether writing the file changes the program. Both must be real paths. */
export function isPartOf(program: ConnectorProgram, path: string): boolean {
  const [place, file] = [plainPath(program.place), plainPath(path)];
  return file === place || (isInside(place, file) && !isDocument(file));
}

/**
 * Makes paths equal that may lead to the same file: many systems ignore the case of names, and Windows
 * also dots and blanks at their end.
 */
export function plainPath(path: string): string {
  return path.toLowerCase().replace(/(?<=[^\\/. ])[. ]+(?=[\\/]|$)/g, '');
}

async function placesRunBy({ cwd }: McpServer, words: string[], root: string): Promise<string[]> {
  if (words.length === 0) return [];
  // Programs also look for their parts in the folder where they start.
  const start = typeof cwd === 'string' && cwd ? cwd : undefined;
  const named = words.flatMap((word, index) =>
    placesIn(word, root, start).map((place) =>
      index === 0 ? foldersOf(place) : partsAt(place, saysWhatToRun(words, index)),
    ),
  );
  return [...(start ? [start] : []), ...(await Promise.all(named)).flat()];
}

/** Returns what belongs to the program if the words behind it name this place. */
async function partsAt(place: string, isRun: boolean): Promise<string[]> {
  const kind = await kindOf(place);
  if (kind === 'folder') return isRun ? [place] : [];
  const hasNoEnding = extname(place) === '';
  const isProgram =
    PROGRAM.test(place) || PROJECT.test(place) || (isRun && kind === 'file' && hasNoEnding);
  if (isProgram) return foldersOf(place);
  const isFile = kind === 'file' || !hasNoEnding;
  // Other files may be the program's settings.
  return isRun || (isFile && !isDocument(place)) ? [place] : [];
}

/** Files that run. Those beside them are parts of the same program. */
const PROGRAM =
  /\.(?:[cm]?[jt]sx?|pyz?|go|rb|pl|php|lua|(?:ba|z)?sh|ps1|bat|cmd|exe|dll|so|dylib|jar|wasm)$/i;
/** Files that say what runs. */
const PROJECT =
  /\.[cf]sproj$|[\\/](?:cargo\.toml|pyproject\.toml|pom\.xml|deno\.jsonc?|(?:docker-)?compose\.ya?ml)$/i;

/** Where a program finds its parts, also if it is only a link. */
async function foldersOf(program: string): Promise<string[]> {
  return [dirname(program), dirname(await realPlace(program))];
}

async function kindOf(place: string): Promise<'folder' | 'file' | null> {
  const stats = await stat(place).catch(() => null);
  return stats && (stats.isDirectory() ? 'folder' : 'file');
}

const NODE = /^(?:node|deno|bunx?|tsx|npx|npm|pnpm|yarn)$/i;
/** These run what follows them, or what the options behind them name. Options behind other programs are their own. */
const RUNNERS = [
  NODE,
  /^(?:python[\d.]*|uvx?|poetry|ruby|perl|php|lua|java|go|cargo|dotnet)$/i,
  /^(?:make|gradle|mvn|just|rake)$/i,
  /^(?:(?:ba|z)?sh|pwsh|powershell|env|wsl|cd)$/i,
  // As in "uv run tool".
  /^(?:run|task|exec|install)$/i,
];
/** Variables that say where programs are looked for. */
const LEADS_TO_PROGRAMS =
  /^(?:PATH|PYTHONPATH|NODE_PATH|CLASSPATH|RUBYLIB|PERL5LIB|LD_LIBRARY_PATH|UV_PROJECT)$/i;
/** An option, also as in "cd /d". */
const OPTION = /^(?:-|\/[a-z]$)/i;
/** The word behind such an option isn't the program yet. */
const HAS_VALUE = /^(?:--with|--python|--extra|--group|--package|--loglevel|-p)$/;
/** These options of runners say what a program may read, or tell it something. */
const ABOUT_DATA = /^(?:--allow-|-D)/;

/** Whether the word at this position can name a program, or where programs are looked for. */
function saysWhatToRun(words: string[], index: number): boolean {
  const [word = '', option = ''] = [words[index], words[index - 1]];
  const variable = /^\w+(?==)/.exec(word)?.[0];
  if (variable) return LEADS_TO_PROGRAMS.test(variable);
  if (ABOUT_DATA.test(word) || ABOUT_DATA.test(option)) return false;
  const before = words
    .slice(0, index)
    .findLast((one, at) => !OPTION.test(one) && !HAS_VALUE.test(words[at - 1] ?? ''));
  return option === '--prefix' || RUNNERS.some((runner) => runner.test(nameOf(before ?? '')));
}

const PARTS_OF_NODE = ['package.json', 'node_modules'];
/** Some programs also look for settings and packages in the folders above. */
const FROM_ABOVE: [RegExp, string[]][] = [
  [NODE, PARTS_OF_NODE],
  [/\.[cm]?[jt]sx?$/i, PARTS_OF_NODE],
  [/^deno$/i, ['deno.json', 'deno.jsonc']],
  [/^uv$/i, ['pyproject.toml', 'uv.toml']],
  [/^go$/i, ['go.mod', 'go.work']],
  [/^cargo$/i, ['Cargo.toml']],
  [
    /^dotnet$/i,
    [
      'Directory.Build.props',
      'Directory.Build.targets',
      'Directory.Packages.props',
      'NuGet.config',
    ],
  ],
];

function partsAbove(program: string, root: string, words: string[]): string[] {
  const parts = FROM_ABOVE.filter(([runner]) => words.some((word) => runner.test(nameOf(word))));
  const names = relative(root, program).split(sep);
  const above = names.map((_, index) => join(root, ...names.slice(0, index)));
  return above.flatMap((folder) =>
    parts.flatMap(([, all]) => all.map((name) => join(folder, name))),
  );
}

/** Stands for the agents' folder in words, because its name may hold blanks, quotes or commas. */
const FOLDER = '/\uE000';
/**
 * Returns the words of a connector's command line, and behind them its variables, each as "NAME=value". `folders` are
 * paths of the agents' folder.
 */
function wordsOf({ command, args, env }: McpServer, folders: string[]): string[] {
  if (typeof command !== 'string') return [];
  const variables = Object.entries(env ?? {}).map(([name, value]) => `${name}=${value}`);
  const words = [command, ...normalizeConnectorArgs(args), ...variables].flatMap((text) =>
    splitCommand(text, folders),
  );
  // "--directory=tool" says the same as "--directory tool".
  return outsideContainer(words.flatMap((word) => word.split(/=(?<=^--[\w-]+=)/)));
}

/** Returns the name of the program that a word starts, if it does. */
export function nameOf(program: string): string {
  return basename(program.replaceAll('\\', '/')).replace(/\.(?:exe|cmd|bat)$/i, '');
}

/** Returns the paths in one of these words. The agents' folder is `root`, and the connector starts in `start`. */
function placesIn(word: string, root: string, start: string | undefined): string[] {
  // As in "-I/home/ann/lib" and "/home/ann/lib/*".
  const parts = partsOf(word).map((part) => part.replace(/^-\w(?=[/~])|[\\/]\*$/g, ''));
  const places = new Set(parts.flatMap((part) => placeOf(part, start) ?? []));
  return [...places].map((place) => place.replace(FOLDER, () => root));
}

/** Arguments and variables may hold a whole command, or a path with blanks. */
function splitCommand(text: string, folders: string[]): string[] {
  const inShell = folders.map((folder) => folder.replace(/[\s'&()]/g, '\\$&'));
  const short = [...folders, ...inShell].reduce((rest, one) => rest.replaceAll(one, FOLDER), text);
  const isPath = partsOf(text).some((part) => /[\s"'`&|()]/.test(part) && existsSync(part));
  const words = isPath ? [short] : (short.match(/"[^"]+"|'[^']+'|[^\s"'`;&|()]+/g) ?? []);
  return words.map((word) => word.replace(/^(["'])(.*)\1$/s, '$2'));
}

/** A word may hold several paths, or a name and its value. "server.py:app" names an object in the file. */
function partsOf(word: string): string[] {
  return [word, ...word.split(/[=,;]|(?<!^[a-z]|file):/i)];
}

/** Returns null for what can't be a path, or leads nowhere without a folder to start in. */
function placeOf(word: string, start: string | undefined): string | null {
  try {
    if (/^file:/i.test(word)) return fileURLToPath(word);
  } catch {
    return null;
  }
  const fromHome = /^(?:~|\$HOME|\$\{HOME\})(\/.*)/.exec(word)?.[1];
  if (fromHome) return join(homedir(), fromHome);
  if (isAbsolute(word)) return word;
  return start && /^[^-].*[\\/.]/.test(word) ? resolve(start, word) : null;
}

/** As in "-v ./server:/app". */
const VOLUME = /^(?<source>[^=,]+):(?<target>\/[^:,]*)/;
/** As in "type=bind,source=./server,target=/app", in any order. */
const MOUNT =
  /^(?=.*\b(?:source|src)=(?<source>[^=,]+))(?=.*\b(?:target|destination|dst)=(?<target>\/[^:,]*))/;
/** Containers know folders of this computer by other names. Returns what would be said without a container. */
function outsideContainer(words: string[]): string[] {
  if (!words.some((word) => /^(?:docker|podman)$/i.test(nameOf(word)))) return words;
  const mounts = words.flatMap((word) => {
    const { source, target } = (VOLUME.exec(word) ?? MOUNT.exec(word))?.groups ?? {};
    return source && target ? [{ word, source, target }] : [];
  });
  return words.flatMap((word) => {
    const mount = mounts.find((one) => one.word === word);
    // By custom, images run what is in "app".
    if (mount) return mount.target.endsWith('/app') ? ['cd', mount.source] : [mount.source];
    // What follows are options of the container, not of a program.
    if (word === 'run') return [];
    if (/^(?:-w|--workdir)$/.test(word)) return ['cd'];
    const within = mounts.find(({ target }) => `${word}/`.startsWith(`${target}/`));
    return [within ? within.source + word.slice(within.target.length) : word];
  });
}
