import { createHash } from 'node:crypto';
import { relative, sep } from 'node:path';
import { inParallel } from '#api/in-parallel.ts';
import { git, parts, runGit } from '../versions/git.ts';
import { applyDifference } from './apply-difference.ts';
import { type FileState, type FolderCopies, isTextIn } from './folder-copies.ts';
import type { HeadMove, HeadMoves } from './head-logs.ts';
import { digestOf } from './run-copies.ts';

const FILES_AT_ONCE = 16;
const NO_OBJECT = /^0+$/;

/** A file that may only have been in the folder while nobody looked. */
interface CommittedFile extends Pick<FileState, 'size' | 'modifiedAt' | 'isText'> {
  digest: string;
  bytes: Buffer;
}

type File = FileState | CommittedFile | null;

/** What a file was and what it became. */
export type Difference = [old: File, now: File];

interface Place {
  folder: string;
  copies: FolderCopies;
  /** The folder's files before the command. */
  before: ReadonlyMap<string, FileState>;
}

/**
 * Corrects what seems to be the work of a command that made a repository check out other commits. Files that only
 * came or went with a commit are left out. What the command has committed itself is added, even if it then went
 * back to another branch. A file counts as brought only if the commits have its old and its new content, so that
 * whatever was lost stays visible. Uncommitted lines may be in both.
 */
export async function correctByCommits(
  differences: Map<string, Difference>,
  moves: HeadMoves,
  { folder, copies, before }: Place,
): Promise<void> {
  const history = await readHistory(moves, folder);
  const objects = new Objects(moves.top, copies);
  const paths = new Set([...differences.keys(), ...history.written.keys()]);
  await inParallel(paths, FILES_AT_ONCE, async (path) => {
    if (history.unclear.has(path)) return;
    const unchanged = before.get(path) ?? null;
    const found = differences.get(path) ?? [unchanged, unchanged];
    const own = await findOwn(path, found, history, objects);
    if (own) differences.set(path, own);
    else differences.delete(path);
  });
}

/** Returns what the command itself has done to the file, or null. */
async function findOwn(
  path: string,
  [was, is]: Difference,
  { old, now, merging, written }: History,
  objects: Objects,
): Promise<Difference | null> {
  const own = written.get(path);
  const inCommits = [now, ...merging].map((files) => objects.has(files.get(path), path, is));
  const isCommitted = (await Promise.all(inCommits)).includes(true);
  if (!(await objects.has(old.get(path), path, was))) {
    const isOnlyBrought = !isCommitted && own?.first === own?.last;
    const commits = [old.get(path), now.get(path)];
    if (isOnlyBrought && (await objects.haveSameEdits(commits, path, [was, is]))) return null;
    // Nobody had committed these lines. They are lost, unless the command has done so.
    const isSaved = own && isCommitted && (await objects.has(own.last, path, was));
    return isSaved || was === is ? null : [was, is];
  }
  // Also if the command has made no commit with this file.
  if (isCommitted && own?.first === own?.last) return null;
  const read = (id: string | undefined) => {
    if (id === old.get(path)) return was;
    return isCommitted && id === now.get(path) ? is : objects.read(id, path, was ?? is);
  };
  return Promise.all([read(own ? own.first : now.get(path)), isCommitted ? read(own?.last) : is]);
}

/** The ids of files' contents, by their path in the folder. */
type Files = Map<string, string>;

interface History {
  /** What was checked out before and after the command. */
  old: Files;
  now: Files;
  /** What an unfinished merge brings. */
  merging: Files[];
  /** The contents before the first commit that the command has made, and after the last one. */
  written: Map<string, { first: string | undefined; last: string | undefined }>;
  /** The files that were changed in other ways, such as by a reset. */
  unclear: Set<string>;
}

async function readHistory(
  { top, from, to, moves, merging }: HeadMoves,
  folder: string,
): Promise<History> {
  const pathOf = pathsBetween(top, folder);
  const [old = new Map(), now = new Map(), ...others] = await Promise.all(
    [from, to, ...merging].map((commit) => listFiles(top, commit, pathOf)),
  );
  const history: History = { old, now, merging: others, written: new Map(), unclear: new Set() };
  for (const move of moves) {
    if (move.kind === 'brought') continue;
    for (const { path, first, last } of await changesOf(top, move, pathOf)) {
      if (move.kind === null) history.unclear.add(path);
      else history.written.set(path, { first, ...history.written.get(path), last });
    }
  }
  return history;
}

type PathOf = (path: string) => string | null;

/** Returns a function that turns paths in the repository into those in the folder, if the file is there. */
function pathsBetween(top: string, folder: string): PathOf {
  const [down, up] = [relative(folder, top), relative(top, folder)].map((path) =>
    path ? `${path.replaceAll(sep, '/')}/` : '',
  );
  if (!down?.startsWith('../')) return (path) => `${down}${path}`;
  return (path) => (path.startsWith(up ?? '') ? path.slice(up?.length) : null);
}

