/*
 * Checks on a real temporary folder that a failed `replace` also removes its draft.
 */
import { mkdtemp, readdir, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { ProfileAssets } from './profile-assets.ts';

test("files that can't all be written leave nothing behind", async () => {
  const folder = await mkdtemp(join(tmpdir(), 'quelix-assets-'));
  const file = { content: new Uint8Array(1), isExecutable: false };
  // Maps keep their order, so `a` is already a file when `mkdir` needs it as the parent folder of
  // `a/b`.
  const files = new Map([
    ['a', file],
    ['a/b', file],
  ]);
  await expect(new ProfileAssets(folder).replace('s1', files)).rejects.toThrow('EEXIST');
  expect(await readdir(folder)).toEqual([]);
  await rm(folder, { recursive: true });
});
