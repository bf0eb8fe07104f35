import {
  chmod,
  constants,
  copyFile,
  mkdtemp,
  readFile,
  rm,
  stat,
  utimes,
  writeFile,
} from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

/** Gives Git an index that is gone afterwards, because the user's stays as it is. */
export async function withIndex<Result>(
  work: (env: Record<string, string>, index: string) => Promise<Result>,
): Promise<Result> {
  const place = await mkdtemp(join(tmpdir(), 'quelix-versions-'));
  try {
    const index = join(place, 'index');
    return await work({ GIT_INDEX_FILE: index }, index);
  } finally {
    await rm(place, { recursive: true, force: true });
  }
}

/** With a copy of the index, Git doesn't have to read every file again. */
export async function copyIndex(from: string, to: string): Promise<void> {
  try {
    const { atime, mtimeMs, mode } = await stat(from);
    await copyFile(from, to, constants.COPYFILE_FICLONE);
    // Git lets the right people read it if several share the repository.
    await chmod(to, mode);
    // Git rereads files that changed after the index was written. With a newer time, the copy would
    // hide files that changed within the same second.
    await utimes(to, atime, Math.floor(mtimeMs / 1000));
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error;
  }
}

/** Of the repository that was last compared with a save point. */
let compared: { gitFolder: string; index: Buffer; writtenAt: number } | undefined;

/**
 * Also spares Git files that only the save point has, which can be very many. The user's own index
 * doesn't know them.
 */
export async function copyComparedIndex(gitFolder: string, to: string): Promise<void> {
  if (compared?.gitFolder !== gitFolder) return copyIndex(join(gitFolder, 'index'), to);
  const { index, writtenAt } = compared;
  await writeFile(to, index);
  await utimes(to, writtenAt, writtenAt);
}

export async function rememberComparedIndex(gitFolder: string, from: string): Promise<void> {
  const { mtimeMs } = await stat(from);
  compared = { gitFolder, index: await readFile(from), writtenAt: Math.floor(mtimeMs / 1000) };
}
