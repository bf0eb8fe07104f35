/*
 * Checks that no file is left on the disk when storing is cut short or overlaps with the deletion
 * of its session. Each test has a folder of its own, and open builds the records and the files on
 * top of it, so a second call acts like a restart of the program.
 */
import { mkdtemp, readdir, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { Records } from '#disk/records.ts';
import type { Account } from './accounts.ts';
import { CloudFiles } from './files.ts';

const OWNER = { id: 1 } as Account;
const NEWS = { name: 'news.txt', type: 'text/plain', bytes: Buffer.from('Rain') };

let folder: string;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quelix-cloud-files-'));
});
afterEach(() => rm(folder, { recursive: true }));

function open() {
  const records = new Records(join(folder, 'records'));
  return { records, files: new CloudFiles(records, join(folder, 'files'), 'key') };
}

test('a file whose storing was interrupted is deleted with its session', async () => {
  const killed = open();
  const storing = killed.files.store(OWNER, 'session', NEWS).catch(() => {});
  // store puts its row before it first waits, so the row is already there when the records are
  // closed.
  killed.records.close();
  await storing;
  expect(await readdir(join(folder, 'files'))).toHaveLength(1);

  const { records, files } = open();
  await files.removeOf(OWNER.id, 'session');
  expect(await readdir(join(folder, 'files'))).toEqual([]);
  records.close();
});

test('a file is not left behind by a session that is deleted while it is being stored', async () => {
  const { records, files } = open();
  const storing = files.store(OWNER, 'session', NEWS);
  // The row exists by now, but the file may not. After writing, store has to notice that its row
  // is gone.
  await files.removeOf(OWNER.id, 'session');
  await storing;
  expect(await readdir(join(folder, 'files'))).toEqual([]);
  records.close();
});
