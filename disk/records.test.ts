import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Records } from './records.ts';

const disk = vi.hoisted(() => ({ isFull: false }));
vi.mock('node:fs', async (importOriginal) => {
  const fs = await importOriginal<typeof import('node:fs')>();
  const writeFileSync: typeof fs.writeFileSync = (file, text, how) => {
    fs.writeFileSync(file, disk.isFull ? String(text).slice(0, 10) : text, how);
    if (disk.isFull) throw new Error('No space left on device');
  };
  return { ...fs, writeFileSync };
});

let folder: string;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quelix-records-'));
});
afterEach(() => rm(folder, { recursive: true }));

test('a full disk costs the change that met it, and nothing else', () => {
  const file = join(folder, 'records');
  const records = new Records(file);
  const notes = records.table<string>('notes');
  notes.put('a', 'before');
  disk.isFull = true;
  expect(() => notes.put('b', 'lost')).toThrow('No space left');
  disk.isFull = false;
  expect(notes.get('b')).toBeUndefined();
  notes.put('c', 'after');
  records.close();

  const reopened = new Records(file);
  expect(reopened.table('notes').all()).toEqual(['before', 'after']);
  reopened.close();
});
