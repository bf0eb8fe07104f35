import { randomUUID } from 'node:crypto';
import { link, mkdir, open, readFile, rename, rm } from 'node:fs/promises';
import { dirname } from 'node:path';

/**
 * Replaces a file whole or not at all. What the application keeps is for its user alone, hence the
 * modes of file and folders.
 */
export async function writeFileAtomically(path: string, data: string | Uint8Array): Promise<void> {
  await placeWhole(path, data, rename);
}

/**
 * Makes a file that nobody sees half written. False when there is one already, which stays: of several
 * writers at the same time one wins.
 */
export async function createFileAtomically(path: string, data: string): Promise<boolean> {
  try {
    await placeWhole(path, data, link);
    return true;
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'EEXIST') return false;
    throw error;
  }
}

/** Null when there is no such file. Any other failure counts: who writes next would lose its content. */
export async function readTextIfAny(path: string): Promise<string | null> {
  return readFile(path, 'utf8').catch((error: NodeJS.ErrnoException) => {
    if (error.code === 'ENOENT') return null;
    throw error;
  });
}

async function placeWhole(
  path: string,
  data: string | Uint8Array,
  place: (temporary: string, path: string) => Promise<void>,
): Promise<void> {
  await mkdir(dirname(path), { recursive: true, mode: 0o700 });
  const temporary = `${path}.${randomUUID()}.tmp`;
  try {
    const file = await open(temporary, 'wx', 0o600);
    try {
      await file.writeFile(data);
      // Else a power cut after the renaming could leave an empty file.
      await file.sync();
    } finally {
      await file.close();
    }
    await place(temporary, path);
  } finally {
    await rm(temporary, { force: true });
  }
}
