import { existsSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { CHECK_IGNORE, GitFailed, git, parts, runGit, toInput } from './git.ts';

/** Lists do without knowing it. */
const PATIENCE_MS = 3000;

/** Returns which of these files in the folder Git ignores. Empty if Git doesn't tell. */
export async function findIgnored(folder: string, paths: string[]): Promise<Set<string>> {
  if (paths.length === 0 || !isInRepository(folder)) return new Set();
  const ignored = await askIgnored(folder, ['.', ...paths]).catch(() => null);
  // What holds for the whole folder tells nothing about its files.
  return ignored && !ignored.has('.') ? ignored : new Set();
}

/** The same for whoever must know. Rejects if Git doesn't tell. */
export async function askIgnored(
  folder: string,
  paths: string[],
  patience = PATIENCE_MS,
): Promise<Set<string>> {
  // With this beginning, a name such as ":(top)" is only a name.
  const input = toInput(paths.map((path) => `./${path}`));
  // Otherwise, Git would look through its whole index for each path.
  const argv = [...CHECK_IGNORE, '--no-index', '-z', '--stdin'];
  const { exitCode, stdout, stderr } = await runGit(folder, argv, { input, patience });
  // The 1 means that it ignores none.
  if (exitCode !== 0 && exitCode !== 1) throw new GitFailed('check-ignore', stderr);
  const ignored = new Set(parts(stdout.toString()).map((path) => path.slice('./'.length)));
  if (ignored.size === 0) return ignored;
  // Whatever the rules say, Git doesn't ignore these.
  const tracked = parts(await git(folder, ['ls-files', '-z'], { patience }));
  if (tracked.length > 0) ignored.delete('.');
  for (const path of tracked) ignored.delete(path);
  return ignored;
}

/** Without Git, some systems offer to install it as soon as it is called. So ask this first. */
export function isInRepository(folder: string): boolean {
  const parent = dirname(folder);
  return existsSync(join(folder, '.git')) || (parent !== folder && isInRepository(parent));
}
