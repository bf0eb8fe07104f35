import { accessSync, constants, statSync } from 'node:fs';
import { basename } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';

/** Virus scanners and backups open many files, each for a moment. */
const PATIENCE_MS = 3000;
const TRY_AGAIN_MS = 50;
const REFUSALS = ['EPERM', 'EACCES', 'EBUSY'];

/**
 * Does something to a file that Windows refuses while another program has the file open. Tries for a
 * few seconds, then throws an error with the code EBUSY that says so.
 */
export async function whenFree<Result>(path: string, act: () => Promise<Result>): Promise<Result> {
  const deadline = Date.now() + PATIENCE_MS;
  for (;;) {
    try {
      return await act();
    } catch (error) {
      throwUnlessWaiting(error, path, deadline);
    }
    await sleep(TRY_AGAIN_MS);
  }
}

/** Nothing else happens in this program meanwhile. */
export function whenFreeSync<Result>(path: string, act: () => Result): Result {
  const deadline = Date.now() + PATIENCE_MS;
  for (;;) {
    try {
      return act();
    } catch (error) {
      throwUnlessWaiting(error, path, deadline);
    }
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, TRY_AGAIN_MS);
  }
}

function throwUnlessWaiting(error: unknown, path: string, deadline: number): void {
  const { code = '' } = error as NodeJS.ErrnoException;
  if (process.platform !== 'win32' || !REFUSALS.includes(code)) throw error;
  if (Date.now() < deadline) return;
  if (!isChangeable(path)) throw error;
  const message = `${basename(path)} is open in another program. Close it there, and try again.`;
  throw Object.assign(new Error(message, { cause: error }), { code: 'EBUSY', path });
}

/** Folders and protected files are refused with the same codes. */
function isChangeable(path: string): boolean {
  try {
    accessSync(path, constants.W_OK);
    return statSync(path).isFile();
  } catch {
    return false;
  }
}
