/*
 * Tries `removeLeftLocks` on a real repository in a temporary folder, with fixed answers to
 * whether Git is running, so other programs can't change the result.
 */
import { execFileSync } from 'node:child_process';
import { mkdtemp, readdir, rm, utimes, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { removeLeftLocks } from './left-locks.ts';

test('locks that Git left behind are removed, unless somebody may be using them', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'quelix-locks-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  execFileSync('git', ['init', '--quiet', '-b', 'main', folder]);
  // The margin keeps the new locks younger than this even where file times are coarse.
  const began = Date.now() - 1000;
  const at = (name: string) => join(folder, '.git', name);
  for (const name of ['index.lock', 'refs/heads/main.lock', 'config.lock']) {
    await writeFile(at(name), '');
  }
  // From before the command.
  await utimes(at('config.lock'), 0, 0);
  const left = [at('index.lock'), at('refs/heads/main.lock')];
  // Always in use: this waits out the two seconds, then returns both locks, with those directly in
  // `.git` before those under `refs`.
  expect(await removeLeftLocks(folder, began, async () => true)).toEqual(left);

  // In use once, then free: one retry after 200 ms, then both are removed.
  const inUse = [true, false];
  expect(await removeLeftLocks(folder, began, async () => inUse.shift() ?? false)).toEqual([]);
  const locks = (await readdir(at(''), { recursive: true })).filter((name) => /lock$/.test(name));
  expect(locks).toEqual(['config.lock']);
});
