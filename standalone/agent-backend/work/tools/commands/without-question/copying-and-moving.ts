import { lstat, readdir, stat } from 'node:fs/promises';
import { basename, dirname, join, resolve } from 'node:path';
import { literalPattern } from '#api/literal-pattern.ts';
import { isInside, realPlace } from '#disk/inside.ts';
import { effectOfWriting } from '../../../approvals/files-programs-obey.ts';
import { type ConnectorProgram, plainPath } from '../../../approvals/files-run-by-connectors.ts';
import { readCommands, type Word } from '../../shell-words.ts';
import { mayFindOthers, onlyReads } from './only-looking.ts';
import { type Place, placeCommands, staysInside } from './where-they-run.ts';

/** What a command makes in the agents' folder by nothing but `mkdir`, `cp` and `mv`. */
export interface Arrangement {
  /** The new files and folders, without what is in them. */
  places: string[];
  /** Whether it moves files that were there. */
  moves: boolean;
}

interface Surroundings {
  folder: string;
  /** Where the shell finds programs. */
  programFolders: Promise<string[]>;
  /** What the user's connectors run. */
  programs: ConnectorProgram[];
}

const OPTIONS = new Map([
  ['mkdir', /^-[pv]+$/],
  ['mv', /^-[nv]+$/],
  ['cp', /^-[Ranprv]+$/],
]);
/** Whoever moves more at once is asked. */
const MOST_ENTRIES = 300;

/**
 * Returns what a command makes, or null if it may do anything else than make folders, and copy and move plain files to
 * where nothing is yet.
 */
export async function arrangementOf(
  command: string,
  { folder, programFolders, programs }: Surroundings,
  platform = process.platform,
): Promise<Arrangement | null> {
  if (platform === 'win32') return null;
  const written = readCommands(command);
  if (!written?.some(({ words }) => OPTIONS.has(words[0]?.text ?? ''))) return null;
  const root = await realPlace(folder);
  const commands = await placeCommands(written, root);
  if (!commands) return null;
  const arranging = new Arranging(root, programs);
  for (const one of commands) {
    const { program, rest, folders } = one;
    const [place = root, ...others] = folders;
    if (others.length > 0) return null;
    const isFine = OPTIONS.has(program)
      ? await arranging.follow(program, rest, place)
      : program !== 'git' && (await onlyReads(one, { root, folder: place }));
    if (!isFine) return null;
  }
  if (await mayFindOthers(commands, root, await programFolders)) return null;
  const moves = commands.some(({ program }) => program === 'mv');
  return { places: [...arranging.folders, ...arranging.added], moves };
}

/** Goes through the parts of a command, of which each finds what the earlier ones have made. */
class Arranging {
  readonly folders = new Set<string>();
  readonly added = new Set<string>();

  constructor(
    private readonly root: string,
    private readonly programs: ConnectorProgram[],
  ) {}

  /** Returns false if the command may do more. */
  async follow(program: string, words: Word[], folder: string): Promise<boolean> {
    const place = { root: this.root, folder };
    const names = words.filter(({ text }) => !text.startsWith('-'));
    const options = words.filter((word) => !names.includes(word));
    if (!options.every(({ text }) => OPTIONS.get(program)?.test(text))) return false;
    if (!(await Promise.all(names.map((word) => staysInside(word, place)))).every(Boolean)) {
      return false;
    }
    if (program === 'mkdir') {
      for (const word of names) if (!(await this.makeFolder(word, place))) return false;
      return names.length > 0;
    }
    const target = names.pop();
    const sources = (await Promise.all(names.map((word) => filesFor(word, folder)))).flat();
    if (!target || target.isPattern || sources.length === 0) return false;
    return this.bring(sources, target, place);
  }

  private async makeFolder({ text, isPattern }: Word, { folder }: Place): Promise<boolean> {
    if (isPattern) return false;
    let path = await realPlace(resolve(folder, text));
    while (!(await exists(path))) {
      if (!(await this.isPlain(path)) || this.isAdded(path)) return false;
      this.folders.add(path);
      path = dirname(path);
    }
    return true;
  }

  private async bring(sources: string[], target: Word, { folder }: Place): Promise<boolean> {
    const given = await realPlace(resolve(folder, target.text));
    const isFolder =
      this.folders.has(given) || (await stat(given).catch(() => null))?.isDirectory() === true;
    if (!isFolder && (sources.length > 1 || target.text.endsWith('/'))) return false;
    for (const source of sources) {
      // Some systems then take what is in the folder, which may replace something.
      if (/(^|\/)\.{0,2}$/.test(source)) return false;
      const path = resolve(folder, source);
      const from = join(await realPlace(dirname(path)), basename(path));
      const to = isFolder ? join(given, basename(from)) : given;
      if ((await exists(to)) || this.isAdded(to) || isInside(from, to)) return false;
      if (!(await this.arePlain(from, to))) return false;
      this.added.add(to);
    }
    return true;
  }

  /** Some disks don't tell "Tea" from "tea". */
  private isAdded(path: string): boolean {
    return [...this.added].some((one) => isInside(plainPath(one), plainPath(path)));
  }

  /** Whether nothing in a file or folder steers programs, neither where it is nor where it comes. */
  private async arePlain(from: string, to: string): Promise<boolean> {
    const left = [''];
    for (let count = 0; left.length > 0; count += 1) {
      const path = left.pop() ?? '';
      const place = join(from, path);
      const stats = await lstat(place).catch(() => null);
      if (count >= MOST_ENTRIES || !(stats?.isFile() || stats?.isDirectory())) return false;
      if (!(await this.isPlain(place)) || !(await this.isPlain(join(to, path)))) return false;
      if (stats.isDirectory()) left.push(...(await readdir(place)).map((name) => join(path, name)));
    }
    return true;
  }

  private async isPlain(path: string): Promise<boolean> {
    return (await effectOfWriting(path, this.root, this.programs)).kind === 'write';
  }
}

/** Returns the files that the shell puts in the place of a word. */
async function filesFor({ text, isPattern }: Word, folder: string): Promise<string[]> {
  if (!isPattern) return [text];
  const [, parent = '', name = ''] = /^(.*\/)?([^/]*)$/s.exec(text) ?? [];
  // Such patterns are rare, and would take long.
  if (/[*?[]/.test(parent) || /\[|(\*.*){3}/s.test(name)) return [''];
  const pattern = literalPattern(name).replace(/\\\*/g, '.*').replace(/\\\?/g, '.');
  const entries = await readdir(resolve(folder, parent)).catch(() => []);
  return entries
    .filter((entry) => new RegExp(`^(?!\\.)${pattern}$`, 'su').test(entry))
    .map((entry) => parent + entry);
}

async function exists(path: string): Promise<boolean> {
  return (await lstat(path).catch(() => null)) !== null;
}
