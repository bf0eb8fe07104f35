import { execFile } from 'node:child_process';
import { readdir, rm, stat } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { promisify } from 'node:util';
import { listTree } from '#disk/list-tree.ts';
import { runGit } from './git.ts';
import { isInRepository } from './ignored-files.ts';

const run = promisify(execFile);

/** So long others may be using Git, such as an editor that shows the state of files. */
const PATIENCE_MS = 2000;
const TRY_AGAIN_MS = 200;

/**
 * Git leaves its locks behind when it is ended by force, and then refuses to change the repository. Removes those
 * of the folder's repository that are younger than this time. Returns the ones that had to stay, because a Git
 * is still running that may need them. Never rejects.
 */
export async function removeLeftLocks(
  folder: string,
  since: number,
  isInUse = isGitRunning,
): Promise<string[]> {
  if (!isInRepository(folder)) return [];
  try {
    const deadline = performance.now() + PATIENCE_MS;
    let locks = await findLocks(folder, since);
    while (locks.length > 0 && (await isInUse())) {
      if (performance.now() > deadline) return locks;
      await sleep(TRY_AGAIN_MS);
      locks = await findLocks(folder, since);
    }
    await Promise.all(locks.map((lock) => rm(lock, { force: true })));
  } catch (error) {
    console.error(`What Git has left behind in ${folder} can't be removed:`, error);
  }
  return [];
}

async function findLocks(folder: string, since: number): Promise<string[]> {
  const asked = await runGit(folder, ['rev-parse', '--absolute-git-dir', '--git-common-dir']);
  // A further worktree has a Git folder of its own, beside the one that all of them share.
  const places = new Set(
    asked.stdout
      .toString()
      .split('\n')
      .filter(Boolean)
      .map((place) => resolve(folder, place)),
  );
  const found = [...places].map(async (place) => {
    const names = await readdir(place);
    const references = await listTree(join(place, 'refs')).catch(() => []);
    const paths = references.map((entry) => join(entry.parentPath, entry.name));
    return [...names.map((name) => join(place, name)), ...paths];
  });
  const locks = (await Promise.all(found)).flat().filter((path) => path.endsWith('.lock'));
  const ages = await Promise.all(locks.map((lock) => stat(lock).catch(() => null)));
  return locks.filter((_, at) => (ages[at]?.mtimeMs ?? 0) >= since);
}

async function isGitRunning(): Promise<boolean> {
  const [program, ...parameters] =
    process.platform === 'win32'
      ? [
          join(process.env.SystemRoot ?? 'C:\\Windows', 'System32', 'tasklist.exe'),
          '/FO',
          'CSV',
          '/NH',
        ]
      : ['ps', '-A', '-o', 'comm='];
  const { stdout } = await run(program, parameters, { windowsHide: true });
  return /^"?(.*\/)?git(\.exe)?\b(?!-)/m.test(stdout);
}
