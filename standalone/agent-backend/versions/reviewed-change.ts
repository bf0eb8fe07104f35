import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { inParallel } from '#api/in-parallel.ts';
import type { KeptChange } from '../changes/kept-changes.ts';
import type { Review } from '../changes/review.ts';
import { digestOf } from '../changes/run-copies.ts';
import { git, parts, runGit, toInput } from './git.ts';
import type { Repository } from './repository.ts';
import { withIndex } from './temporary-index.ts';
import { findUnwanted } from './unwanted-files.ts';
import { commitSnapshot, stage } from './write-commits.ts';

const FILES_AT_ONCE = 16;

/** Commits with the folder's files. */
interface Snapshots {
  /** Both sides of the change have what the run left alone as it is here. */
  now: string;
  /** From before and after the run, if it had versions. */
  before?: string;
  after?: string;
}

/**
 * Stores a commit that changes exactly what a review shows, and nothing that others changed meanwhile. It
 * leaves out the files in `missing`, which Git ignores, or whose content isn't known any more.
 */
export async function commitReviewed(
  repository: Repository,
  { review, snapshots, message }: { review: Review; snapshots: Snapshots; message: string },
): Promise<{ commit: string; missing: string[] }> {
  const place = await mkdtemp(join(tmpdir(), 'quelix-reviewed-'));
  try {
    const open = async (name: 'before' | 'after') => {
      const entries = await entriesOf(repository, snapshots[name] ?? snapshots.now);
      return new Side(name, { repository, review, entries, place: join(place, name) });
    };
    const [before, after] = await Promise.all([open('before'), open('after')]);
    const unwanted = await findUnwanted(
      repository.folder,
      review.changes.map(({ path }) => path),
      (path) => !snapshots.before || before.isStored(path) || after.isStored(path),
    );
    const missing: string[] = [];
    await inParallel(review.changes, FILES_AT_ONCE, async (change) => {
      const { path } = change;
      const contents = unwanted.has(path) ? [] : [before.read(change), after.read(change)];
      const [old, now] = await Promise.all(contents);
      if (old === undefined || now === undefined) missing.push(path);
      else await Promise.all([before.put(path, old), after.put(path, now)]);
    });
    const trees = await Promise.all([before, after].map((side) => side.tree(snapshots.now)));
    const [tree = '', changed = ''] = trees;
    const parent = await commitSnapshot(repository, { tree, parent: null, message });
    const commit = await commitSnapshot(repository, { tree: changed, parent, message });
    return { commit, missing: missing.sort() };
  } finally {
    await rm(place, { recursive: true, force: true });
  }
}

/** Returns Git's lines about the folder's files, by path. */
async function entriesOf(
  { folder, prefix }: Repository,
  commit: string,
): Promise<Map<string, string>> {
  const lines = parts(await git(folder, ['ls-tree', '-r', '-z', '--full-tree', commit]));
  return new Map(
    lines.flatMap((line) => {
      const path = line.slice(line.indexOf('\t') + 1);
      return path.startsWith(prefix) ? [[path.slice(prefix.length), line]] : [];
    }),
  );
}

/** The copy of a file, or Git's line about it. Null if there was no file. */
type Content = { copy: Buffer } | { entry: string } | null;

interface SideParts {
  repository: Repository;
  review: Review;
  /** Git's lines about the files at that time. */
  entries: Map<string, string>;
  /** The folder for the copies. */
  place: string;
}

/** What the reviewed files were, or what they became. */
class Side {
  private readonly lines: string[] = [];
  private readonly gone: string[] = [];
  private readonly copied: string[] = [];

  constructor(
    private readonly name: 'before' | 'after',
    private readonly parts: SideParts,
  ) {}

  /** Whether Git took the file from the folder at that time. */
  isStored(path: string): boolean {
    return this.parts.entries.has(path);
  }

  /** Returns nothing if the content isn't known. */
  async read({ path, [this.name]: file }: KeptChange): Promise<Content | undefined> {
    const { repository, review, entries } = this.parts;
    if (!file) return null;
    // The name is in another encoding, and was damaged on its way here.
    if (path.includes('\uFFFD')) return undefined;
    const copy = await review.bytes(path, this.name);
    if (copy) return { copy };
    const entry = entries.get(path);
    const [, object] = /^\d+ blob (\S+)/.exec(entry ?? '') ?? [];
    if (!entry || !object) return undefined;
    // The user may have changed the file between the snapshot and the run's work.
    const { stdout } = await runGit(repository.folder, ['cat-file', 'blob', object]);
    const isSame = file.digest ? digestOf(stdout) === file.digest : stdout.length === file.size;
    return isSame ? { entry } : undefined;
  }

  async put(path: string, content: Content): Promise<void> {
    const { repository, entries, place } = this.parts;
    const full = repository.prefix + path;
    // Only this line tells whether the file is a program or a link.
    const entry = content && entries.get(path);
    if (entry) this.lines.push(entry);
    if (!content) this.gone.push(full);
    if (!content || !('copy' in content)) return;
    await mkdir(dirname(join(place, full)), { recursive: true });
    await writeFile(join(place, full), content.copy);
    this.copied.push(path);
  }

  /** Returns the tree of this commit, but with the reviewed files as they are on this side. */
  tree(commit: string): Promise<string> {
    const { repository, place } = this.parts;
    const { folder, gitFolder, prefix } = repository;
    return withIndex(async (env) => {
      await git(folder, ['read-tree', commit], { env });
      const nothing = '0'.repeat(commit.length);
      const input = toInput([...this.gone.map((path) => `0 ${nothing}\t${path}`), ...this.lines]);
      await git(folder, ['update-index', '--replace', '-z', '--index-info'], { env, input });
      await mkdir(join(place, prefix), { recursive: true });
      await stage(join(place, prefix), this.copied, {
        env: { ...env, ...PLAIN_FILES, GIT_DIR: gitFolder, GIT_WORK_TREE: place },
      });
      return (await git(folder, ['write-tree'], { env })).trim();
    });
  }
}

/** Lets the index decide what a file is, because the copies are all plain ones. */
const PLAIN_FILES = {
  GIT_CONFIG_COUNT: '2',
  GIT_CONFIG_KEY_0: 'core.fileMode',
  GIT_CONFIG_VALUE_0: 'false',
  GIT_CONFIG_KEY_1: 'core.symlinks',
  GIT_CONFIG_VALUE_1: 'false',
};
