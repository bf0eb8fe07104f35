import { existsSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { CHECK_IGNORE, git, parts, runGit, toInput } from './git.ts';

const PATIENCE_MS = 3000;

/** Returns which of these files in the folder Git ignores. Empty if Git doesn't tell. */
export async function findIgnored(folder: string, paths: string[]): Promise<Set<string>> {
  if (paths.length === 0 || !isInRepository(folder)) return new Set();
  const input = toInput(['.', ...paths]);
  // Otherwise, Git would look through its whole index for each path.
  const argv = [...CHECK_IGNORE, '--no-index', '-z', '--stdin'];
  try {
    const { stdout } = await runGit(folder, argv, { input, patience: PATIENCE_MS });
    const ignored = new Set(parts(stdout.toString()));
    if (ignored.size === 0) return ignored;
    // Whatever the rules say, Git doesn't ignore these.
    const tracked = parts(await git(folder, ['ls-files', '-z'], { patience: PATIENCE_MS }));
    // What holds for the whole folder tells nothing about its files.
    if (ignored.delete('.') && tracked.length === 0) return new Set();
    for (const path of tracked) ignored.delete(path);
    return ignored;
  } catch {
    return new Set();
  }
}

/** Without Git, some systems offer to install it as soon as it is called. So ask this first. */
export function isInRepository(folder: string): boolean {
  const parent = dirname(folder);
  return existsSync(join(folder, '.git')) || (parent !== folder && isInRepository(parent));
}
