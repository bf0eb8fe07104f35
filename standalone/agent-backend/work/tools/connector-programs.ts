import { existsSync } from 'node:fs';
import { stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import { basename, dirname, extname, isAbsolute, join, relative, resolve, sep } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { McpServer } from '#api/backend.ts';
import { normalizeConnectorArgs } from '#api/connectors.ts';
import { isInside, realPlace } from '#disk/inside.ts';
import { isDocument } from './may-run.ts';

/** What a connector runs, as a real path. Of a folder, all but the documents is part of it. */
export interface ConnectorProgram {
  connector: string;
  place: string;
}

/**
 * Folders that follow these, or the options behind these, hold what is run. Those behind the name of a
 * program are its own, and mostly hold what it works on, as in "npx files --root /home/ann/notes".
 */
const RUNNERS =
  /^(?:node|deno|bunx?|tsx|npx|npm|pnpm|yarn|python[\d.]*|uvx?|poetry|ruby|perl|php|lua|java|go|cargo|dotnet|make|gradle|mvn|just|rake|(?:ba|z)?sh|pwsh|powershell|env|wsl|cd|run|task|exec|install)$/i;
/** Also as in "cd /d". */
const OPTION = /^(?:-|\/[a-z]$)/i;
/** The word behind such an option isn't the program yet. */
const HAS_VALUE = /^(?:--with|--python|--extra|--group|--package|--loglevel|-p)$/;
/** These options of runners say what a program may read, or tell it something. */
const ABOUT_DATA = /^(?:--allow-|-D)/;
/** Variables that say where programs are looked for. */
const LEADS_TO_PROGRAMS =
  /^(?:PATH|PYTHONPATH|NODE_PATH|CLASSPATH|RUBYLIB|PERL5LIB|LD_LIBRARY_PATH|UV_PROJECT)$/i;
/** Files that run, or say what does. Those beside them are parts of the same program. */
const PROGRAM =
  /\.(?:[cm]?[jt]sx?|pyz?|go|rb|pl|php|lua|(?:ba|z)?sh|ps1|bat|cmd|exe|dll|so|dylib|jar|wasm|[cf]sproj)$|[\\/](?:cargo\.toml|pyproject\.toml|pom\.xml|deno\.jsonc?|(?:docker-)?compose\.ya?ml)$/i;

/** Some programs also look for settings and packages in the folders above. */
const FROM_ABOVE: [RegExp, string[]][] = [
  [
    /^(?:node|deno|bunx?|tsx|npx|npm|pnpm|yarn)$|\.[cm]?[jt]sx?$/i,
    ['package.json', 'node_modules'],
  ],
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

/** Stands for the agents' folder in words, because its name may hold blanks, quotes or commas. */
const FOLDER = '/\uE000';

/** Returns what connectors run in this folder. They would run what an agent writes there. */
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

function partsAbove(program: string, root: string, words: string[]): string[] {
  const parts = FROM_ABOVE.filter(([runner]) => words.some((word) => runner.test(nameOf(word))));
  const names = relative(root, program).split(sep);
  const above = names.map((_, index) => join(root, ...names.slice(0, index)));
  return above.flatMap((folder) =>
    parts.flatMap(([, all]) => all.map((name) => join(folder, name))),
  );
}

async function placesRunBy({ cwd }: McpServer, words: string[], root: string): Promise<string[]> {
  if (words.length === 0) return [];
  // Programs also look for their parts in the folder where they start.
  const start = typeof cwd === 'string' && cwd ? [cwd] : [];
  const named = words.flatMap((word, index) =>
    placesIn(word, start).map(async (found) => {
      const place = found.replace(FOLDER, () => root);
      if (index === 0) return foldersOf(place);
      const isRun = saysWhatToRun(words, index);
      const kind = await kindOf(place);
      if (kind === 'folder') return isRun ? [place] : [];
      const hasNoEnding = extname(place) === '';
      const isProgram = PROGRAM.test(place) || (isRun && kind === 'file' && hasNoEnding);
      if (isProgram) return foldersOf(place);
      const isFile = kind === 'file' || !hasNoEnding;
      // Others may be its settings.
      return isRun || (isFile && !isDocument(place)) ? [place] : [];
    }),
  );
  return [...start, ...(await Promise.all(named)).flat()];
}

/** Where a program finds its parts, also if it is only a link. */
async function foldersOf(program: string): Promise<string[]> {
  return [dirname(program), dirname(await realPlace(program))];
}

async function kindOf(place: string): Promise<'folder' | 'file' | null> {
  const stats = await stat(place).catch(() => null);
  return stats && (stats.isDirectory() ? 'folder' : 'file');
}

/** Whether the word at this position can name a program, or where programs are looked for. */
function saysWhatToRun(words: string[], index: number): boolean {
  const [word = '', option = ''] = [words[index], words[index - 1]];
  const variable = /^\w+(?==)/.exec(word)?.[0];
  if (variable) return LEADS_TO_PROGRAMS.test(variable);
  if (ABOUT_DATA.test(word) || ABOUT_DATA.test(option)) return false;
  const before = words
    .slice(0, index)
    .findLast((one, at) => !OPTION.test(one) && !HAS_VALUE.test(words[at - 1] ?? ''));
  return option === '--prefix' || RUNNERS.test(nameOf(before ?? ''));
}

function nameOf(program: string): string {
  return basename(program.replaceAll('\\', '/')).replace(/\.(?:exe|cmd|bat)$/i, '');
}

/**
 * Returns the words of the command line, and behind them the variables, each as "NAME=value". `folders`
 * are paths of the agents' folder.
 */
function wordsOf({ command, args, env }: McpServer, folders: string[]): string[] {
  if (typeof command !== 'string') return [];
  const variables = Object.entries(env ?? {}).map(([name, value]) => `${name}=${value}`);
  const words = [command, ...normalizeConnectorArgs(args), ...variables].flatMap((text) =>
    splitCommand(text, folders),
  );
  // "--directory=tool" says the same as "--directory tool".
  return outsideContainer(words.flatMap((word) => word.split(/(?<=^--[\w-]+)=/)));
}

/** Arguments and variables may hold a whole command, or a path with blanks. */
function splitCommand(text: string, folders: string[]): string[] {
  const inShell = folders.map((folder) => folder.replace(/[\s'&()]/g, '\\$&'));
  const short = [...folders, ...inShell].reduce((rest, one) => rest.replaceAll(one, FOLDER), text);
  const isPath = partsOf(text).some((part) => /[\s"'`&|()]/.test(part) && existsSync(part));
  const words = isPath ? [short] : (short.match(/"[^"]+"|'[^']+'|[^\s"'`;&|()]+/g) ?? []);
  return words.map((word) => word.replace(/^(["'])(.*)\1$/s, '$2'));
}

/** As in "-v ./server:/app" and "type=bind,source=./server,target=/app". */
const MOUNT =
  /^(?:.*\b(?:source|src)=)?([^=,]+)(?::|,(?:.*,)?(?:target|destination|dst)=)(\/[^:,]*)/;

/** Containers know folders of this computer by other names. Returns what would be said without a container. */
function outsideContainer(words: string[]): string[] {
  if (!words.some((word) => /^(?:docker|podman)$/i.test(nameOf(word)))) return words;
  const mounts = words.flatMap((word) => {
    const [, source, target] = MOUNT.exec(word) ?? [];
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

/** A word may hold several paths, or a name and its value. "server.py:app" names an object in the file. */
function partsOf(word: string): string[] {
  return [word, ...word.split(/[=,;]|(?<!^[a-z]|file):/i)];
}

function placesIn(word: string, start: string[]): string[] {
  // As in "-I/home/ann/lib" and "/home/ann/lib/*".
  const parts = partsOf(word).map((part) => part.replace(/^-\w(?=[/~])|[\\/]\*$/g, ''));
  return [...new Set(parts.flatMap((part) => placeOf(part, start) ?? []))];
}

/** Returns null for what can't be a path, or leads nowhere without a folder to start in. */
function placeOf(word: string, [start]: string[]): string | null {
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
