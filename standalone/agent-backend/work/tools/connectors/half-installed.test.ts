/*
 * Runs `removeHalfDownload` against temporary npm caches. The first test lays out a download
 * folder by hand and checks whether it is removed. The second holds one start open while others
 * ask for the same folder, and follows when they may go on.
 */
import { existsSync } from 'node:fs';
import { mkdir, mkdtemp, rm, utimes, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { expect, onTestFinished, test, vi } from 'vitest';
import { removeHalfDownload } from './half-installed.ts';

const PACKAGE = '@modelcontextprotocol/server-memory';

test.each([
  ['half', ['npx', '-y', PACKAGE], [], false],
  ['half', ['cmd', '/c', 'npx', '--yes', `--package=${PACKAGE}`, 'mcp-server-memory'], [], false],
  ['whole', ['npx', '-y', PACKAGE, '/notes'], ['.package-lock.json'], true],
  ['half replaced', ['npx', '-y', PACKAGE], ['.package-lock.json', '.zod-gqaoEVkt'], false],
  ['half replaced', ['npx', '-y', PACKAGE], ['.package-lock.json', '@a/.b-83vFqCAF'], false],
  ['another', ['npx', '-y', `${PACKAGE}@latest`], [], true],
])('what npx has of a program that is %s: %j', async (_, words, files, stays) => {
  const cache = await mkdtemp(join(tmpdir(), 'quelix-npm-'));
  onTestFinished(() => rm(cache, { recursive: true }));
  // The name that npx gives it.
  const folder = join(cache, '_npx', '15b07286cbcc3329');
  const modules = join(folder, 'node_modules');
  await mkdir(join(modules, 'zod'), { recursive: true });
  await mkdir(join(modules, '@a'));
  for (const file of files) await writeFile(join(modules, file), '{}');
  // Of a process that was ended.
  const lock = join(folder, 'concurrency.lock');
  await mkdir(lock);
  // A lock changed within the last 60 seconds would keep the call polling.
  await utimes(lock, 1, 1);

  await removeHalfDownload(words, { npm_config_cache: cache });
  expect(existsSync(folder)).toBe(stays);
});

test('connectors that need the same program let the first one download or update it', async () => {
  vi.useFakeTimers({ toFake: ['performance'] });
  const cache = await mkdtemp(join(tmpdir(), 'quelix-npm-'));
  onTestFinished(async () => {
    vi.useRealTimers();
    await rm(cache, { recursive: true });
  });
  const start = () => removeHalfDownload(['npx', '-y', PACKAGE], { npm_config_cache: cache });
  // Longer than the 500 ms between two looks, so a waiting call has looked again at least once.
  const waits = (next: Promise<unknown>) => Promise.race([next, sleep(700, 'waits')]);
  const [end, next] = [await start(), start()];
  const modules = join(cache, '_npx', '15b07286cbcc3329', 'node_modules');
  await mkdir(join(modules, 'zod'), { recursive: true });
  expect(await waits(next)).toBe('waits');
  await writeFile(join(modules, '.package-lock.json'), '{}');
  // Even a whole folder must wait here, because the first start hasn't ended and the faked clock
  // hasn't reached 5000 ms.
  expect(await waits(next)).toBe('waits');
  // Some programs only start when the user has signed in.
  vi.advanceTimersByTime(5000);
  expect(await waits(next)).not.toBe('waits');

  const others = [start(), start()];
  expect(await waits(Promise.race(others))).toBe('waits');
  // Frees both before their own 5000 ms are over, since the folder is whole.
  end();
  await Promise.all(others);
  expect(existsSync(join(modules, 'zod'))).toBe(true);
});
