import { execFileSync } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import { closeSync, openSync, readFileSync, writeFileSync } from 'node:fs';
import { mkdir, mkdtemp, readdir, rename, rm, truncate, utimes, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { GitChangedFile } from '#api/git.ts';
import { readFolders } from '../read-folders.ts';
import { CopyLimit } from './copy-limit.ts';
import { FolderCopies } from './folder-copies.ts';
import { KeptChanges } from './kept-changes.ts';
import { Review } from './review.ts';
import type { RunChanges } from './run-changes.ts';
import { digestOf } from './run-copies.ts';
import { WatchedFolders } from './watched-folders.ts';

let place: string;
let folder: string;
let watched: WatchedFolders;

beforeEach(async () => {
  place = await mkdtemp(join(tmpdir(), 'quelix-changes-'));
  folder = join(place, 'Räume');
  await mkdir(folder);
  watched = new WatchedFolders(join(place, 'copies'));
});
afterEach(async () => {
  vi.restoreAllMocks();
  await rm(place, { recursive: true, maxRetries: 10 });
});

const at = (name: string) => join(folder, name);
const begin = (run = 'r1') => watched.begin(run, folder, join(place, run));

async function write(files: Record<string, string | Buffer>): Promise<void> {
  for (const [name, content] of Object.entries(files)) {
    await mkdir(dirname(at(name)), { recursive: true });
    await writeFile(at(name), content);
  }
}

/** The changes as the user sees them once the run has ended. */
async function review(run: RunChanges, id = 'r1', movedCount = 0) {
  const { artifacts, deleted_count } = await run.manifest();
  run.end();
  const found = Review.open(join(place, id));
  const list = await found?.list();
  if (!found || !list || list.available === false) throw new Error('There is no review');
  // The card below the answer lists the same files, except for deleted ones, which it only counts. Those that were
  // moved are among the new ones.
  const remaining = list.files.filter(({ status }) => status !== 'deleted');
  expect(artifacts.map(({ relativePath }) => relativePath).sort()).toEqual(
    remaining.map(({ path }) => path),
  );
  expect(deleted_count).toBe(list.files.length - remaining.length - movedCount);
  const describe = ({ path, status, added_lines: added, removed_lines: removed }: GitChangedFile) =>
    `${path} ${status} +${added} -${removed}`;
  return { ...list, found, summary: list.files.map(describe) };
}

test("only what the run's own calls change is reviewed", async () => {
  await write({
    'edited.txt': 'one\ntwo\nthree\nfour\nfive\n',
    'renamed.txt': 'same\n',
    'gone.txt': 'gone\n',
    'users.txt': 'before\n',
    'left.txt': 'same\n',
  });
  execFileSync('git', ['init', '--quiet', folder]);
  await write({ '.gitignore': 'ignored\n' });
  const run = begin();
  await run.during(async () => {
    await write({ 'edited.txt': 'ONE\ntwo\nthree\nfour\nfive\n', 'made/new.txt': 'a\n' });
    await write({ ignored: 'x\n', 'nested/.git/config': 'x', 'nested/in.txt': 'x\n', draft: 'x' });
    await write({ 'node_modules/x.js': 'x', 'cache/CACHEDIR.TAG': 'x', 'cache/x': 'x' });
    await rename(at('renamed.txt'), at('other name.txt'));
    await rm(at('gone.txt'));
    await write({ 'left.txt': 'same\n' });
  });
  // The user does this while the model thinks.
  await write({
    'users.txt': 'after\n',
    'mine.txt': 'mine\n',
    'edited.txt': 'ONE\ntwo\nthree\nfour\nFIVE\n',
  });
  await run.during(async () => {
    await write({ 'edited.txt': 'ONE\ntwo\nthree\n4\nFIVE\n' });
    await rm(at('draft'));
  });
  const { found, summary } = await review(run, 'r1', 1);
  expect(summary).toEqual([
    'edited.txt modified +2 -2',
    'gone.txt deleted +0 -1',
    'ignored added +1 -0',
    'made/new.txt added +1 -0',
    'nested/in.txt added +1 -0',
    'other name.txt added +1 -0',
    'renamed.txt deleted +0 -1',
  ]);
  expect(await found.contents('edited.txt')).toMatchObject({
    before: { content: 'one\ntwo\nthree\nfour\nFIVE\n' },
    after: { content: 'ONE\ntwo\nthree\n4\nFIVE\n' },
  });
});

test('what Git ignores is reviewed unless only commands have made it', async () => {
  execFileSync('git', ['init', '--quiet', folder]);
  await write({ '.gitignore': 'reports\n*.log\n', 'old.log': 'old\n' });
  const run = begin();
  const command = (act: () => Promise<void>) => run.during(act, undefined, { isCommand: true });
  const files = { 'reports/1.txt': '1\n', 'own.log': '1\n', 'old.log': '1\n', 'tea.txt': '1\n' };
  await command(() => write(files));
  await command(() => write({ 'reports/1.txt': '2\n' }));
  await run.during(() => write({ 'own.log': '2\n' }), at('own.log'));
  await command(() => write({ 'own.log': '3\n' }));
  expect((await review(run)).summary).toEqual([
    'old.log modified +1 -1',
    'own.log added +1 -0',
    'tea.txt added +1 -0',
  ]);
});

test('a file that another session writes during a command is only in its own review', async () => {
  const [run, other] = [begin(), begin('r2')];
  await run.during(async () => {
    await write({ 'mine.txt': '1\n' });
    await other.during(() => write({ 'other.txt': '2\n' }), at('other.txt'));
    await other.manifest();
  });
  expect((await review(run)).summary).toEqual(['mine.txt added +1 -0']);
  expect((await review(other, 'r2')).summary).toEqual(['other.txt added +1 -0']);
});

test('commands that follow at once in a large folder keep their changes apart', async () => {
  await write({ 'both.txt': '0\n', 'many/gone.txt': 'x\n' });
  for (let index = 0; index < 2000; index++) writeFileSync(at(`many/${index}`), '');
  watched = new WatchedFolders(join(place, 'copies'), async (places) => {
    await pause();
    return readFolders(places);
  });
  const [run, other] = [begin(), begin('r2')];
  const command = (by: RunChanges, act: () => Promise<void>) =>
    by.during(act, undefined, { isCommand: true });
  await command(run, async () => {});
  await command(run, () => write({ 'both.txt': '1\n', 'mine.txt': '1\n' }));
  await command(other, () => write({ 'both.txt': '1\n2\n', 'other.txt': '2\n' }));
  await command(run, () => rm(at('many/gone.txt')));
  expect((await review(run)).summary).toEqual([
    'both.txt modified +1 -1',
    'many/gone.txt deleted +0 -1',
    'mine.txt added +1 -0',
  ]);
  expect((await review(other, 'r2')).summary).toEqual([
    'both.txt modified +1 -0',
    'other.txt added +1 -0',
  ]);
});

test('files that are still being copied when the copies are closed end up nowhere else', async () => {
  await write({ 'small.txt': 'small\n' });
  const copies = new FolderCopies(folder, place);
  await (await copies.look()).read;
  await write({ 'large.txt': 'x'.repeat(1_000_000) });
  const { read } = await copies.look();
  copies.close();
  // The system gives it the number that the copies had.
  const other = openSync(join(place, 'other'), 'w');
  await read;
  closeSync(other);
  expect(readFileSync(join(place, 'other'), 'utf8')).toBe('');
});

test('files that cannot be shown are listed with their sizes', async () => {
  await write({ 'large.txt': 'x'.repeat(2_000_001), 'table.xlsx': 'PK\0\0' });
  const run = begin();
  const picture = Buffer.from([137, 80, 0, 1]);
  const odd = 'neue\n\t"Datei" :(top)*.txt';
  const second = new Date('2026-01-01T12:00:00Z');
  await run.during(async () => {
    await write({ 'large.txt': 'y'.repeat(2_000_002), 'table.xlsx': 'PK\0\x01', [odd]: 'ü\n' });
    await write({ 'image.png': picture });
    await utimes(at('table.xlsx'), second, second);
  });
  const { files, found } = await review(run);
  const nothing = { added_lines: null, removed_lines: null };
  expect(files).toMatchObject([
    { path: 'image.png', binary: true, before_size: null, after_size: 4, ...nothing },
    { path: 'large.txt', before_size: 2_000_001, after_size: 2_000_002, ...nothing },
    { path: odd, binary: false, after_size: 3 },
    { path: 'table.xlsx', binary: true, status: 'modified', ...nothing },
  ]);
  expect(await found.contents('large.txt')).toMatchObject({ before: { too_large: true } });
  expect(await found.bytes('image.png', 'after')).toEqual(picture);
});

test.runIf(process.platform === 'linux')(
  'files in iCloud are only downloaded when a tool changes them',
  async () => {
    vi.spyOn(process, 'platform', 'get').mockReturnValue('darwin');
    await write({ 'by-command.png': '', 'by-tool.png': '' });
    // Such a file has a size, but takes no room.
    for (const name of ['by-command.png', 'by-tool.png']) await truncate(at(name), 5000);
    const run = begin();
    await run.during(() => write({ 'by-command.png': 'new\n' }));
    await run.during(() => write({ 'by-tool.png': 'new\n' }), at('by-tool.png'));
    const { found, summary } = await review(run);
    expect(summary).toHaveLength(2);
    const isKept = async (name: string) => (await found.bytes(name, 'before'))?.length;
    expect([await isKept('by-command.png'), await isKept('by-tool.png')]).toEqual([
      undefined,
      5000,
    ]);
  },
);

test('a file that can no longer be listed is not shown as deleted', async () => {
  await write({ 'built/old.js': '1\n', 'in/built/old.js': '1\n' });
  const run = begin();
  await run.during(() => write({ 'built/CACHEDIR.TAG': 'x', 'new.txt': '1\n' }));
  await run.during(() => rm(at('built/CACHEDIR.TAG')));
  expect((await review(run)).summary).toEqual(['new.txt added +1 -0']);
});

test("a renamed folder's files aren't deleted, but those of a folder that a command deletes are", async () => {
  await write({ 'tea.txt': '1\n' });
  const run = begin();
  const command = (act: () => Promise<void>) => run.during(act, undefined, { isCommand: true });
  const elsewhere = join(place, 'Zimmer');
  await command(() => rename(folder, elsewhere));
  // The calls fail now.
  await command(async () => {});
  await run.during(async () => {}, at('tea.txt'));
  expect(await run.manifest()).toMatchObject({ deleted_count: 0 });
  await rename(elsewhere, folder);
  await command(() => write({ 'cup.txt': '1\n' }));
  expect(await run.manifest()).toMatchObject({ artifacts: [{}], deleted_count: 0 });
  await command(() => rm(folder, { recursive: true }));
  expect((await review(run)).summary).toEqual(['tea.txt deleted +0 -1']);
});

test.runIf(process.platform === 'linux')(
  'files whose names are not valid UTF-8 are listed',
  async () => {
    const named = (bytes: string) => Buffer.from(at(bytes).replace('Räume', 'RÃ¤ume'), 'latin1');
    await writeFile(named('caf\xE9'), '1');
    await write({ 'th\u00E9': '1\n' });
    const run = begin();
    await run.during(async () => {
      await writeFile(named('caf\xE9'), '22');
      await rename(at('th\u00E9'), named('th\xE9'));
    });
    expect((await review(run, 'r1', 1)).summary).toEqual([
      'caf\uFFFD modified +null -null',
      'th\u00E9 deleted +0 -1',
      'th\uFFFD added +null -null',
    ]);
  },
);

test("texts in the encodings of Windows' programs are compared line by line", async () => {
  const utf16 = (text: string) => Buffer.from(`\uFEFF${text}`, 'utf16le');
  await write({
    'utf-16.txt': utf16('grün\nschwarz\n'),
    'ansi.txt': Buffer.from('grün\n', 'latin1'),
  });
  const run = begin();
  await run.during(async () => {
    await write({
      'utf-16.txt': utf16('grün\nweiß\n'),
      'ansi.txt': Buffer.from('weiß\n', 'latin1'),
    });
  });
  const { found, summary } = await review(run);
  expect(summary).toEqual(['ansi.txt modified +1 -1', 'utf-16.txt modified +1 -1']);
  expect(await found.contents('utf-16.txt')).toMatchObject({
    before: { content: 'grün\nschwarz\n' },
    after: { content: 'grün\nweiß\n', binary: false },
  });
  expect(await found.contents('ansi.txt')).toMatchObject({ after: { content: 'weiß\n' } });
});

test('more than 500 changed files are listed only in part, but all are counted', async () => {
  const run = begin();
  const files = Array.from({ length: 501 }, (_, index) => [`${index}.txt`, 'x\n']);
  await run.during(() => write(Object.fromEntries(files)));
  await run.manifest();
  const list = await Review.open(join(place, 'r1'))?.list();
  expect(list).toMatchObject({ truncated: true, totals: { added: 501, removed: 0 } });
  expect(list).toHaveProperty('files.length', 500);
});

/** Each run finds what the one before has left. */
async function changeOften(content: (run: number) => string, runs: number): Promise<string[]> {
  const ids = Array.from({ length: runs }, (_, index) => `r${index + 1}`);
  for (const [index, id] of ids.entries()) {
    const run = begin(id);
    await run.during(() => write({ 'a.txt': content(index + 1) }));
    await review(run, id);
  }
  return ids.map((id) => join(place, id));
}

test('what several runs have in common is on the disk once, and goes with the last of them', async () => {
  const long = (run: number) => `${run}\n${'the same line again\n'.repeat(50_000)}`;
  await write({ 'a.txt': long(0) });
  const folders = await changeOften(long, 3);
  const usage = execFileSync('du', ['-sk', ...folders, join(place, 'shared-copies')], {
    encoding: 'utf8',
  });
  const kilobytes = usage
    .split('\n')
    .reduce((sum, line) => sum + Number.parseInt(line || '0', 10), 0);
  expect(kilobytes).toBeLessThan(200);

  new KeptChanges(join(place, 'r2')).remove();
  const contents = async (id: string) => Review.open(join(place, id))?.contents('a.txt');
  expect(await contents('r1')).toMatchObject({ after: { content: long(1) } });
  expect(await contents('r3')).toMatchObject({ before: { content: long(2) } });
  for (const folder of folders) new KeptChanges(folder).remove();
  expect(await readdir(join(place, 'shared-copies'))).toEqual([]);
});

test('beyond the limit only the oldest copies go, and their reviews still list everything', async () => {
  await write({ 'a.txt': 'old\n' });
  const folders = await changeOften(() => `${randomBytes(20_000).toString('hex')}\n`, 6);
  // Earlier versions kept them like this.
  const [first = ''] = folders;
  const old = Buffer.from('old\n');
  await writeFile(join(first, digestOf(old)), old);
  await rm(join(first, `${digestOf(old)}.gz`));
  expect(await Review.open(first)?.contents('a.txt')).toMatchObject({
    before: { content: 'old\n' },
  });

  const lists = () => Promise.all(folders.map((folder) => Review.open(folder)?.list()));
  const before = await lists();
  await new CopyLimit(() => folders.toReversed(), 110_000).runEnded(first);
  expect(await lists()).toEqual(before);
  const areGone = folders.map(async (folder) => {
    const found = await Review.open(folder)?.contents('a.txt');
    return found?.after.copy_gone ?? false;
  });
  expect(await Promise.all(areGone)).toEqual([true, true, true, false, false, false]);
});

test.each(['was killed', 'ended'])(
  'what a command did before the program %s is in the review as soon as it is back',
  async (end) => {
    await write({ 'old.txt': '1\n', 'changed.txt': '1\n', 'twice.txt': '1\n' });
    await write({ 'gone.txt': '1\n', 'replaced.txt': '1\n' });
    const cutOff = begin();
    await cutOff.during(() => write({ 'twice.txt': '2\n' }), at('twice.txt'));
    await cutOff.during(() => write({ 'draft.txt': '2\n' }), at('draft.txt'));
    await cutOff.manifest();
    await pause();
    // The program ends before this change is kept.
    vi.spyOn(KeptChanges.prototype, 'keepFile').mockReturnValueOnce(new Promise(() => {}));
    await cutOff.during(() => write({ 'new.txt': '2\n' }));
    await new Promise<void>((begun) => {
      // Never ends, as far as this run knows.
      void cutOff.during(() => new Promise(() => begun()));
    });
    await write({ 'changed.txt': '2\n', 'twice.txt': '3\n' });
    await rm(at('draft.txt'));
    await rm(at('gone.txt'));
    // As `sed -i` does it.
    await write({ sed1234: '2\n' });
    await rename(at('sed1234'), at('replaced.txt'));
    if (end === 'ended') {
      await pause();
      watched.close();
      await pause();
      await write({ 'old.txt': '2\n' });
    }

    watched = new WatchedFolders(join(place, 'copies'));
    watched.recover('r1', join(place, 'r1'));
    await watched.recovered('r1');
    // The user does this before the run is resumed.
    await write({ 'changed.txt': '3\n', 'mine.txt': 'mine\n' });
    const { files, summary } = await review(begin());
    expect(summary).toEqual([
      'changed.txt modified +null -null',
      'gone.txt deleted +null -null',
      'new.txt added +1 -0',
      'replaced.txt modified +null -null',
      'twice.txt modified +1 -1',
    ]);
    expect(files[0]).toMatchObject({ before_unavailable: true });
  },
);

/** The times of files are a little less exact than the clock. */
const pause = () => new Promise((resolve) => setTimeout(resolve, 100));
