import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Records } from './records.ts';

/** Whether writing fails for all files, or only for a second copy of the records. */
const disk = vi.hoisted(() => ({ isFull: false, isNearlyFull: false }));
vi.mock('node:fs', async (importOriginal) => {
  const fs = await importOriginal<typeof import('node:fs')>();
  const writeFileSync: typeof fs.writeFileSync = (file, text, how) => {
    const isFull = disk.isFull || (disk.isNearlyFull && typeof file === 'string');
    fs.writeFileSync(file, isFull ? String(text).slice(0, 10) : text, how);
    if (isFull) throw new Error('No space left on device');
  };
  return { ...fs, writeFileSync };
});

let folder: string;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quelix-records-'));
});
afterEach(() => rm(folder, { recursive: true }));

test('a full disk loses only the change that could not be written', () => {
  const file = join(folder, 'records');
  const records = new Records(file);
  const notes = records.table<string>('notes');
  notes.put('a', 'before');
  disk.isFull = true;
  expect(() => notes.put('b', 'lost')).toThrow('No space left');
  disk.isFull = false;
  expect(notes.get('b')).toBeUndefined();
  disk.isFull = true;
  notes.note('n', 'noted');
  expect(notes.get('n')).toBe('noted');
  disk.isFull = false;
  notes.put('c', 'after');
  records.close();

  const reopened = new Records(file);
  expect(reopened.table('notes').all()).toEqual(['before', 'noted', 'after']);
  reopened.close();
});

test('without room for a second copy, no record is lost', () => {
  const file = join(folder, 'records');
  const open = () => {
    const records = new Records(file);
    return { records, notes: records.table<number>('notes') };
  };
  const first = open();
  first.notes.put('a', 0);
  first.notes.put('a', 1);
  first.records.close();

  disk.isNearlyFull = true;
  const second = open();
  // More changes than the file may contain before it is compacted.
  for (let change = 2; change <= 10_100; change += 1) second.notes.put('a', change);
  second.records.close();
  expect(readdirSync(folder)).toEqual(['records']);

  disk.isNearlyFull = false;
  const third = open();
  expect(third.notes.get('a')).toBe(10_100);
  third.records.close();
  expect(readFileSync(file, 'utf8')).toBe('["notes","a",10100]\n');
});

test('a damaged line loses only its own change, and the damaged file is kept', () => {
  const file = join(folder, 'records');
  const damaged = '["notes","a",1]\n\0\0\0["notes","b",2]\n["notes","c",3]\n';
  writeFileSync(file, damaged);
  const records = new Records(file);
  expect(records.table('notes').all()).toEqual([1, 3]);
  records.close();
  const [copy = ''] = readdirSync(folder).filter((name) => name.includes('damaged'));
  expect(readFileSync(join(folder, copy), 'utf8')).toBe(damaged);
});

test.each([
  ['damaged', (text: string) => text.replace('"users","a"', '\0'.repeat(11))],
  ['cut off', (text: string) => text.slice(0, -3)],
  ['empty', () => ''],
])('a record on which others depend survives in a file that is %s', (_, damage) => {
  const file = join(folder, 'records');
  const open = () => {
    const records = new Records(file, ['users']);
    return { records, users: records.table<number>('users') };
  };
  const first = open();
  first.users.put('deleted', 0);
  first.users.put('a', 1);
  first.users.remove('deleted');
  first.users.put('a', 2);
  first.records.close();
  open().records.close();
  writeFileSync(file, damage(readFileSync(file, 'utf8')));
  // The second start finds a whole file again.
  for (let start = 0; start < 2; start += 1) {
    const { records, users } = open();
    expect(users.all()).toEqual([2]);
    records.close();
  }
});

test('a record whose latest change was damaged gets it from the copy', () => {
  const file = join(folder, 'records');
  const open = () => {
    const records = new Records(file, ['spaces']);
    return { records, spaces: records.table<{ name: string; updated_at: string }>('spaces') };
  };
  const first = open();
  first.spaces.put('a', { name: 'Before', updated_at: '2026-01-01' });
  first.spaces.put('a', { name: 'After', updated_at: '2026-01-02' });
  first.records.close();
  writeFileSync(file, readFileSync(file, 'utf8').replace('After', '\0'.repeat(5)));
  const { records, spaces } = open();
  expect(spaces.get('a')?.name).toBe('After');
  records.close();
});

test('a record that an earlier version has deleted stays deleted', () => {
  const file = join(folder, 'records');
  const records = new Records(file, ['users']);
  records.table('users').put('a', 1);
  records.close();
  const earlier = new Records(file);
  earlier.table('users').put('b', 2);
  earlier.table('users').remove('a');
  earlier.close();
  const now = new Records(file, ['users']);
  expect(now.table('users').all()).toEqual([2]);
  now.close();
});

test('a file that the system refuses to read is named, and never counts as empty', () => {
  expect(() => new Records(folder)).toThrow(
    expect.objectContaining({
      message: expect.stringContaining(`${folder} can't be read`),
      path: folder,
    }),
  );
});

test.each([
  ['damaged', '["counters","notes",\0\0\n["notes","7","kept"]\n'],
  ['cut off', '["notes","7","kept"]\n["counters","not'],
])('a counter that is %s never gives a record the number of another one', (_, text) => {
  const file = join(folder, 'records');
  writeFileSync(file, text);
  const records = new Records(file);
  expect(records.nextId('notes')).toBe(8);
  records.close();
});

test('the file can be replaced while it is open, and takes more changes', () => {
  const file = join(folder, 'records');
  const records = new Records(file);
  const notes = records.table<{ id: string }>('notes');
  notes.put('old', { id: 'old' });
  records.reset({ notes: [{ id: 'a' }] });
  notes.put('b', { id: 'b' });
  records.close();
  expect(readFileSync(file, 'utf8')).not.toContain('old');

  const reopened = new Records(file);
  expect(reopened.table('notes').all()).toEqual([{ id: 'a' }, { id: 'b' }]);
  reopened.close();
});
