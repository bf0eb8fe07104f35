/*
 * Turns the kept record of a run into what a review shows: a list of changed files with line
 * counts, the contents of both sides, and which files have changed again since. Opening it reads
 * the record once and drops changes without effect. What remains is fixed, and two digests of it
 * identify the review. Line counts are stored under these digests, so texts are read from the
 * copies and compared only when no counts for the same changes exist.
 */
import { readFile, readlink } from 'node:fs/promises';
import { join } from 'node:path';
import { decodeText, findUtf16 } from '#api/decode-text.ts';
import type { GitChangeContent, GitChangedFile, GitChanges } from '#api/git.ts';
import { inParallel } from '#api/in-parallel.ts';
import { countLineChanges, type LineCounts } from '#api/line-counts.ts';
import { isReviewImagePath, REVIEW_TEXT_LIMIT_BYTES } from '#api/reviewed-files.ts';
import { statsOf } from '../read-folders.ts';
import {
  type CountedLines,
  isSame,
  type KeptChange,
  KeptChanges,
  type KeptFile,
} from './kept-changes.ts';
import { digestOf } from './run-copies.ts';

const MOST_FILES = 500;
const FILES_AT_ONCE = 16;

/** What a run has changed, as the user reviews it. */
export class Review {
  /** Each stays the same until that side of a file changes. */
  readonly base: string;
  readonly target: string;

  private constructor(
    private readonly kept: KeptChanges,
    readonly changes: readonly KeptChange[],
    /** Where the run worked. Unknown for older runs. */
    readonly folder: string | undefined,
  ) {
    // Covers the path and all that is kept of one side of each change, in order. If only the later
    // side of a file changes, `target` is a new digest and `base` stays.
    const identify = (side: 'before' | 'after') =>
      digestOf(Buffer.from(JSON.stringify(changes.map((change) => [change.path, change[side]]))));
    this.base = identify('before');
    this.target = identify('after');
  }

  /** Returns null if nothing was kept of the run. */
  static open(folder: string): Review | null {
    const kept = new KeptChanges(folder);
    const known = kept.read();
    if (!known) return null;
    // A file that a run edited and then restored has equal sides and is left out, as is one that
    // was created and deleted again, where both are null.
    const changes = [...known.changes.values()].filter(
      ({ before, after, isByproduct }) => !isByproduct && !isSame(before, after),
    );
    // The digests depend on the order, so it must not follow the order in which the changes were
    // recorded.
    return new Review(
      kept,
      changes.sort((one, other) => (one.path < other.path ? -1 : 1)),
      known.folder,
    );
  }

  async list(): Promise<GitChanges> {
    const files: GitChangedFile[] = [];
    const totals = { added: 0, removed: 0 };
    const counted = await this.countAll();
    for (const change of this.changes) {
      const lines = counted[change.path] ?? null;
      totals.added += lines?.added ?? 0;
      totals.removed += lines?.removed ?? 0;
      // Totals go on beyond the limit. With 600 changes, 500 files are listed, the totals cover
      // all 600, and `truncated` is true.
      if (files.length < MOST_FILES) files.push(describe(change, lines));
    }
    return {
      base_commit: this.base,
      target_commit: this.target,
      files,
      totals,
      truncated: this.changes.length > MOST_FILES,
    };
  }

  /** Returns whether the list will stay complete without the copies. */
  async keepCounts(): Promise<boolean> {
    await this.countAll();
    // Reads the counts back because storing them can fail without an error. This has to run while
    // the copies still exist, since they are what is counted.
    return this.kept.readCounts(this.identity) !== null;
  }

  /** Counts the changed lines, but only once. */
  private async countAll(): Promise<CountedLines> {
    const known = this.kept.readCounts(this.identity);
    if (known) return known;
    const counts = new Map<string, LineCounts | null>();
    await inParallel(this.changes, FILES_AT_ONCE, async (change) => {
      counts.set(change.path, await this.countLines(change));
    });
    const lines = Object.fromEntries(counts);
    await this.kept.keepCounts(this.identity, lines);
    return lines;
  }

