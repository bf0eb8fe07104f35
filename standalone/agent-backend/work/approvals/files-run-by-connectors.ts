import { stat } from 'node:fs/promises';
import { dirname, extname, join, relative, sep } from 'node:path';
import type { McpServer } from '#api/backend.ts';
import { isInside, realPlace } from '#disk/inside.ts';
import { nameOf, placesIn, wordsOf } from './connector-words.ts';
import { isDocument } from './may-run.ts';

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
