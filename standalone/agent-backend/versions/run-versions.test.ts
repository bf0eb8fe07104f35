import { readFile, rm, utimes } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import {
  app,
  aRun,
  folder,
  get,
  git,
  moveSpace,
  place,
  prepareTrialSpace,
  run,
  save,
  turnOn,
  USER,
  versions,
  write,
} from './trial-space.ts';

const NONE = { available: false };

prepareTrialSpace();

test('a Space within a larger repository saves only its own files', async () => {
  const top = folder;
  await write({ 'outside.txt': '1', 'part/in.txt': '1' });
  git('init');
  git('add', '.');
  git('commit', '-m', 'First');
  await write({ 'outside.txt': '2', 'part/in.txt': '2' });
  git('add', 'outside.txt');
  moveSpace(join(top, 'part'));
  await turnOn(false);
  await run('r1', () => write({ 'in.txt': '3' }));
  expect((await get('/runs/r1/git/changes')).body.files).toMatchObject([{ path: 'in.txt' }]);
  const changed = { path: 'in.txt' };
  expect((await get('/runs/r1/git/changes/content', changed)).body).toMatchObject({
    before: { content: '2' },
    after: { content: '3' },
  });
  for (const path of ['../outside.txt', join(top, 'outside.txt')]) {
    expect((await get('/runs/r1/git/changes/content', { path })).status).toBe(404);
  }
  expect((await save()).body).toEqual({ paths: ['in.txt'] });
  moveSpace(top);
  expect(git('status', '--porcelain')).toBe('M  outside.txt\n');
});

test("a run's changes are listed, and the user's branches and index stay as they are", async () => {
  await write({
    'kept.txt': 'same',
    'old.txt': 'one\ntwo\n',
    'gone.txt': 'gone\n',
    'staged.txt': '1',
    '.gitignore': 'secret\n',
    secret: 'x',
  });
  git('init', '-b', 'main');
  git('add', '.');
  git('commit', '-m', 'First');
  await write({ 'staged.txt': '2', 'mine.txt': 'not saved yet' });
  git('add', 'staged.txt');
  await write({ 'staged.txt': '3' });
  await turnOn(false);

  const usersOwn = async () => [
    git('rev-parse', 'HEAD'),
    git('symbolic-ref', 'HEAD'),
    git('--no-optional-locks', 'status', '--porcelain=v2'),
    await readFile(join(folder, '.git/index'), 'hex'),
  ];
  const state = await usersOwn();
  await versions.beforeRun(aRun('r1'), folder);
  expect(await usersOwn()).toEqual(state);

  const odd = 'neue\n\t"Datei" :(top)*.txt';
  await rm(join(folder, 'gone.txt'));
  await write({
    'old.txt': 'one\n2\n3\n',
    [odd]: 'ü\n',
    'image.png': Buffer.from([137, 80, 0, 1]),
    'large.txt': 'x'.repeat(2_000_001),
    secret: 'y',
  });
  const after = git('--no-optional-locks', 'status', '--porcelain=v2');
  await versions.afterRun({ run_id: 'r1' });
  expect(git('--no-optional-locks', 'status', '--porcelain=v2')).toBe(after);
  expect(await readFile(join(folder, '.git/index'), 'hex')).toBe(state[3]);

  const { status, body } = await get('/runs/r1/git/changes', { space_id: 's1' });
  expect(status).toBe(200);
  expect(body).not.toHaveProperty('available');
  const [gone, image, large, added, old] = body.files;
  expect(body.files).toHaveLength(5);
  expect(gone).toMatchObject({ path: 'gone.txt', status: 'deleted', after_size: null });
  expect(image).toMatchObject({ path: 'image.png', binary: true, added_lines: null });
  expect(large).toMatchObject({ path: 'large.txt', after_size: 2_000_001 });
  expect(added).toMatchObject({ path: odd, status: 'added', before_size: null, after_size: 3 });
  expect(old).toEqual({
    path: 'old.txt',
    status: 'modified',
    binary: false,
    before_size: 8,
    after_size: 8,
    added_lines: 2,
    removed_lines: 1,
  });
  expect(body.totals).toEqual({ added: 4, removed: 2 });

  const { base_commit, target_commit } = body;
  const content = async (path: string) =>
    (await get('/runs/r1/git/changes/content', { path, base_commit, target_commit })).body;
  const none = { content: null, too_large: false, binary: false };
  expect(await content(odd)).toEqual({ before: none, after: { ...none, content: 'ü\n' } });
  expect((await content('large.txt')).after).toEqual({ ...none, too_large: true });
  expect((await content('image.png')).after).toEqual({ ...none, binary: true });

  const search = new URLSearchParams({ email: USER.email, path: 'image.png', side: 'after' });
  const blob = await app.request(`/runs/r1/git/changes/blob?${search}`);
  expect(Buffer.from(await blob.arrayBuffer())).toEqual(Buffer.from([137, 80, 0, 1]));

  const other = { path: 'old.txt', target_commit: base_commit };
  expect((await get('/runs/r1/git/changes/content', other)).status).toBe(409);
  expect((await get('/runs/r1/git/changes', { email: 'eve@example.test' })).body).toEqual(NONE);
});

