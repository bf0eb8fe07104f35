/*
 * These tests drive version history through the app's HTTP routes and then check the result with
 * the real Git in a temporary folder. trial-space.ts supplies the folder, the backend and the
 * helpers, and renews them before each test. A typical test turns versions on, writes files, saves
 * and compares the answer with what Git itself reports. Saves within one test need different
 * request ids, because a repeated id gets the first answer again. Some tests put a broken setting,
 * a held lock or a substitute program in the way, to pin down what is then refused, left out or
 * still saved.
 */
import { execFileSync } from 'node:child_process';
import { existsSync, rmSync } from 'node:fs';
import { chmod, readdir, rm, stat, truncate, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { findRepository, type Repository } from './repository.ts';
import {
  folder,
  get,
  git,
  place,
  prepareTrialSpace,
  records,
  run,
  SPACE,
  save,
  start,
  turnOn,
  write,
} from './trial-space.ts';
import { stageForUser } from './write-commits.ts';

prepareTrialSpace();

test("a new repository needs consent, and doesn't change the files", async () => {
  // node_modules is there to show that it isn't offered for saving, although the test writes no
  // ignore file.
  await write({ 'a.txt': 'a', 'node_modules/x/index.js': '' });
  expect((await get(`${SPACE}/status`)).body).toMatchObject({
    enabled: false,
    consent_required: true,
  });
  expect((await turnOn(false)).status).toBe(409);
  // The refused attempt must not leave a .git folder behind.
  expect(await readdir(folder)).toEqual(['a.txt', 'node_modules']);

  expect((await turnOn()).status).toBe(204);
  expect((await get(`${SPACE}/status`)).body).toMatchObject({
    enabled: true,
    state: 'ready',
    diagnostics: { healthy: true },
    pending_managed_paths: ['a.txt'],
    pending_managed_paths_truncated: false,
  });
  // The trial backend knows no folder for this Space, so the answer comes from the branch for a
  // missing folder.
  expect((await get('/spaces/other/git/status')).body).toMatchObject({ enabled: false });
});

test('a save point is created once, on the version that the user saw', async () => {
  await turnOn();
  await write({ 'a.txt': 'a' });
  // The digest stands for the versions, not for the files, so b.txt, which appears afterwards,
  // doesn't make it outdated.
  const seen = (await get(`${SPACE}/status`)).body.diagnostics.repo_state.digest;
  // Agents create files all the time.
  await write({ 'b.txt': 'b' });
  // Both requests have the same id and run at once. The second must get the first one's answer
  // instead of a 409 for having nothing left to save.
  const [first, again] = await Promise.all([save('r2', seen), save('r2', seen)]);
  expect(first).toEqual({ status: 200, body: { paths: ['a.txt', 'b.txt'] } });
  expect(again).toEqual(first);
  // A new backend on the same records shows that the answer to r2 is kept on disk and not just in
  // memory.
  records.close();
  start();
  expect(await save('r2')).toEqual(first);
  expect(git('rev-list', '--count', 'HEAD')).toBe('1\n');
  // This request carries the current digest, so it is refused because no file has changed.
  expect((await save('r3')).status).toBe(409);

  await write({ 'c.txt': 'c' });
  // Here a file has changed, but `seen` dates from before the first save point, so the refusal
  // comes from the digest.
  expect((await save('r4', seen)).status).toBe(409);
  expect(git('rev-list', '--count', 'HEAD')).toBe('1\n');
});

test('changed files are listed up to a limit, but all of them are saved', async () => {
  await turnOn();
  // With 1001 files there is one more than the status lists. The save must still report all of
  // them.
  await write(Object.fromEntries(Array.from({ length: 1001 }, (_, at) => [`${at}.txt`, ''])));
  const { body } = await get(`${SPACE}/status`);
  expect(body.pending_managed_paths).toHaveLength(1000);
  expect(body.pending_managed_paths_truncated).toBe(true);
  expect((await save()).body.paths).toHaveLength(1001);
});

test.skipIf(process.platform !== 'linux')(
  'a file that cannot be read is named, and keeps no other from being saved',
  async () => {
    await turnOn();
    // `pipe` is first saved as an ordinary file. Git passes over untracked pipes, so only a path
    // it already knows shows up as changed once a pipe takes its place.
    await write({ 'a.txt': '1', 'locked.txt': '1', pipe: '' });
    await save();
    await write({ 'a.txt': '2', 'locked.txt': '2' });
    await chmod(join(folder, 'locked.txt'), 0);
    await rm(join(folder, 'pipe'));
    execFileSync('mkfifo', [join(folder, 'pipe')]);
    // The name is given as bytes because a lone 0xE9 isn't valid UTF-8 and no string could produce
    // it. In the answer it appears as the replacement character U+FFFD.
    await writeFile(Buffer.concat([Buffer.from(`${folder}/caf`), Buffer.from([0xe9])]), '');
    // Nothing is locked for the administrator.
    const locked = process.getuid?.() === 0 ? [] : ['locked.txt'];
    const { body } = await save('r2');
    expect(body.left_out.sort()).toEqual(['caf\uFFFD', ...locked, 'pipe']);
    expect(body.paths).toContain('a.txt');
    // Checkpoints of runs have to get past the same unreadable files as save points do.
    await run('r1', () => write({ 'a.txt': '3' }));
    expect(git('show', 'refs/quelix/archive/runs/r1/integration:a.txt')).toBe('3');
    expect((await save('r3')).body.paths).toContain('a.txt');
  },
);

test("the user's own settings keep no file from being saved", async () => {
  // With these settings Git refuses to add a file whose line endings wouldn't survive conversion,
  // which is the case for the mixed ones below.
  await writeFile(join(place, 'gitconfig'), '[core]\nautocrlf = input\nsafecrlf = true\n');
  await turnOn();
  await write({ 'mixed.txt': 'a\r\nb\n' });
  await run('r1', () => write({ 'b.txt': 'b' }));
  // The base holds what was there before the run, so b.txt, which the run writes, must be missing
  // from it.
  expect(git('ls-tree', '--name-only', 'refs/quelix/archive/runs/r1/base')).toBe('mixed.txt\n');
  expect((await save()).body).toEqual({ paths: ['b.txt', 'mixed.txt'] });
});

test.skipIf(process.platform === 'win32')(
  'those who share the repository can still use its index',
  async () => {
    await turnOn();
    git('config', 'core.sharedRepository', 'group');
    await write({ 'a.txt': 'a' });
    await save();
    // 0o060 is reading and writing for the group. An index replaced with default permissions would
    // lock the others out.
    expect((await stat(join(folder, '.git/index'))).mode & 0o060).toBe(0o060);
  },
);

test.each([
  { attribute: 'filter=lfs', why: 'need a missing program' },
  { attribute: 'working-tree-encoding=UTF-16', why: 'have another encoding than they should' },
])('files are named that $why, and keep no other from being saved', async ({ attribute }) => {
  // `required = true` turns the missing program into an error. Otherwise Git would store the file
  // unfiltered.
  const filter = '[filter "lfs"]\nprocess = git-lfs-that-is-missing\nrequired = true\n';
  await writeFile(join(place, 'gitconfig'), filter);
  await turnOn();
  // The three bytes of `odd` can't be UTF-16, which uses units of two bytes, so the second case
  // fails on the same file.
  await write({ '.gitattributes': `*.x ${attribute}\n`, 'a.txt': 'a', 'b.x': 'odd' });
  await run('r1', () => write({ 'a.txt': 'b' }));
  expect(git('show', 'refs/quelix/archive/runs/r1/integration:a.txt')).toBe('b');
  expect((await save()).body).toEqual({ paths: ['.gitattributes', 'a.txt'], left_out: ['b.x'] });
});

test("the history tells save points from checkpoints, and names each version's session", async () => {
  await turnOn();
  await write({ 'a.txt': '1' });
  // The message differs from the default, so the kind below can't come from its wording.
  await save('s', undefined, 'Fortschritt speichern');
  await run('r1', () => write({ 'a.txt': '2' }));
  const { body } = await get(`${SPACE}/history`, { limit: '50' });
  expect(body.branches[0]).toMatchObject({ ref: 'refs/heads/main', is_current: true });
  expect(
    body.branches.map((one: { ref: string; project_id?: string }) => [one.ref, one.project_id]),
  ).toEqual(
    expect.arrayContaining([
      ['refs/heads/quelix/project/p1', 'p1'],
      ['refs/quelix/archive/runs/r1/base', 'p1'],
      ['refs/quelix/archive/runs/r1/integration', 'p1'],
    ]),
  );
  // Commits come newest first, and the checkpoint builds on the save point.
  const [checkpoint, savePoint] = body.commits;
  expect(body.commits).toHaveLength(2);
  expect(checkpoint).toMatchObject({
    subject: 'Checkpoint Write the report',
    kind: 'checkpoint',
    initiated_by: 'agent',
    parent_oids: [savePoint.oid],
  });
  expect(savePoint).toMatchObject({ kind: 'save_point', initiated_by: 'user', author: 'ada' });
  // Git counts in seconds and Date.now() in milliseconds.
  expect(Math.abs(savePoint.committed_at - Date.now() / 1000)).toBeLessThan(60);
});

test('a save point waits while another program uses the repository for a moment', async () => {
  await turnOn();
  await write({ 'a.txt': 'one' });
  const lock = join(folder, '.git', 'index.lock');
  // Git takes index.lock before it changes the index, and fails if the file exists. The save
  // starts under the lock and can finish once the timer removes it.
  await writeFile(lock, '');
  const saving = save();
  setTimeout(() => rmSync(lock), 500);
  expect((await saving).status).toBe(200);
  expect(git('status', '--porcelain')).toBe('');
  expect(existsSync(lock)).toBe(false);
});

test('files that vanish before they are staged leave a new repository as it was', async () => {
  await turnOn();
  // Staging is called directly, with a name that never existed, because the moment between listing
  // and staging can't be hit reliably through the routes.
  await stageForUser((await findRepository(folder)) as Repository, ['gone.txt']);
  expect(git('status', '--porcelain')).toBe('');
});

test('versions go on after a power cut has emptied the index', async () => {
  await turnOn();
  await write({ 'a.txt': 'one', 'b.txt': 'one' });
  await save();
  await write({ 'a.txt': 'two', '.git/index': '' });
  // b.txt is unchanged since the last save point, so it must not be reported although the empty
  // index no longer lists it.
  expect((await save('r2')).body.paths).toEqual(['a.txt']);
  expect(git('status', '--porcelain')).toBe('');
});

test.skipIf(process.platform !== 'linux')(
  'what has no room on the disk is not even begun, and says why',
  async () => {
    await turnOn();
    await write({ 'film.mp4': '' });
    // It takes no room itself.
    await truncate(join(folder, 'film.mp4'), 2 ** 41);
    expect((await save()).body.detail.code).toBe('disk_full');
  },
);

// Nothing is read-only for the administrator.
test.skipIf(!process.getuid?.())('a folder that is read-only is named', async () => {
  await chmod(folder, 0o555);
  // The error isn't a refusal, so the trial app throws it on and the request itself rejects.
  await expect(turnOn()).rejects.toMatchObject({ code: 'EACCES', path: folder });
});

test('nothing is saved during a merge', async () => {
  await turnOn();
  await write({ 'a.txt': '1' });
  await save();
  git('switch', '-c', 'other');
  await write({ 'a.txt': '2' });
  git('commit', '-am', 'Two');
  git('switch', 'main');
  await write({ 'a.txt': '3' });
  git('commit', '-am', 'Three');
  // Both branches changed the same line, so Git stops with a conflict and a failing exit code, and
  // leaves the merge open.
  expect(() => git('merge', 'other')).toThrow();
  expect((await get(`${SPACE}/status`)).body).toMatchObject({
    state: 'unfinished',
    diagnostics: { healthy: false },
  });
  expect((await save('r2')).status).toBe(409);
});

test.skipIf(process.platform === 'win32')('a Git that is too old creates nothing', async () => {
  const old = join(place, 'git');
  const answer = 'case "$*" in *--show-scope*) echo \'error: unknown option\' >&2; exit 129;; esac';
  // The script stands first in PATH under the name `git`. Without the former PATH, its `exec git`
  // would find itself again.
  const path = `PATH='${process.env.PATH}'`;
  await writeFile(old, `#!/bin/sh\n${answer}\n${path} exec git "$@"\n`, { mode: 0o755 });
  vi.stubEnv('PATH', `${place}:${process.env.PATH}`);
  expect((await turnOn()).body.detail.code).toBe('git_too_old');
  expect(await readdir(folder)).toEqual([]);
});

test('without Git, versions are off with a reason', async () => {
  // This folder contains no program called git, so starting it fails.
  vi.stubEnv('PATH', place);
  expect((await get(`${SPACE}/status`)).body).toMatchObject({
    enabled: false,
    state: 'git_missing',
    diagnostics: { healthy: false, repo_state: null },
  });
  expect((await turnOn()).status).toBe(409);
});
