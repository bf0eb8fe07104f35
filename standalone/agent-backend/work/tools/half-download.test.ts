/*
 * Lays out npx's folder for a program in a temporary npm cache and checks whether
 * removeHalfDownload deletes it. The folder's name is fixed, so a command that hashes to another
 * name must leave it alone.
 */
import { existsSync } from 'node:fs';
import { mkdir, mkdtemp, rm, utimes, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { removeHalfDownload } from './half-download.ts';

const PACKAGE = '@modelcontextprotocol/server-memory';

// The second command's package comes from `--package=`, not from its first plain word. In the
// third, "/notes" doesn't change the folder's name.
test.each([
  ['half', ['npx', '-y', PACKAGE], [], false],
  ['half', ['cmd', '/c', 'npx', '--yes', `--package=${PACKAGE}`, 'mcp-server-memory'], [], false],
  ['whole', ['npx', '-y', PACKAGE, '/notes'], ['.package-lock.json'], true],
  ['another', ['npx', '-y', `${PACKAGE}@latest`], [], true],
])('what npx has of a program that is %s: %j', async (_, words, files, stays) => {
  const cache = await mkdtemp(join(tmpdir(), 'quelix-npm-'));
  onTestFinished(() => rm(cache, { recursive: true }));
  // The name that npx gives it.
  const folder = join(cache, '_npx', '15b07286cbcc3329');
  const modules = join(folder, 'node_modules');
  await mkdir(join(modules, 'zod'), { recursive: true });
  for (const file of files) await writeFile(join(modules, file), '{}');
  // Of a process that was ended.
  const lock = join(folder, 'concurrency.lock');
  await mkdir(lock);
  // These are seconds since 1970. A fresh lock would keep the call waiting for a minute.
  await utimes(lock, 1, 1);

  await removeHalfDownload(words, { npm_config_cache: cache });
  expect(existsSync(folder)).toBe(stays);
});
