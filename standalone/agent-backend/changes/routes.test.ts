/*
 * Checks over the routes which changes are attributed to a run and who may read them. The first
 * test mixes two runs with an edit made between them, with and without a Git repository and
 * version history, and expects the same list each time. The second reads a file's contents by the
 * identifiers from the list, then varies identifiers, path, account and space.
 */
import { readdir, rename, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import {
  folder,
  get,
  git,
  place,
  prepareTrialSpace,
  run,
  turnOn,
  write,
} from '../versions/trial-space.ts';

prepareTrialSpace();

test.each([
  { hasRepository: false, hasHistory: false },
  { hasRepository: false, hasHistory: true },
  { hasRepository: true, hasHistory: false },
  { hasRepository: true, hasHistory: true },
])('the review shows what the task changed, and nothing else: %o', async (space) => {
  await write({ 'a.txt': '1\n', 'b.txt': '1\n', 'c.txt': '1\n', 'users.txt': '1\n' });
  if (space.hasRepository) {
    git('init');
    git('add', 'a.txt');
    git('commit', '-m', 'First');
  }
  if (space.hasHistory) await turnOn();
  await run(
    'r1',
    () => write({ 'a.txt': '2\n' }),
    async () => {},
  );
  // Written between the two runs, so it belongs to neither and must be missing from the list
  // below.
  await write({ 'users.txt': '2\n' });
  await run('r2', async () => {
    await write({ 'a.txt': '3\n', 'new.txt': '1\n' });
    await rename(join(folder, 'b.txt'), join(folder, 'renamed.txt'));
    await rm(join(folder, 'c.txt'));
  });
  const { body } = await get('/runs/r2/git/changes', { space_id: 's1' });
  expect(body).not.toHaveProperty('available');
  // The array must match in length too, so an extra file fails the test. `a.txt` counts one line
  // each way because r2 starts from r1's "2", not from "1".
  expect(body.files).toMatchObject([
    { path: 'a.txt', status: 'modified', added_lines: 1, removed_lines: 1 },
    { path: 'b.txt', status: 'deleted' },
    { path: 'c.txt', status: 'deleted' },
    { path: 'new.txt', status: 'added' },
    { path: 'renamed.txt', status: 'added' },
  ]);
});

test('only the account that started the run sees its changes, as they were listed', async () => {
  await run('r1', () => write({ 'a.txt': 'a' }));
  const { body } = await get('/runs/r1/git/changes');
  const content = (query: Record<string, string>) =>
    get('/runs/r1/git/changes/content', { path: 'a.txt', ...query });
  expect((await content({ base_commit: body.base_commit })).status).toBe(200);
  // The base stands in for the target here, and an outdated list is refused in the same way.
  expect((await content({ target_commit: body.base_commit })).status).toBe(409);
  expect((await content({ path: '../a.txt' })).status).toBe(404);
  const none = { available: false };
  expect((await get('/runs/r1/git/changes', {}, 8)).body).toEqual(none);
  expect((await get('/runs/r1/git/changes', { space_id: 's2' })).body).toEqual(none);
  expect(await readdir(join(place, 'copies'))).toEqual([]);
});
