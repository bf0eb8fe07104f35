import { mkdir, mkdtemp, realpath, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { isNamedIn } from './files-user-named.ts';

let root: string;

beforeAll(async () => {
  root = await realpath(await mkdtemp(join(tmpdir(), 'quelix-named-')));
  await mkdir(join(root, 'ann/Downloads/tea list'), { recursive: true });
  await mkdir(join(root, 'ann/Library'));
  await mkdir(join(root, 'data'));
  for (const name of ['bill.txt', 'bill.txt.bak', 'tea', 'tea list/a.md', '.key']) {
    await writeFile(join(root, 'ann/Downloads', name), '');
  }
  await symlink(join(root, 'data'), join(root, 'ann/Downloads/data'));
  for (const name of ['HOME', 'USERPROFILE']) vi.stubEnv(name, join(root, 'ann'));
});
afterAll(async () => {
  vi.unstubAllEnvs();
  await rm(root, { recursive: true });
});

test.each([
  ['Summarise ~/Downloads/bill.txt.', 'ann/Downloads/bill.txt', true],
  ['Compare $/ann/Downloads/bill.txt, please', 'ann/Downloads/bill.txt', true],
  ['请总结~/Downloads/bill.txt的内容', 'ann/Downloads/bill.txt', true],
  ['Tidy "~/Downloads/"', 'ann/Downloads/tea list/a.md', true],
  ['Read ~/Downloads/tea list/a.md', 'ann/Downloads/tea list/a.md', true],
  ['Tidy ~/Downloads/data', 'data/x', false],
  ['Tidy ~/Downloads/data', 'ann/Downloads/data', true],
  ['Summarise bill.txt', 'ann/Downloads/bill.txt', false],
  ['Summarise ~/Downloads/bill.txt', 'ann/Downloads', false],
  ['Summarise ~/Downloads/bill.txt.bak', 'ann/Downloads/bill.txt', false],
  ['Read ~/Downloads/tea list/a.md', 'ann/Downloads/tea', false],
  // They lead elsewhere, are hidden or belong to programs.
  ['Tidy ~/Downloads', 'ann/Downloads/data/x', false],
  ['Tidy ~/Downloads', 'ann/Downloads/.key', false],
  ['Tidy ~/Library', 'ann/Library/a', false],
  // Nobody means all that is there.
  ['Search ~ and / and ~/ and $/ann and $', 'ann/Downloads/bill.txt', false],
])('"%s" names %s: %s', async (text, path, isNamed) => {
  expect(await isNamedIn([text.replaceAll('$', root)], join(root, path))).toBe(isNamed);
});
