import { existsSync } from 'node:fs';
import { homedir } from 'node:os';
import { basename, isAbsolute, join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { McpServer } from '#api/backend.ts';
import { normalizeConnectorArgs } from '#api/connectors.ts';

/** Stands for the agents' folder in words, because its name may hold blanks, quotes or commas. */
const FOLDER = '/\uE000';

/**
 * Returns the words of a connector's command line, and behind them its variables, each as "NAME=value". `folders` are
 * paths of the agents' folder.
 */
export function wordsOf({ command, args, env }: McpServer, folders: string[]): string[] {
  if (typeof command !== 'string') return [];
  const variables = Object.entries(env ?? {}).map(([name, value]) => `${name}=${value}`);
  const words = [command, ...normalizeConnectorArgs(args), ...variables].flatMap((text) =>
    splitCommand(text, folders),
  );
  // "--directory=tool" says the same as "--directory tool".
  return outsideContainer(words.flatMap((word) => word.split(/(?<=^--[\w-]+)=/)));
}

/** Returns the name of the program that a word starts, if it does. */
export function nameOf(program: string): string {
  return basename(program.replaceAll('\\', '/')).replace(/\.(?:exe|cmd|bat)$/i, '');
}

/** Returns the paths in one of these words. The agents' folder is `root`, and the connector starts in `start`. */
export function placesIn(word: string, root: string, start: string | undefined): string[] {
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
