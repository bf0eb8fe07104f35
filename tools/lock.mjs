import { open, rm, stat, utimes } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';

// The tests set their own TMPDIR, but must use the same lock.
const folder = process.platform === 'win32' ? tmpdir() : '/tmp';
const place = join(folder, `quelix-setup-${process.getuid?.() ?? 0}.lock`);
const beat = 1000;
const givenUpAfter = 10 * beat;

/**
 * Runs `work` once no other start, test or build of this user is holding the lock. The lock's file
 * is touched every second, so an old one must be left over from a killed run.
 * @template T
 * @param {() => Promise<T>} work
 * @returns {Promise<T>}
 */
export async function alone(work) {
  while (!(await take())) await sleep(200);
  const heart = setInterval(() => {
    const now = new Date();
    utimes(place, now, now).catch(() => {});
  }, beat);
  try {
    return await work();
  } finally {
    clearInterval(heart);
    await rm(place, { force: true });
  }
}

async function take() {
  try {
    await (await open(place, 'wx')).close();
    return true;
  } catch (error) {
    if (/** @type {NodeJS.ErrnoException} */ (error).code !== 'EEXIST') throw error;
  }
  const held = await stat(place).catch(() => null);
  if (held && Date.now() - held.mtimeMs > givenUpAfter) await rm(place, { force: true });
  return false;
}
