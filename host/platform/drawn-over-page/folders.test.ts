/*
 * Checks listing, naming and save targets against real files in a temporary folder, built once for
 * all tests and removed at the end. The tests only read it or try names that are refused, so their
 * order doesn't matter.
 */
import { mkdir, mkdtemp, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { findSaveTarget, listFolder, makeFolder } from './folders.ts';

let folder: string;

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quelix-folders-'));
  // Compared as plain strings, "b 10" would come before "b 2", which is how the order test notices
  // a sort that ignores numbers.
  for (const name of ['b 10', 'b 2', '.hidden']) await mkdir(join(folder, name));
  for (const name of ['a.txt', '.env']) await writeFile(join(folder, name), '');
  // The entry of a link doesn't count as a directory itself, so this one is listed among the
  // folders only if its target is looked up.
  await symlink(join(folder, 'b 2'), join(folder, 'link'));
});
afterAll(() => rm(folder, { recursive: true }));

test('folders come first, in natural order, links to folders among them', async () => {
  const { entries, parent } = await listFolder(folder);
  expect(entries.map(({ name }) => name)).toEqual(['b 2', 'b 10', 'link', 'a.txt']);
  expect(parent).toBe(join(folder, '..'));
  // The root is its own parent, which is reported as null.
  expect((await listFolder('/')).parent).toBeNull();
});

test('a folder that cannot be listed says why', async () => {
  await expect(listFolder(join(folder, 'gone'))).rejects.toThrow('doesn’t exist');
  await expect(listFolder(join(folder, 'a.txt'))).rejects.toThrow('isn’t a folder');
});

test.each(['', '..', '../up', 'a/b', 'nul\0'])('"%s" is no name', async (name) => {
  await expect(makeFolder(folder, name)).rejects.toThrow('can’t be used as a name');
  await expect(findSaveTarget(folder, name)).rejects.toThrow('can’t be used as a name');
});

test('hidden files are found when saving over them', async () => {
  expect(await findSaveTarget(folder, '.env')).toEqual({
    path: join(folder, '.env'),
    taken: 'file',
  });
  expect(await findSaveTarget(folder, 'free')).toMatchObject({ taken: null });
  expect(await findSaveTarget(folder, 'b 2')).toMatchObject({ taken: 'folder' });
});
