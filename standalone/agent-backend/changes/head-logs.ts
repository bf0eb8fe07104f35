import { closeSync, existsSync, openSync, readFileSync, readSync, statSync } from 'node:fs';
import { dirname, join, resolve } from 'node:path';

/**
 * Where Git notes each time that a repository checks out another commit. A further worktree and a submodule have
 * one, too.
 */
export interface HeadLog {
  /** The folder with the repository's files. */
  top: string;
  gitFolder: string;
  size: number;
}

export interface HeadMove {
  /** Commits. The first one of a repository comes from one that consists of zeros. */
  from: string;
  to: string;
  /** Whether the commit was made here, or existed and only brought its files. Null for others, such as a reset. */
  kind: 'written' | 'brought' | null;
  isMerge: boolean;
}

/** What a command has done to the commit that a repository has checked out. */
export interface HeadMoves {
  top: string;
  /** The commits that were checked out before and after the command. */
  from: string;
  to: string;
  moves: HeadMove[];
  /** The commits whose files an unfinished merge or rebase brings. */
  merging: string[];
}

/** With the subject of a commit. */
const LONGEST_LINE = 10_000;
const WRITTEN = /^(commit|cherry-pick|revert)\b/;
const BROUGHT = /^(checkout|pull|merge|rebase)\b/;
/** What Git names like this exists only until the user or an agent has solved the conflicts. */
const MERGING = ['MERGE_HEAD', 'REBASE_HEAD'];

/** `inside` are the paths of the repositories in this folder. It can also be a part of one. */
export function findHeadLogs(folder: string, inside: readonly string[]): HeadLog[] {
  const tops = inside.map((path) => resolve(folder, path));
  const around = inside.includes('') ? null : findTopAbove(folder);
  return [...(around ? [around] : []), ...tops].flatMap((top) => {
    const gitFolder = gitFolderOf(top);
    return gitFolder ? [{ top, gitFolder, size: sizeOf(join(gitFolder, 'logs', 'HEAD')) }] : [];
  });
}

/** Returns what has happened since then, for each repository in which anything has. */
export function readHeadMoves(logs: HeadLog[]): HeadMoves[] {
  return logs.flatMap(({ top, gitFolder, size }) => {
    const log = join(gitFolder, 'logs', 'HEAD');
    const moves = readMoves(log, size);
    const merging = MERGING.flatMap((name) => readCommit(join(gitFolder, name)));
    if (moves.length === 0 && merging.length === 0) return [];
    const to = readMoves(log, Math.max(0, sizeOf(log) - LONGEST_LINE)).at(-1)?.to;
    return to ? [{ top, from: moves[0]?.from ?? to, to, moves, merging }] : [];
  });
}

function readMoves(log: string, start: number): HeadMove[] {
  return readFrom(log, start).split('\n').flatMap(readMove);
}

function readMove(line: string): HeadMove[] {
  const [, from, to, action] = /^([\da-f]{40,64}) ([\da-f]{40,64}) [^\t]*\t(.*)/.exec(line) ?? [];
  if (!from || !to || action === undefined) return [];
  const kind = WRITTEN.test(action) ? 'written' : BROUGHT.test(action) ? 'brought' : null;
  return [{ from, to, kind, isMerge: action.startsWith('commit (merge)') }];
}

function readCommit(file: string): string[] {
  return existsSync(file) ? [readFileSync(file, 'utf8').trim().slice(0, 64)] : [];
}

function findTopAbove(folder: string): string | null {
  const parent = dirname(folder);
  if (parent === folder) return null;
  return existsSync(join(parent, '.git')) ? parent : findTopAbove(parent);
}

/** A submodule or a further worktree only has a file that names the folder. */
function gitFolderOf(top: string): string | null {
  const place = join(top, '.git');
  const found = statSync(place, { throwIfNoEntry: false });
  if (!found?.isFile()) return found ? place : null;
  const [, elsewhere] = /^gitdir: (.+)/.exec(readFileSync(place, 'utf8')) ?? [];
  return elsewhere ? resolve(top, elsewhere.trim()) : null;
}

function sizeOf(file: string): number {
  return statSync(file, { throwIfNoEntry: false })?.size ?? 0;
}

function readFrom(file: string, start: number): string {
  const length = sizeOf(file) - start;
  // Git has forgotten old lines.
  if (length <= 0) return '';
  const descriptor = openSync(file, 'r');
  try {
    const bytes = Buffer.alloc(length);
    return bytes.toString('utf8', 0, readSync(descriptor, bytes, 0, length, start));
  } finally {
    closeSync(descriptor);
  }
}
