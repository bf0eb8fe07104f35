import { createHash } from 'node:crypto';
import { git, parts, runGit } from './git.ts';
import { currentBranch, headOf, type Repository } from './repository.ts';
import { copyComparedIndex, rememberComparedIndex, withIndex } from './temporary-index.ts';

export interface WorkingState {
  head: string | null;
  /** Null also in a repository that was created here, where save points are on the user's branch. */
  lastSavePoint: string | null;
  /** Changes whenever the current commit, a branch or the last save point does. */
  versions: string;
  /** Changes whenever `versions` or the list of changed files does. */
  digest: string;
  /** The files in the folder that differ from the current commit, relative to the folder. */
  changed: string[];
}

/** `savePoints` is the reference of the Space's save points. */
export async function readWorkingState(
  repository: Repository,
  savePoints: string,
): Promise<WorkingState> {
  const { folder, prefix } = repository;
  const [head, branch, references, status] = await Promise.all([
    headOf(repository),
    currentBranch(repository),
    git(folder, ['for-each-ref', '--format=%(objectname) %(refname)']),
    readStatus(folder),
  ]);
  const lines = references.split('\n');
  const savePoint = lines.find((line) => line.endsWith(` ${savePoints}`));
  // Runs change our other references, which doesn't affect the user's work.
  const usersOwn = lines.filter(
    (line) => line === savePoint || !/ refs\/(heads\/)?quelix\//.test(line),
  );
  const versions = digestOf([head, branch, usersOwn]);
  const changed = parts(status)
    .map((entry) => pathOf(entry, prefix))
    // This is a nested repository, which has its own versions.
    .filter((path) => path && !path.endsWith('/'));
  return {
    head,
    lastSavePoint: savePoint?.split(' ')[0] ?? null,
    versions,
    digest: digestOf([versions, status]),
    // A file that is no longer tracked but still there is listed twice.
    changed: [...new Set(changed)],
  };
}

/** Returns those of the changed files that the last save point doesn't have as they are now. */
export async function findUnsaved(
  { folder, gitFolder, prefix }: Repository,
  { changed, lastSavePoint }: WorkingState,
): Promise<string[]> {
  if (!lastSavePoint || changed.length === 0) return changed;
  return withIndex(async (env, index) => {
    await copyComparedIndex(gitFolder, index);
    await git(folder, ['read-tree', '--reset', lastSavePoint], { env });
    // Notes the times of the files that are the same.
    await runGit(folder, ['add', '--refresh', '--', '.'], { env });
    await rememberComparedIndex(gitFolder, index);
    const differing = parts(await readStatus(folder, env))
      // The first letter compares the save point with the current commit.
      .filter((entry) => entry[1] !== ' ')
      .map((entry) => pathOf(entry, prefix));
    const isDifferent = new Set(differing);
    return changed.filter((path) => isDifferent.has(path));
  });
}

function readStatus(folder: string, env?: Record<string, string>): Promise<string> {
  const argv = [
    'status',
    '--porcelain=v1',
    '-z',
    '--untracked-files=all',
    '--ignore-submodules=all',
    '--no-renames',
    '--',
    '.',
  ];
  return git(folder, argv, { env });
}

function pathOf(entry: string, prefix: string): string {
  return entry.slice('XY '.length + prefix.length);
}

function digestOf(state: unknown[]): string {
  return createHash('sha256').update(JSON.stringify(state)).digest('hex');
}
