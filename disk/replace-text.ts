import { access, chmod, constants, mkdir, readFile, stat, writeFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import { whenFree } from './when-free.ts';
import { writeWholeFile } from './whole-file.ts';

/** What the system answers if the new file can't be like the old one. */
const REFUSALS = ['EPERM', 'EACCES', 'ENOTSUP'];

/** Gives a file this text. All else stays: its owner, its group, who may use it, and its links. */
export async function replaceText(path: string, text: string): Promise<void> {
  const before = await stat(path).catch(() => null);
  if (!before) {
    await mkdir(dirname(path), { recursive: true });
    await writeWholeFile(path, text);
    await chmod(path, 0o666 & ~process.umask());
    return;
  }
  // With a new file in its place, the other names of the old one would keep the old text.
  if (before.nlink > 1) return overwrite(path, text);
  try {
    await writeWholeFile(path, text, before);
  } catch (error) {
    if (!REFUSALS.includes((error as NodeJS.ErrnoException).code ?? '')) throw error;
    await overwrite(path, text);
  }
}

/** Whether the user would have to unlock the file before changing it. */
export async function isProtected(path: string): Promise<boolean> {
  const found = await stat(path).catch(() => null);
  if (!found) return false;
  // Root may write everything, but the mark is meant for root, too.
  if ((found.mode & 0o222) === 0) return true;
  return access(path, constants.W_OK).then(
    () => false,
    () => true,
  );
}

async function overwrite(path: string, text: string): Promise<void> {
  const old = await readFile(path);
  try {
    await whenFree(path, () => writeFile(path, text));
  } catch (error) {
    // On a full disk, the old text fits where it was.
    await writeFile(path, old).catch(() => {});
    throw error;
  }
}
