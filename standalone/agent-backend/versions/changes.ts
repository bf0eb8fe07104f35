/*
 * Tells what changed between two commits and reads the files on either side, with Git doing the
 * work. `listChanges` gets all changes from a single `diff-tree` and then asks for the sizes of
 * the files that it lists. `readContents` and `readBytes` both look up a path with `findFile`,
 * which yields an id and a size, so that the size can be checked before `readBlob` loads anything.
 */
import type { GitChangeContent, GitChangedFile, GitChanges } from '#api/git.ts';
import { Refused } from '../../http/routes.ts';
import { say } from '../../texts/index.ts';
import { git, parts, runGit } from './git.ts';

const MOST_FILES = 500;
const LARGEST_TEXT = 2_000_000;
/**
 * Also given to Git as its threshold for big files, beyond which it treats a file as binary and
 * counts no lines.
 */
const LARGEST_FILE = 100_000_000;
/** Git also checks this much of a file to decide whether it is text. */
const LOOKED_AT = 8000;

/** Two commits: the files before and after some work. */
export interface Span {
  folder: string;
  base: string;
  target: string;
}

type Side = 'before' | 'after';

export async function listChanges({ folder, base, target }: Span): Promise<GitChanges> {
  // With `-z`, paths come unquoted and end with a null character. Without renames, each record has
  // exactly one path: a moved file appears as one deleted and one added.
  const output = await git(folder, [
    ...['-c', `core.bigFileThreshold=${LARGEST_FILE}`],
    ...['diff-tree', '-r', '-z', '--raw', '--numstat', '--no-abbrev', '--no-renames'],
    ...['--no-ext-diff', '--no-textconv', '--ignore-submodules=all', '--relative', base, target],
  ]);
  const { files, totals } = readChanges(output);
  // Only the list is cut. The totals still cover every file.
  const shown = files.slice(0, MOST_FILES);
  const sizes = await sizesOf(
    folder,
    shown.flatMap(({ before, after }) => [before, after]),
  );
  return {
    base_commit: base,
    target_commit: target,
    files: shown.map(({ before, after, ...file }) => ({
      ...file,
      before_size: sizes.get(before) ?? null,
      after_size: sizes.get(after) ?? null,
    })),
    totals,
    truncated: files.length > MOST_FILES,
  };
}

export async function readContents(span: Span, path: string): Promise<GitChangeContent> {
  const [before, after] = await Promise.all([
    readSide(span, path, 'before'),
    readSide(span, path, 'after'),
  ]);
  // A file missing on one side is normal, as it was added or deleted. Only when both are missing
  // is the path wrong.
  if (!before && !after) throw new Refused(404, say('File not found'));
  const nothing = { content: null, too_large: false, binary: false };
  return { before: before ?? nothing, after: after ?? nothing };
}

export async function readBytes(span: Span, path: string, side: Side): Promise<Buffer> {
  const file = await findFile(span, path, side);
  if (!file) throw new Refused(404, say('File not found'));
  if (file.size > LARGEST_FILE) throw new Refused(413, say('This file is too large to be shown'));
  return readBlob(span.folder, file.id);
}

type ChangedFile = Omit<GitChangedFile, 'before_size' | 'after_size'> & {
  /** The ids of the file's content. Zeros mean that there is no file. */
  before: string;
  after: string;
};

/**
 * Git first lists the files with the ids of their contents, and then the same files with their
 * numbers of lines.
 */
function readChanges(output: string): {
  files: ChangedFile[];
  totals: { added: number; removed: number };
} {
  const files = new Map<string, ChangedFile>();
  const totals = { added: 0, removed: 0 };
  const fields = parts(output).values();
  // An iterator rather than an array, because the loop body takes the path that follows a raw
  // record from it too.
  for (const field of fields) {
    if (field.startsWith(':')) {
      const [, , before = '', after = '', letter] = field.split(' ');
      const path = fields.next().value ?? '';
      // Any other letter, such as T for a changed type, counts as modified.
      const status = letter === 'A' ? 'added' : letter === 'D' ? 'deleted' : 'modified';
      const unknown = { binary: false, added_lines: null, removed_lines: null };
      files.set(path, { path, status, before, after, ...unknown });
      continue;
    }
    // A path can itself contain tabs, so the rest is joined again: "3\t1\ta\tb.txt" means 3 lines
    // added and 1 removed in "a\tb.txt".
    const [added, removed, ...path] = field.split('\t');
    const file = files.get(path.join('\t'));
    if (!file) continue;
    // Git writes "-" instead of numbers for binary files. Their line counts stay null and don't
    // enter the totals.
    file.binary = added === '-';
    if (file.binary) continue;
    file.added_lines = Number(added);
    file.removed_lines = Number(removed);
    totals.added += file.added_lines;
    totals.removed += file.removed_lines;
  }
  return { files: [...files.values()], totals };
}

async function sizesOf(folder: string, ids: string[]): Promise<Map<string, number>> {
  // Leaves out the ids of zeros, so the missing side of an added or deleted file gets no entry and
  // its size ends up as null.
  const input = ids.filter((id) => /[^0]/.test(id)).join('\n');
  if (!input) return new Map();
  const output = await git(folder, ['cat-file', '--batch-check=%(objectname) %(objectsize)'], {
    input: `${input}\n`,
  });
  const lines = output.trimEnd().split('\n');
  return new Map(
    lines.map((line) => {
      const [id = '', size] = line.split(' ');
      return [id, Number(size)];
    }),
  );
}

async function readSide(span: Span, path: string, side: Side) {
  const file = await findFile(span, path, side);
  if (!file) return null;
  if (file.size > LARGEST_TEXT) return { content: null, too_large: true, binary: false };
  const bytes = await readBlob(span.folder, file.id);
  // A null byte near the start marks the file as binary, and its content is then withheld.
  const binary = bytes.subarray(0, LOOKED_AT).includes(0);
  return { content: binary ? null : bytes.toString(), too_large: false, binary };
}

async function findFile(
  { folder, base, target }: Span,
  path: string,
  side: Side,
): Promise<{ id: string; size: number } | null> {
  // The folder may be part of a larger repository, the rest of which is off limits.
  if (path.startsWith('/') || path.split('/').includes('..'))
    throw new Refused(404, say('File not found'));
  const commit = side === 'before' ? base : target;
  const [line = ''] = parts(await git(folder, ['ls-tree', '-z', '-l', commit, '--', path]));
  // Matches only files, as in "100644 blob 3f2a 120\t" followed by the path, which gives the id
  // 3f2a and the size 120. A folder, or no output at all, gives null.
  const [, id = '', size] = /^\d+ blob (\w+) +(\d+)\t/.exec(line) ?? [];
  return id ? { id, size: Number(size) } : null;
}

async function readBlob(folder: string, id: string): Promise<Buffer> {
  // Uses `runGit` to get the raw bytes, since decoding them as text would damage images and other
  // binary files.
  const { exitCode, stdout } = await runGit(folder, ['cat-file', 'blob', id], {
    limit: LARGEST_FILE,
  });
  if (exitCode !== 0) throw new Refused(404, say('File not found'));
  return stdout;
}