async function listFiles(top: string, commit: string, pathOf: PathOf): Promise<Files> {
  if (NO_OBJECT.test(commit)) return new Map();
  const lines = parts(await git(top, ['ls-tree', '-r', '-z', '--full-tree', commit]));
  return new Map(
    lines.flatMap((line): [string, string][] => {
      const [, id = '', name = ''] = /^\d+ blob (\S+)\t(.*)$/s.exec(line) ?? [];
      const path = id && pathOf(name);
      return path ? [[path, id]] : [];
    }),
  );
}

/** Of a merge, returns only what is in none of the merged commits. */
async function changesOf(top: string, { from, to, isMerge }: HeadMove, pathOf: PathOf) {
  const commits = isMerge ? ['-c', to] : NO_OBJECT.test(from) ? ['--root', to] : [from, to];
  const argv = ['diff-tree', '-r', '-z', '--raw', '--no-renames', '--no-commit-id', '--no-abbrev'];
  const fields = parts(await git(top, [...argv, ...commits]));
  return fields.flatMap((about, index) => {
    const path = index % 2 === 0 && pathOf(fields[index + 1] ?? '');
    if (!path) return [];
    const ids = about.split(' ').filter((field) => field.length >= 40);
    const [first, last] = [ids[0], ids.at(-1)].map((id = '') =>
      NO_OBJECT.test(id) ? undefined : id,
    );
    return [{ path, first, last }];
  });
}

/** The contents that a repository has stored, compared with files as they are in the folder. */
class Objects {
  constructor(
    private readonly top: string,
    private readonly copies: FolderCopies,
  ) {}

  /** Whether this is the file's content. Without an id, whether there is no file. */
  async has(id: string | undefined, path: string, file: File): Promise<boolean> {
    if (!id || !file) return !id && !file;
    const bytes = await this.bytesOf(path, file);
    const isIt = (content: Buffer) => idOf(content, id.length) === id;
    if (bytes && (isIt(bytes) || (file.isText && isIt(withPlainEnds(bytes))))) return true;
    const { digest, size } = file;
    if (!digest) return false;
    // Git itself only has such a note about files that are stored elsewhere.
    const note = `version https://git-lfs.github.com/spec/v1\noid sha256:${digest}\nsize ${size}\n`;
    return isIt(Buffer.from(note)) || (!bytes && digestOf(await this.readObject(id)) === digest);
  }

  /** `alike` is the file at another time. */
  async read(id: string | undefined, path: string, alike: File): Promise<File> {
    if (!id) return null;
    const stored = await this.readObject(id);
    const other = alike && 'place' in alike ? await this.copies.read(path, alike) : null;
    const isText = isTextIn(stored);
    const bytes = isText && other?.includes('\r\n') ? withWindowsEnds(stored) : stored;
    const modifiedAt = Date.now();
    return { size: bytes.length, modifiedAt, isText, digest: digestOf(bytes), bytes };
  }

  /** Whether a text differs from both contents in the same lines, as when a stash is applied to another commit. */
  async haveSameEdits(
    ids: (string | undefined)[],
    path: string,
    [was, is]: Difference,
  ): Promise<boolean> {
    if (!was?.isText || !is?.isText || ids.includes(undefined)) return false;
    const [old, now, before, after] = await Promise.all([
      ...ids.map(async (id) => this.bytesOf(path, await this.read(id, path, was))),
      this.bytesOf(path, was),
      this.bytesOf(path, is),
    ]);
    if (!old || !now || !before || !after) return false;
    return (await applyDifference([old, before], now))?.equals(after) === true;
  }

  /** Returns null if they aren't known any more. */
  private async bytesOf(path: string, file: File): Promise<Buffer | null> {
    if (!file) return null;
    return 'bytes' in file ? file.bytes : this.copies.read(path, file);
  }

  private async readObject(id: string): Promise<Buffer> {
    return (await runGit(this.top, ['cat-file', 'blob', id])).stdout;
  }
}

function idOf(content: Buffer, length: number): string {
  const hash = createHash(length === 40 ? 'sha1' : 'sha256');
  return hash.update(`blob ${content.length}\0`).update(content).digest('hex');
}

/** Git for Windows stores the ends of lines in this way, and changes them in the folder. */
function withPlainEnds(text: Buffer): Buffer {
  return Buffer.from(text.toString('latin1').replaceAll('\r\n', '\n'), 'latin1');
}

function withWindowsEnds(text: Buffer): Buffer {
  return Buffer.from(text.toString('latin1').replace(/\r?\n/g, '\r\n'), 'latin1');
}
