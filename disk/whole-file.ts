import { randomUUID } from 'node:crypto';
import { link, mkdir, open, readFile, rename, rm, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import type { Readable } from 'node:stream';

const CHECKED_BYTES = 16 * 1024;

type Content = string | Uint8Array | Readable;

/** Replaces a file whole or not at all. Only its user may read it, and open the folders made for it. */
export async function writeWholeFile(path: string, content: Content): Promise<void> {
  await placeWhole(path, content, rename);
}

/**
 * Makes a file that nobody sees half written. Returns false when there is one already, which stays: of
 * several writers at the same time one wins.
 */
export async function createWholeFile(path: string, content: Content): Promise<boolean> {
  try {
    await placeWhole(path, content, link);
    return true;
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'EEXIST') return false;
    throw error;
  }
}

/**
 * Returns null only when there is no such file. Whoever took another failure for that would overwrite
 * the file with less than it holds.
 */
export async function readTextIfAny(path: string): Promise<string | null> {
  return readFile(path, 'utf8').catch((error: NodeJS.ErrnoException) => {
    if (error.code === 'ENOENT') return null;
    throw error;
  });
}

/** Throws unless files can be saved in a folder, which is created if it doesn't exist. */
export async function checkWritable(folder: string): Promise<void> {
  const file = join(folder, `.${randomUUID()}`);
  // Even a full disk takes an empty file.
  await writeWholeFile(file, 'x'.repeat(CHECKED_BYTES)).finally(() => rm(file, { force: true }));
}

async function placeWhole(
  path: string,
  content: Content,
  place: (temporary: string, path: string) => Promise<void>,
): Promise<void> {
  await mkdir(dirname(path), { recursive: true, mode: 0o700 });
  const temporary = `${path}.${randomUUID()}.tmp`;
  try {
    const file = await open(temporary, 'wx', 0o600);
    try {
      await writeFile(file, content);
      // Otherwise a power cut after the renaming could leave an empty file.
      await file.sync();
    } finally {
      await file.close();
    }
    await place(temporary, path);
  } finally {
    await rm(temporary, { force: true });
  }
}
