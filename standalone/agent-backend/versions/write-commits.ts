import { access, constants, lstat, rename, rm, stat, statfs, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { whenFree } from '#disk/when-free.ts';
import { say } from '../../texts/index.ts';
import { type GitCall, GitFailed, git, parts, toInput } from './git.ts';
import { AGENT_ADDRESS } from './references.ts';
import { headOf, type Repository, Unusable } from './repository.ts';
import { copyIndex, withIndex } from './temporary-index.ts';

/** Larger files are left out, because every version of them would need as much space again. */
const LARGEST_FILE = 100_000_000;
/**
 * With more new files than this, the folder probably contains something that shouldn't be
 * versioned.
 */
const MOST_NEW_FILES = 20_000;
/** In milliseconds. The run waits for this. */
const PATIENCE = 60_000;
/** How long files are tried that others keep changing. Runs don't depend on their versions. */
const TRYING_MS = { savePoint: 5000, run: 1000 };
const TRY_AGAIN_MS = 50;

const AGENTS = { name: 'Quelix', email: AGENT_ADDRESS };

export interface Person {
  name: string;
  email: string;
}

interface NewCommit {
  tree: string;
  parent: string | null;
  message: string;
  author: Person;
}

/**
 * Starts `work` anew if Git fails. It does when somebody shortens or replaces a file that it is reading,
 * or uses the repository for a moment.
 */
export async function despiteChanges<Result>(
  purpose: keyof typeof TRYING_MS,
  work: () => Promise<Result>,
): Promise<Result> {
  const deadline = Date.now() + TRYING_MS[purpose];
  for (;;) {
    try {
      return await work();
    } catch (error) {
      if (!(error instanceof GitFailed) || Date.now() > deadline) throw error;
    }
    await sleep(TRY_AGAIN_MS);
  }
}

/**
 * Stores the folder's current files and returns their tree. Of a large file it keeps the last version
 * that the user's own index has, which stays as it is.
 */
export function storeFiles(repository: Repository): Promise<string> {
  return despiteChanges('run', () => storeOnce(repository));
}

async function storeOnce(repository: Repository): Promise<string> {
  const { folder } = repository;
  return withIndex(async (env, index) => {
    await copyIndex(join(repository.gitFolder, 'index'), index);
    const [changed, added] = await Promise.all([
      git(folder, ['ls-files', '-z', '--modified', '--deleted'], { env }),
      git(folder, ['ls-files', '-z', '--others', '--exclude-standard'], { env }),
    ]);
    const newFiles = parts(added);
    if (newFiles.length > MOST_NEW_FILES) {
      throw new Error(`There are ${newFiles.length} new files in the folder`);
    }
    const files = [...parts(changed), ...newFiles];
    const sizes = await sizesOf(folder, files);
    const small = files.filter((path) => (sizes.get(path) ?? 0) <= LARGEST_FILE);
    await checkDisk(repository, small, sizes);
    await stage(folder, await storable(folder, small), { env, patience: PATIENCE });
    return (await git(folder, ['write-tree'], { env })).trim();
  });
}

/**
 * Returns the tree of the current commit with the current state of these files, whatever else is
 * staged, and which of them it has.
 */
export async function treeWith(
  repository: Repository,
  paths: string[],
): Promise<{ tree: string; stored: string[] }> {
  const { folder } = repository;
  const head = await headOf(repository);
  return withIndex(async (env) => {
    if (head) await git(folder, ['read-tree', head], { env });
    const stored = await stage(folder, paths, { env });
    return { tree: (await git(folder, ['write-tree'], { env })).trim(), stored };
  });
}

/**
 * Updates these files in the user's index, and removes those that no longer exist. Changes all of them
 * or none.
 */
export async function stageForUser(repository: Repository, paths: string[]): Promise<void> {
  const index = join(repository.gitFolder, 'index');
  // Git's own lock, which it would leave behind if it crashed over a file that somebody shortens.
  const lock = `${index}.lock`;
  await writeFile(lock, '', { flag: 'wx' }).catch((error: NodeJS.ErrnoException) => {
    if (error.code !== 'EEXIST') throw error;
    throw new GitFailed('add', `Another program is using the repository, or has left ${lock}`);
  });
  try {
    await withIndex(async (env, draft) => {
      await copyIndex(index, draft);
      await stage(repository.folder, paths, { env });
      await copyIndex(draft, lock);
    });
    // If a new repository has nothing to stage, because the files are gone, Git writes no index.
    const { size } = await stat(lock);
    await (size > 0 ? whenFree(index, () => rename(lock, index)) : rm(lock));
  } catch (error) {
    await rm(lock, { force: true });
    throw error;
  }
}

type StagingCall = Pick<GitCall, 'env' | 'patience'>;

/**
 * Returns which files are staged: all of them, unless Git can't convert some. For example, the program
 * for large files may be missing.
 */
export async function stage(folder: string, paths: string[], call: StagingCall): Promise<string[]> {
  try {
    await updateIndex(folder, paths, call);
    return paths;
  } catch (error) {
    if (!(error instanceof GitFailed)) throw error;
    const converted = await convertedAmong(folder, paths, call);
    if (converted.size === 0) throw error;
    const plain = paths.filter((path) => !converted.has(path));
    await updateIndex(folder, plain, call);
    return updateIndex(folder, [...converted], call).then(
      () => paths,
      () => plain,
    );
  }
}

/** Returns the files that Git doesn't store as they are, because .gitattributes says so. */
async function convertedAmong(
  folder: string,
  paths: string[],
  { env }: StagingCall,
): Promise<Set<string>> {
  const argv = ['check-attr', '-z', '--stdin', 'filter', 'working-tree-encoding'];
  const fields = parts(await git(folder, argv, { env, input: toInput(paths) }));
  return new Set(
    paths.filter((_, at) => {
      // Each attribute has three fields. The last one is its value.
      const values = [fields[at * 6 + 2], fields[at * 6 + 5]];
      return values.some((value) => value !== 'unspecified' && value !== 'unset');
    }),
  );
}

async function updateIndex(folder: string, paths: string[], call: StagingCall): Promise<void> {
  await git(folder, ['update-index', '--add', '--remove', '--replace', '-z', '--stdin'], {
    ...call,
    input: toInput(paths),
  });
}

export async function commitTree(
  { folder }: Repository,
  { tree, parent, message, author }: NewCommit,
): Promise<string> {
  const argv = ['commit-tree', ...(parent ? ['-p', parent] : []), '-F', '-', tree];
  const input = `${message.replaceAll('\0', '').trim()}\n`;
  return (await git(folder, argv, { input, env: identityOf(author) })).trim();
}

export function commitSnapshot(
  repository: Repository,
  commit: Omit<NewCommit, 'author'>,
): Promise<string> {
  return commitTree(repository, { ...commit, author: AGENTS });
}

export function identityOf({ name, email }: Person): Record<string, string> {
  return {
    GIT_AUTHOR_NAME: name,
    GIT_AUTHOR_EMAIL: email,
    GIT_COMMITTER_NAME: name,
    GIT_COMMITTER_EMAIL: email,
  };
}

/** Deleted files have none. */
async function sizesOf(folder: string, paths: string[]): Promise<Map<string, number>> {
  const sizes = new Map<string, number>();
  await Promise.all(
    paths.map(async (path) => {
      const found = await lstat(join(folder, path)).catch(() => null);
      if (found) sizes.set(path, found.size);
    }),
  );
  return sizes;
}

/**
 * Git's own messages are for experts, and when the disk gets full, it leaves behind what it has written
 * until then.
 */
export async function checkDisk(
  { folder, gitFolder }: Repository,
  paths: string[],
  known?: Map<string, number>,
): Promise<void> {
  const sizes = known ?? (await sizesOf(folder, paths));
  const needed = paths.reduce((sum, path) => sum + (sizes.get(path) ?? 0), 0);
  await access(gitFolder, constants.W_OK);
  const { bavail, bsize } = await statfs(gitFolder);
  // The rest is left to the user.
  if (needed <= (bavail * bsize) / 2) return;
  throw new Unusable(
    'disk_full',
    say('The disk has too little free space for these changes. Free some and try again.'),
  );
}

/** Leaves out files that can't be read, because Git would then store none at all. */
export async function storable(folder: string, paths: string[]): Promise<string[]> {
  const isStorable = await Promise.all(
    paths.map(async (path) => {
      // The slash means that this is a nested repository.
      if (path.endsWith('/')) return false;
      const place = join(folder, path);
      const found = await lstat(place).catch(() => null);
      // A name in another encoding was damaged on its way here, so its file only seems to be deleted.
      if (!found) return !path.includes('\uFFFD');
      if (found.isSymbolicLink()) return true;
      // A pipe, for example, has taken its place.
      if (!found.isFile() && !found.isDirectory()) return false;
      return access(place, constants.R_OK).then(
        () => true,
        () => false,
      );
    }),
  );
  return paths.filter((_, at) => isStorable[at]);
}
