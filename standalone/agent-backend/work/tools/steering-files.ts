import { existsSync } from 'node:fs';
import { stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import {
  basename,
  delimiter,
  dirname,
  extname,
  isAbsolute,
  join,
  relative,
  resolve,
  sep,
} from 'node:path';
import { fileURLToPath } from 'node:url';
import type { McpServer } from '#api/backend.ts';
import { normalizeConnectorArgs } from '#api/connectors.ts';
import { isInside, realPlace } from '#disk/inside.ts';
import { say } from '../../../texts/index.ts';
import { isDocument } from './may-run.ts';
import type { Approval } from './tool.ts';

/** What a connector runs, as a real path. Of a folder, all but the documents is part of it. */
export interface ConnectorProgram {
  connector: string;
  place: string;
}

/** Says what writing a file in the agents' folder `root` does. Both must be real paths. */
export async function effectOfWriting(
  place: string,
  root: string,
  programs: ConnectorProgram[],
): Promise<Pick<Approval, 'kind' | 'key' | 'covers'>> {
  const one = {
    key: `write ${place}`,
    covers: say('A yes for the task covers only this file.'),
  };
  const shown = relative(root, place).replaceAll(sep, '/');
  if (!isInside(root, place) || (await maySteerPrograms(place, shown)))
    return { kind: 'act', ...one };
  const program = isDocument(place)
    ? undefined
    : programs.find((program) => isInside(program.place, place));
  if (!program) return { kind: 'write', ...one };
  const { connector: name } = program;
  return {
    kind: 'act',
    key: `change the program of ${name}`,
    covers: say('A yes for the task covers the whole program of the connector {name}.', { name }),
  };
}

/** Where users' programs keep settings, and what starts by itself. Windows leaves out dots and blanks at the end. */
const IN_HOME = /^(?:library|appdata|vimfiles)[. ]*\/|^_g?vimrc[. ]*$/i;
/** The folder for documents, which has them on Windows, has other names in other languages. */
const POWERSHELL =
  /^(?!\.\.)(?:[^/]+\/){1,2}(?:windows)?powershell[. ]*\/(?:(?:[^/]*[_.])?profile\.ps1|modules[. ]*\/)/i;

/**
 * Whether a file may be the settings of a program, which would then do what it says: a hidden one, or
 * one that makes its folder a Git directory. `shown` is its path in the agents' folder.
 */
async function maySteerPrograms(place: string, shown: string): Promise<boolean> {
  // Windows also finds ".git" as "GIT~1", and leaves out dots and blanks at the end.
  if (/(^|\/)(\.|git~\d|head[. ]*$)/i.test(shown)) return true;
  const inHome = relative(await realPlace(homedir()), place).replaceAll(sep, '/');
  if (POWERSHELL.test(inHome)) return true;
  if (IN_HOME.test(inHome) && shown.endsWith(inHome)) return true;
  return /(^|\/)config[. ]*$/i.test(shown) && existsSync(join(dirname(place), 'HEAD'));
}

/** These run the file or the folder that their first argument names. */
const RUNS_ARGUMENT =
  /^(?:node|deno|bun|tsx|python[\d.]*|uv|uvx|npx|bunx|ruby|perl|php|lua|java|sh|bash|zsh|pwsh|powershell)(?:\.exe|\.cmd)?$/i;
const USES_NO_NODE = /^(?:python|uvx?\b|ruby|perl|php|lua|java)/i;
/** What follows is the folder of a program. */
const BEFORE_FOLDER = /^(?:--(?:directory|project|prefix|cwd|from|dir)|-C|cd|run)$/;
const PROGRAM =
  /(?:^|[\\/])[^\\/.]+$|[\\/]cargo\.toml$|\.(?:[cm]?[jt]sx?|pyz?|go|rb|pl|php|lua|(?:ba|z)?sh|ps1|bat|cmd|exe|jar|wasm)$/i;
const LEADS_TO_PROGRAMS =
  /^(?:PATH|PYTHONPATH|NODE_PATH|NODE_OPTIONS|RUBYLIB|PERL5LIB|BASH_ENV|LD_PRELOAD)$/i;

/** Returns what connectors run in this folder. They would run what an agent writes there. */
export async function findPrograms(
  servers: Record<string, McpServer>,
  folder: string,
): Promise<ConnectorProgram[]> {
  const root = await realPlace(folder);
  const found = Object.entries(servers).map(async ([connector, server]) => {
    const places = await Promise.all((await placesRunBy(server)).map(realPlace));
    const inside = places.filter((place) => isInside(root, place));
    const usesNode = !USES_NO_NODE.test(basename(server.command ?? ''));
    const above = inside.map(async (place) =>
      usesNode && (await isFolder(place)) ? partsAbove(place, root) : [],
    );
    const all = [...inside, ...(await Promise.all(above)).flat()];
    return all.map((place) => ({ connector, place }));
  });
  return (await Promise.all(found)).flat();
}

async function isFolder(place: string): Promise<boolean> {
  return (await stat(place).catch(() => null))?.isDirectory() ?? false;
}

/** Node also looks for settings and packages in the folders above a program. */
function partsAbove(program: string, root: string): string[] {
  const names = relative(root, program).split(sep);
  const above = names.map((_, index) => join(root, ...names.slice(0, index)));
  return above.flatMap((folder) => [join(folder, 'package.json'), join(folder, 'node_modules')]);
}

async function placesRunBy({ command, args, cwd, env = {} }: McpServer): Promise<string[]> {
  if (!command) return [];
  const start = typeof cwd === 'string' && cwd ? [cwd] : [];
  const words = normalizeConnectorArgs(args).flatMap(wordsOf);
  const isRunner = RUNS_ARGUMENT.test(basename(command.replaceAll('\\', '/')));
  const first = isRunner ? words.findIndex((word) => !word.startsWith('-')) : -1;
  const named = await Promise.all(
    words.map(async (word, index) => {
      const place = placeOf(word, start);
      if (!place) return [];
      const isRun = index === first || BEFORE_FOLDER.test(words[index - 1] ?? '');
      if (await isFolder(place)) return isRun ? [place] : [];
      // Others may be its settings.
      return isRun || PROGRAM.test(place) ? [dirname(place)] : [place];
    }),
  );
  const own = placeOf(command, start);
  // Programs also look for their parts in the folder where they start.
  return [...start, ...(own ? [dirname(own)] : []), ...named.flat(), ...foldersIn(env, start)];
}

/** Returns where variables let programs look for their parts. */
function foldersIn(variables: Record<string, string>, start: string[]): string[] {
  const named = Object.entries(variables).filter(([name]) => LEADS_TO_PROGRAMS.test(name));
  return named
    .flatMap(([, value]) => value.split(delimiter))
    .flatMap((value) => value.split(/[\s=]+/))
    .flatMap((word) => placeOf(word, start) ?? [])
    .map((place) => (PROGRAM.test(place) && extname(place) ? dirname(place) : place));
}

/** An argument may hold a name and its value, or a whole command. "server.py:app" names an object in the file. */
function wordsOf(given: string): string[] {
  const argument = given.replace(/(\.py):\w+$/, '$1');
  const [, name, value] = /^(--?[\w-]+)=(.+)$/s.exec(argument) ?? [];
  if (name && value) return [name, value];
  return existsSync(argument) ? [argument] : argument.split(/[\s"';&|]+/);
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
