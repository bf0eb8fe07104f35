import { existsSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { CHECK_IGNORE, parts, runGit, toInput } from './git.ts';

const PATIENCE_MS = 3000;

/** Returns which of these files in the folder Git ignores. Empty if Git doesn't tell. */
export async function findIgnored(folder: string, paths: string[]): Promise<Set<string>> {
  if (paths.length === 0 || !isInRepository(folder)) return new Set();
  const input = toInput(['.', ...paths]);
  const argv = [...CHECK_IGNORE, '-z', '--stdin'];
  const end = await runGit(folder, argv, { input, patience: PATIENCE_MS }).catch(() => null);
  const ignored = new Set(parts(end?.stdout.toString() ?? ''));
  // What holds for the whole folder tells nothing about its files.
  return ignored.has('.') ? new Set() : ignored;
}

/** Without Git, some systems offer to install it as soon as it is called. So ask this first. */
export function isInRepository(folder: string): boolean {
  const parent = dirname(folder);
  return existsSync(join(folder, '.git')) || (parent !== folder && isInRepository(parent));
}
