import { execFile } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { existsSync, readdirSync, rmSync, type Stats } from 'node:fs';
import {
  type FileHandle,
  link,
  mkdir,
  open,
  readFile,
  rename,
  rm,
  writeFile,
} from 'node:fs/promises';
import { dirname, join } from 'node:path';
import type { Readable } from 'node:stream';
import { promisify } from 'node:util';
import { realPlace } from './inside.ts';
import { whenFree } from './when-free.ts';

const CHECKED_BYTES = 16 * 1024;
/** The name of a file that is still being written. */
const DRAFT = /^\.[\da-f-]{36}\.tmp$/;

type Content = string | Uint8Array | Readable;

/** Who owns a file, and who may do what with it. */
type Rights = Pick<Stats, 'uid' | 'gid' | 'mode'>;

/**
 * Replaces a file completely or not at all. Only the user can access it, and the folders created
 * for it, unless `rights` says otherwise. Throws if the system doesn't let the user give these.
 */
export async function writeWholeFile(
  path: string,
  content: Content,
  rights?: Rights,
): Promise<void> {
  // Some users keep their settings elsewhere, with links to them.
  await placeWhole(await realPlace(path), content, rename, rights);
}

/**
 * Creates a complete file. If it already exists, it stays as it is and the result is false. Only
 * one of several simultaneous callers succeeds.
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
 * Returns null only if the file doesn't exist. Treating other failures the same way could make the
 * caller overwrite the file and lose its content.
 */
export async function readTextIfAny(path: string): Promise<string | null> {
  return readFile(path, 'utf8').catch((error: NodeJS.ErrnoException) => {
    if (error.code === 'ENOENT') return null;
    throw error;
  });
}

/** Throws unless this much can be saved in a folder, which is created if it doesn't exist. */
export async function checkWritable(folder: string, bytes = CHECKED_BYTES): Promise<void> {
  await mkdir(folder, { recursive: true, mode: 0o700 });
  const file = join(folder, `.${randomUUID()}.tmp`);
  // On a full disk, empty files can still be created.
  await writeFile(file, Buffer.alloc(bytes)).finally(() => rm(file, { force: true }));
}

/** Deletes the incomplete files that a killed program has left in a folder. */
export function removeDrafts(folder: string): void {
  if (!existsSync(folder)) return;
  for (const name of readdirSync(folder)) if (DRAFT.test(name)) rmSync(join(folder, name));
}

async function placeWhole(
  path: string,
  content: Content,
  place: (temporary: string, path: string) => Promise<void>,
  rights?: Rights,
): Promise<void> {
  await mkdir(dirname(path), { recursive: true, mode: 0o700 });
  // Not named after the file, whose name may already be as long as the system allows.
  const temporary = join(dirname(path), `.${randomUUID()}.tmp`);
  try {
    if (rights) await copyAttributes(path, temporary);
    const file = await open(temporary, 'w', 0o600);
    try {
      await writeFile(file, content);
      if (rights) await giveRights(file, rights);
      // Otherwise a power cut after the renaming could leave an empty file.
      await file.sync();
    } finally {
      await file.close();
    }
    await whenFree(path, () => place(temporary, path));
  } finally {
    await rm(temporary, { force: true });
  }
}

/** Such as tags, or a list of people who may use the file. Node.js knows nothing of them. */
async function copyAttributes(from: string, to: string): Promise<void> {
  if (process.platform === 'win32') return;
  // Elsewhere, this program can't leave out the content.
  const options = process.platform === 'linux' ? ['-a', '--attributes-only'] : ['-a'];
  // If it fails, the file only loses them.
  await promisify(execFile)('cp', [...options, from, to]).catch(() => {});
}

async function giveRights(file: FileHandle, { uid, gid, mode }: Rights): Promise<void> {
  const own = await file.stat();
  if (own.uid !== uid || own.gid !== gid) await file.chown(uid, gid);
  // Comes last, because a new owner takes some of the rights away.
  await file.chmod(mode & 0o7777);
}
