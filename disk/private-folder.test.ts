/*
 * Runs `ensurePrivateFolder` on real folders: it must return `path` only if that is this user's
 * own directory, and a new folder otherwise. Each test starts without anything at `path`.
 */
import { chmod, chown, mkdir, mkdtemp, rm, stat, symlink } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { ensurePrivateFolder } from './private-folder.ts';

let shared: string;
let path: string;
beforeEach(async () => {
  shared = await mkdtemp(join(tmpdir(), 'quelix-shared-'));
  path = join(shared, 'pasted');
});
// Also removes the substitute folders, which are created next to `path`.
afterEach(() => rm(shared, { recursive: true }));

/**
 * The mask drops the file type: 0o40700 becomes 0o700.
 */
const modeOf = async (folder: string) => (await stat(folder)).mode & 0o777;

test.skipIf(process.platform === 'win32')('a folder of our own is closed to others', async () => {
  expect(await ensurePrivateFolder(path)).toBe(path);
  // An existing folder keeps its mode in `mkdir`, so only the later `chmod` can close it again.
  await chmod(path, 0o777);
  expect(await ensurePrivateFolder(path)).toBe(path);
  expect(await modeOf(path)).toBe(0o700);
});

test.skipIf(process.platform === 'win32')('a link that leads elsewhere is not used', async () => {
  await mkdir(join(shared, 'elsewhere'));
  await symlink(join(shared, 'elsewhere'), path);
  const folder = await ensurePrivateFolder(path);
  expect(folder).not.toBe(path);
  expect(await modeOf(folder)).toBe(0o700);
});

// Only root can give folders away. Without `getuid`, as on Windows, this is skipped.
test.runIf(process.getuid?.() === 0)('a folder of another user is not used', async () => {
  await mkdir(path);
  await chown(path, 12_345, 12_345);
  expect(await ensurePrivateFolder(path)).not.toBe(path);
});
