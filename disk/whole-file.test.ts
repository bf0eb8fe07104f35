/*
 * Checks on a real disk that a file is replaced completely or not at all, and that no draft stays
 * behind when writers compete or fail. Each test gets a new folder, so listing it shows what a
 * call has left there.
 */
import {
  mkdir,
  mkdtemp,
  readdir,
  readFile,
  readlink,
  rm,
  stat,
  symlink,
  writeFile,
} from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { PassThrough } from 'node:stream';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { checkWritable, removeDrafts, writeWholeFile } from './whole-file.ts';

let folder: string;

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quelix-atomic-'));
});
afterEach(() => rm(folder, { recursive: true }));

test.skipIf(process.platform === 'win32')(
  'a new file and its folders are the user’s alone',
  async () => {
    const path = join(folder, 'secure', 'tokens.json');
    await writeWholeFile(path, 'secret');
    expect((await stat(path)).mode & 0o777).toBe(0o600);
    expect((await stat(join(folder, 'secure'))).mode & 0o777).toBe(0o700);
  },
);

test('simultaneous writers leave one complete file and nothing else', async () => {
  const path = join(folder, 'state');
  await writeFile(path, 'old');
  // Long enough for writes to overlap. A mixture of two texts would equal none of the four.
  const texts = ['a', 'b', 'c', 'd'].map((letter) => letter.repeat(200_000));
  await Promise.all(texts.map((text) => writeWholeFile(path, text)));
  expect(texts).toContain(await readFile(path, 'utf8'));
  expect(await readdir(folder)).toEqual(['state']);
});

test('a name may be as long as the system allows', async () => {
  // 251 + 4 = 255 characters, so a draft named after the file with something added wouldn't fit.
  const name = `${'x'.repeat(251)}.txt`;
  await writeWholeFile(join(folder, name), 'text');
  expect(await readdir(folder)).toEqual([name]);
});

test.skipIf(process.platform === 'win32')(
  'a link stays, and the file that it leads to gets the text',
  async () => {
    await symlink('kept/mcp.json', join(folder, 'mcp.json'));
    // The link leads nowhere yet, so this call has to create `kept` and the file. The next one
    // replaces a file that exists.
    await writeWholeFile(join(folder, 'mcp.json'), '{}');
    await writeWholeFile(join(folder, 'mcp.json'), '[]');
    expect(await readFile(join(folder, 'kept', 'mcp.json'), 'utf8')).toBe('[]');
    expect(await readlink(join(folder, 'mcp.json'))).toBe('kept/mcp.json');
  },
);

test('a failure is reported and leaves no temporary file', async () => {
  // A folder with content can't be replaced by a file, so the failure comes only after the draft
  // is written.
  await mkdir(join(folder, 'taken', 'inside'), { recursive: true });
  await expect(writeWholeFile(join(folder, 'taken'), 'text')).rejects.toThrow();
  expect(await readdir(folder)).toEqual(['taken']);
});

test('a folder counts as writable if a file fits into it, and no file is left behind', async () => {
  await checkWritable(join(folder, 'new'));
  expect(await readdir(join(folder, 'new'))).toEqual([]);
  await writeFile(join(folder, 'file'), '');
  await expect(checkWritable(join(folder, 'file'))).rejects.toThrow();
});

test('what a killed program has left of a file can be deleted', async () => {
  // Lacks the leading dot and the id of a draft, so it has to survive.
  await writeFile(join(folder, 'whole.tmp'), 'text');
  const endless = new PassThrough();
  const writing = writeWholeFile(join(folder, 'file'), endless);
  // The draft appears some time after the call. Deleting earlier would find nothing.
  await expect.poll(() => readdir(folder)).toHaveLength(2);
  removeDrafts(folder);
  expect(await readdir(folder)).toEqual(['whole.tmp']);
  // Ends the pending write, which closes its file before the folder is deleted. That the draft is
  // already gone must not hide this error.
  endless.destroy(new Error('killed'));
  await expect(writing).rejects.toThrow('killed');
});
