import { execFile } from 'node:child_process';
import { mkdir, open, readdir, realpath, rm } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { promisify } from 'node:util';
import { LOAD_ONLY } from '#api/load-only.ts';
import { listTree } from '#disk/list-tree.ts';
import { writeWholeFile } from '#disk/whole-file.ts';
import { findInstalledVersion, isNewer, OPENED_MARK, startProgramIn } from '#host/versions.mjs';

const run = promisify(execFile);
/** Many times what the application needs. */
const LARGEST_PACKAGE = { bytes: 2 * 1024 ** 3, entries: 100_000 };
const LOAD_LIMIT_MS = 120_000;
const FILES_AT_ONCE = 100;

/** Replaces a folder with the content of a package, which can't write anywhere else. */
export async function unpack(file: string, folder: string, stopped: AbortSignal): Promise<void> {
  await rm(folder, { recursive: true, force: true });
  await mkdir(folder, { recursive: true, mode: 0o700 });
  const { extract } = await import('tar');
  const left = { ...LARGEST_PACKAGE };
  let failure = null as string | null;
  await extract({
    file,
    cwd: folder,
    preserveOwner: false,
    // For example a full disk, or a path that is absolute or leads upwards. The files that are being
    // written are finished before this returns, so that none appears after the folder was removed.
    onwarn(_code, reason) {
      failure ??= reason;
    },
    filter(path, entry) {
      const isLink = !('type' in entry) || !['File', 'OldFile', 'Directory'].includes(entry.type);
      left.entries -= 1;
      left.bytes -= entry.size;
      if (isLink || left.entries < 0 || left.bytes < 0) {
        failure ??= `The package may not contain ${path}`;
      }
      return failure === null && !stopped.aborted;
    },
  });
  stopped.throwIfAborted();
  if (failure !== null) throw new Error(failure);
  await writeThrough(folder);
}

/** Otherwise a power cut could leave empty files, even after the version has opened. */
async function writeThrough(folder: string): Promise<void> {
  const entries = await listTree(folder);
  const files = entries.filter((entry) => entry.isFile());
  while (files.length > 0) {
    await Promise.all(
      files.splice(-FILES_AT_ONCE).map(async ({ parentPath, name }) => {
        const file = await open(join(parentPath, name), 'r+');
        await file.sync().finally(() => file.close());
      }),
    );
  }
}

/** Throws unless this computer can load all programs of the version in a folder. */
export async function checkVersion(
  folder: string,
  version: string,
  signal: AbortSignal,
): Promise<void> {
  const { stdout } = await run(process.execPath, [startProgramIn(folder), LOAD_ONLY], {
    signal,
    timeout: LOAD_LIMIT_MS,
    windowsHide: true,
  }).catch((error: Error & { stderr?: string }) => {
    const [reason] = error.stderr?.match(/^\w*Error\b.*/m) ?? [];
    throw new Error(reason ?? error.message, { cause: error });
  });
  const found = stdout.trim();
  if (found !== version) throw new Error(`The package contains version "${found}"`);
}

export interface RunningVersion {
  version: string;
  /** The folder with its programs, packages and resources. */
  folder: string;
}

/** From now on this version opens, if it is an installed one. */
export async function markOpened(running: RunningVersion, versions: string): Promise<void> {
  const folder = await realpath(running.folder);
  const isInstalled = dirname(folder) === (await realpath(versions).catch(() => null));
  if (isInstalled) await writeWholeFile(join(folder, OPENED_MARK), '');
}

/** Removes the versions that would no longer be opened. */
export async function removeOthers(running: RunningVersion, versions: string): Promise<void> {
  const own = await realpath(running.folder);
  const newest = findInstalledVersion(versions);
  for (const name of await readdir(versions).catch(() => [])) {
    const folder = join(versions, name);
    const isNext = name === newest && isNewer(name, running.version);
    if (isNext || (await realpath(folder)) === own) continue;
    // The rest may fail, which must leave nothing that looks complete.
    await rm(join(folder, OPENED_MARK), { force: true });
    await rm(folder, { recursive: true, force: true });
  }
}