  private get identity(): string {
    return `${this.base} ${this.target}`;
  }

  /** Returns null if the file hasn't changed. */
  async contents(path: string): Promise<GitChangeContent | null> {
    const change = this.find(path);
    if (!change) return null;
    // The content is null for several reasons, and the flags tell them apart. `copy_gone` means
    // that a copy of a text was made but can't be read any more.
    const show = async (file: KeptFile | null) => {
      const content = await this.readText(file);
      return {
        content,
        too_large: (file?.size ?? 0) > REVIEW_TEXT_LIMIT_BYTES,
        binary: file !== null && isBinary(path, file),
        ...(file?.hasCopy && file.isText && content === null && { copy_gone: true }),
      };
    };
    const [before, after] = await Promise.all([show(change.before), show(change.after)]);
    return { before, after };
  }

  /** Returns null if there is no copy. */
  async bytes(path: string, side: 'before' | 'after'): Promise<Buffer | null> {
    return this.kept.readCopy(this.find(path)?.[side] ?? null);
  }

  /** Returns the files in this folder that aren't any more as the run has left them. */
  async changedSince(folder: string): Promise<string[]> {
    const changed = new Set<string>();
    await inParallel(this.changes, FILES_AT_ONCE, async ({ path, after }) => {
      if (!(await isStill(after, join(folder, path)))) changed.add(path);
    });
    // The checks finish in any order, so the result is taken from the sorted changes instead.
    return this.changes.map(({ path }) => path).filter((path) => changed.has(path));
  }

  private find(path: string): KeptChange | undefined {
    return this.changes.find((change) => change.path === path);
  }

  /** Returns null unless both sides are known texts. */
  private async countLines({ path, before, after }: KeptChange): Promise<LineCounts | null> {
    if (isReviewImagePath(path)) return null;
    // A missing side counts as an empty text, so new and deleted files get line counts too. A side
    // that exists but can't be read as text gives null.
    const [old, now] = await Promise.all(
      [before, after].map((file) => (file ? this.readText(file) : '')),
    );
    return old == null || now == null ? null : countLineChanges(old, now);
  }

  private async readText(file: KeptFile | null): Promise<string | null> {
    const bytes = file?.isText ? await this.kept.readCopy(file) : null;
    // In UTF-8, the mark at the beginning may come or go, which is a change too.
    return bytes && decodeText(bytes, { ignoreBOM: findUtf16(bytes) === null });
  }
}

async function isStill(file: KeptFile | null, path: string): Promise<boolean> {
  const stats = await statsOf(path);
  if (!file || !stats) return !file && !stats;
  // An unknown size is null and never equals a real one, so such a file counts as changed.
  if (file.size !== stats.size) return false;
  if (file.modifiedAt === stats.mtimeMs) return true;
  // With the same size but another time, only the content can decide. For a link, that is the path
  // it points to, not the file there. If reading fails, the file counts as changed.
  const reading = stats.isSymbolicLink() ? readlink(path, 'buffer') : readFile(path);
  const bytes = await reading.catch(() => null);
  return bytes !== null && digestOf(bytes) === file.digest;
}

function describe(change: KeptChange, lines: LineCounts | null): GitChangedFile {
  const { path, before, after } = change;
  return {
    path,
    status: !before ? 'added' : after ? 'modified' : 'deleted',
    binary: [before, after].some((file) => file !== null && isBinary(path, file)),
    before_size: before?.size ?? null,
    after_size: after?.size ?? null,
    added_lines: lines?.added ?? null,
    removed_lines: lines?.removed ?? null,
    ...(before && !before.hasCopy && { before_unavailable: true }),
  };
}

/**
 * Without a digest nobody has read the file, so `isText` proves nothing and the file isn't called
 * binary. Images are, whatever they contain.
 */
function isBinary(path: string, { digest, isText }: KeptFile): boolean {
  return isReviewImagePath(path) || (digest !== null && !isText);
}