test('a file that changes within the same second and keeps its size is noticed', async () => {
  const second = new Date('2026-01-01T12:00:00Z');
  const writeNow = async (text: string) => {
    await write({ 'a.txt': text });
    await utimes(join(folder, 'a.txt'), second, second);
  };
  await turnOn();
  // Some disks don't store the time of this change.
  git('config', 'core.trustctime', 'false');
  await writeNow('1');
  await save();
  await utimes(join(folder, '.git/index'), second, second);
  await run('r1', () => writeNow('2'));
  expect((await get('/runs/r1/git/changes')).body.files).toHaveLength(1);
});

test('the changes can be read before the run has ended, and remain the same afterwards', async () => {
  await turnOn();
  await versions.beforeRun(aRun('r1'), folder);
  await write({ 'a.txt': 'a' });
  const [early, atOnce] = await Promise.all([
    get('/runs/r1/git/changes'),
    get('/runs/r1/git/changes'),
    versions.afterRun({ run_id: 'r1' }),
  ]);
  expect(early.body.files).toHaveLength(1);
  expect(atOnce).toEqual(early);
  await write({ 'later.txt': '' });
  expect(await get('/runs/r1/git/changes')).toEqual(early);
});

test('a session shows the changes of all its runs together', async () => {
  await turnOn();
  await run('r0', async () => {});
  await run('r1', () => write({ 'a.txt': '1' }));
  await run('r2', () => write({ 'b.txt': '2' }));
  await run('r3', async () => {});
  const { body } = await get('/projects/p1/git/changes');
  expect(body.files.map((file: { path: string }) => file.path)).toEqual(['a.txt', 'b.txt']);
  expect((await get('/runs/r3/git/changes')).body.files).toEqual([]);
});

test('more than 500 changed files are listed only in part, but all are counted', async () => {
  await turnOn();
  const files = Array.from({ length: 501 }, (_, at) => [`${at}.txt`, 'x\n']);
  await run('r1', () => write(Object.fromEntries(files)));
  const { body } = await get('/runs/r1/git/changes');
  expect(body).toMatchObject({ truncated: true, totals: { added: 501, removed: 0 } });
  expect(body.files).toHaveLength(500);
});

test('runs get no versions while those are off, or in another folder', async () => {
  await run('r1', () => write({ 'a.txt': 'a' }));
  expect((await get('/runs/r1/git/changes')).body).toEqual(NONE);
  await turnOn();
  await versions.beforeRun(aRun('r2'), place);
  await versions.afterRun({ run_id: 'r2' });
  expect((await get('/runs/r2/git/changes')).body).toEqual(NONE);
});
