/*
 * Tests with real Git repositories what is stored before and after a run, and what agents later
 * learn from it. Typically a test turns versions on, lets a run change files, and then reads the
 * stored references with plain Git. `keepChange` and `lastChange` cover the later step, where a
 * run's change becomes a commit of its own that leaves out ignored files. The order of calls
 * matters: edits made before `run` belong to its base, and edits made within it show up in the
 * checkpoint.
 */
import { execFileSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import {
  chmod,
  readFile,
  rename,
  rm,
  symlink,
  truncate,
  utimes,
  writeFile,
} from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { Packing } from './packing.ts';
import { findRepository, type Repository } from './repository.ts';
import {
  aRun,
  folder,
  get,
  git,
  keepChange,
  lastChange,
  moveSpace,
  place,
  prepareTrialSpace,
  records,
  run,
  SPACE,
  save,
  start,
  turnOn,
  versions,
  write,
} from './trial-space.ts';

/** Lists what has changed from the start of the run to its end. */
function checkpointOf(runId: string, ...options: string[]): string {
  // The base comes first, so that `A` means added and `D` means deleted during the run.
  const commits = ['base', 'integration'].map((end) => `refs/quelix/archive/runs/${runId}/${end}`);
  // Without `--no-renames`, Git could join a deletion and a similar new file into one line.
  return git('diff', '--name-status', '--no-renames', ...options, ...commits);
}

prepareTrialSpace();

test('a Space within a larger repository saves only its own files', async () => {
  // `folder` is a live import that changes with `moveSpace`, so the top is kept here.
  const top = folder;
  await write({ 'outside.txt': '1', 'part/in.txt': '1' });
  git('init');
  git('add', '.');
  git('commit', '-m', 'First');
  await write({ 'outside.txt': '2', 'part/in.txt': '2' });
  // Someone else's staged change, which saving the Space must not pick up.
  git('add', 'outside.txt');
  moveSpace(join(top, 'part'));
  await turnOn(false);
  await run('r1', () => write({ 'in.txt': '3' }));
  expect(checkpointOf('r1')).toBe('M\tpart/in.txt\n');
  expect((await save()).body).toEqual({ paths: ['in.txt'] });
  moveSpace(top);
  const kept = ['part/in.txt', 'outside.txt'].map((path) => `refs/quelix/save-points/s1:${path}`);
  // Git prints both files without a separator: `3` is what the run wrote in the Space, and `1` is
  // the committed text outside, not the staged `2`.
  expect(git('show', ...kept)).toBe('31');

  // The outer repository ignores this folder, so being inside it must not count as having versions
  // already.
  await write({ '.gitignore': 'build/\n', 'build/in.txt': '1' });
  moveSpace(join(top, 'build'));
  expect((await get(`${SPACE}/status`)).body).toMatchObject({ consent_required: true });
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
  // Leaves `staged.txt` different in three places: `1` in the commit, `2` in the index and finally
  // `3` in the folder.
  await write({ 'staged.txt': '2', 'mine.txt': 'not saved yet' });
  git('add', 'staged.txt');
  await write({ 'staged.txt': '3' });
  await turnOn(false);

  // A plain `git status` may refresh the index file and so change the very bytes that are compared
  // here. `--no-optional-locks` prevents that.
  const usersOwn = async () => [
    git('rev-parse', 'HEAD'),
    git('symbolic-ref', 'HEAD'),
    git('--no-optional-locks', 'status', '--porcelain=v2'),
    await readFile(join(folder, '.git/index'), 'hex'),
  ];
  const state = await usersOwn();
  await versions.beforeRun(aRun('r1'), folder);
  expect(await usersOwn()).toEqual(state);

  // A line break, a tab, quotes and pattern signs in one name would break code that splits Git's
  // output by lines or passes paths as patterns.
  const odd = 'neue\n\t"Datei" :(top)*.txt';
  await rm(join(folder, 'gone.txt'));
  await write({ 'old.txt': 'one\n2\n3\n', [odd]: 'ü\n', secret: 'y' });
  const after = git('--no-optional-locks', 'status', '--porcelain=v2');
  await versions.afterRun({ run_id: 'r1' });
  expect(git('--no-optional-locks', 'status', '--porcelain=v2')).toBe(after);
  expect(await readFile(join(folder, '.git/index'), 'hex')).toBe(state[3]);
  // With `-z`, names come unquoted and end with NUL, hence the empty last part. The ignored
  // `secret` changed too, but isn't listed.
  expect(checkpointOf('r1', '-z').split('\0')).toEqual([
    'D',
    'gone.txt',
    'A',
    odd,
    'M',
    'old.txt',
    '',
  ]);
});

test("agents learn how to undo the session's last change, and nothing that the user did", async () => {
  await write({ 'part/a.txt': 'one\ntwo\nthree\nfour\n', 'part/README.md': 'saved\n' });
  await write({ 'part/start.sh': 'exit', 'part/table.xlsx': 'PK\0old', '.gitignore': 'drafts\n' });
  // The mode matters at the end: `git diff` would list the restored file if it were no longer
  // executable.
  await chmod(join(folder, 'part/start.sh'), 0o755);
  git('init');
  git('add', '.');
  git('commit', '-m', 'First');
  moveSpace(join(folder, 'part'));
  await turnOn(false);
  // Edits from before the run that aren't committed. Undoing the run must bring back these texts,
  // not the committed ones.
  await write({ 'a.txt': "the user's\ntwo\nthree\nfour\n", 'mine.txt': "the user's\n" });

  await run(
    'r1',
    async () => {
      await write({ 'a.txt': "the user's\ntwo\nthree\n4\n", 'mine.txt': 'wrong\n' });
      await write({
        'new.txt': 'wrong\n',
        'drafts/1.txt': 'wrong\n',
        'drafts/2.txt': 'wrong\n',
        'table.xlsx': 'PK\0new',
      });
      await rm(join(folder, 'start.sh'));
    },
    { user: () => write({ 'README.md': "the user's\n", 'other.txt': "the user's\n" }) },
  );
  await keepChange('r1');
  const prepared = git('rev-parse', 'refs/quelix/changes/r1');
  // `drafts/1.txt` was also written by the first run, so it must count as changed since;
  // `README.md` was not, so it must not.
  const later = { 'README.md': "the user's, later\n", 'drafts/1.txt': "the user's, later\n" };
  // Only the user writes during this run, so the session's last change is still that of `r1`.
  await run('r2', { user: () => write(later) });
  await keepChange('r2');
  const change = await lastChange('r3');
  const ignored = ['drafts/1.txt', 'drafts/2.txt'];
  const expected = { changedSince: ['drafts/1.txt'], missing: ignored };
  expect(change).toMatchObject(expected);
  const { commit = '', byCommands } = change ?? {};
  // `commit` is only the first 12 characters of the id, so it is looked for within the full one.
  expect(prepared).toContain(commit);
  // The backend may be started anew in between.
  records.close();
  // Loses what was remembered in memory, so the answer has to come from what is stored.
  start();
  expect(await lastChange('r4')).toMatchObject(expected);
  const paths = ['a.txt', 'mine.txt', 'new.txt', 'start.sh', 'table.xlsx'];
  // `README.md` and `other.txt` are absent, although they changed during the run, because the user
  // wrote them.
  expect(git('show', '--format=', '--name-only', '--relative', commit)).toBe(
    `${paths.join('\n')}\n`,
  );
  expect(byCommands).toEqual([...paths, ...ignored].sort());
  // The commit's parent holds the files as they were before the run. `new.txt` isn't in it, so it
  // has to be deleted separately.
  git('restore', `--source=${commit}~`, '--', 'a.txt', 'mine.txt', 'start.sh', 'table.xlsx');
  await rm(join(folder, 'new.txt'));
  // Compares with the index: only the user's edits remain, while `start.sh` and `table.xlsx` are
  // as committed. `mine.txt` is untracked and therefore not listed.
  expect(git('diff', '--name-only', '--relative')).toBe('README.md\na.txt\n');
  const users = ['README.md', 'a.txt', 'mine.txt', 'other.txt'];
  const texts = await Promise.all(users.map((name) => readFile(join(folder, name), 'utf8')));
  expect(texts).toEqual([
    ...["the user's, later\n", "the user's\ntwo\nthree\nfour\n", "the user's\n", "the user's\n"],
  ]);

  expect(await lastChange('r5', { project_id: 'p2' })).toBeNull();
});

test('what Git does not take from the folder gets into the repository in no other way', async () => {
  git('init');
  // Each file is kept from Git in a way set up below: by one of several ignore files, by a flag in
  // the index, by a rule that comes or goes later, or by a link in its path.
  const secrets = {
    ...{ '.env': 'x', 'own.txt': 'x', 'all.txt': 'x', ':!odd.log': 'x', 'later.txt': 'x' },
    ...{ 'gone/key': 'x', 'set.php': 'x', 'inner/own.txt': 'x', 'away/x.txt': 'x' },
  };
  await write({ ...secrets, 'plain.txt': 'x', 'inner/plain.txt': 'x', 'gone/.gitignore': '*' });
  await write({ '.gitignore': '.env\n*.log\n', '.git/info/exclude': '/own.txt' });
  await writeFile(join(place, 'ignored'), 'all.txt');
  await writeFile(join(place, 'gitconfig'), `[core]\nexcludesFile = ${join(place, 'ignored')}\n`);
  git('init', 'inner');
  await write({ 'inner/.git/info/exclude': 'own.txt' });
  git('add', 'set.php');
  git('commit', '-m', 'First');
  // Git now takes the index's version as current and doesn't look at the file in the folder.
  git('update-index', '--skip-worktree', 'set.php');
  // As earlier versions left it.
  git('update-ref', 'refs/quelix/changes/r0', 'HEAD');
  await turnOn(false);
  // Turning versions on has to drop the old reference.
  expect(git('for-each-ref', 'refs/quelix')).toBe('');

  await run('r1', async () => {
    const changed = Object.keys({ ...secrets, 'plain.txt': '', 'inner/plain.txt': '' });
    await write(Object.fromEntries(changed.map((name) => [name, 'secret'])));
    // Takes the folder's own `.gitignore` along, so the rule that covered `gone/key` no longer
    // exists when the change is stored.
    await rm(join(folder, 'gone'), { recursive: true });
  });
  // `later.txt` is ignored only from here on, after the run but before its change is stored.
  await write({ '.gitignore': '.env\n*.log\nlater.txt' });
  // With the folder replaced by a link, `away/x.txt` lies beyond a symbolic link, where Git
  // doesn't follow.
  await rename(join(folder, 'away'), join(place, 'away'));
  await symlink(join(place, 'away'), join(folder, 'away'));
  await keepChange('r1');
  const { commit = '', missing } = (await lastChange('r2')) ?? {};
  // `gone/.gitignore` is missing too, because its pattern `*` also matched itself.
  expect(missing).toEqual([...Object.keys(secrets), 'gone/.gitignore'].sort());
  expect(git('show', '--format=', '--name-only', commit)).toBe('inner/plain.txt\nplain.txt\n');
  // Leaves out `set.php`, which was committed at the start, and `later.txt` and `away/x.txt`,
  // which nothing ignored during the run, so snapshots may hold them.
  const unwanted = ['.env', 'own.txt', 'all.txt', ':!odd.log', 'gone/key', 'inner/own.txt'];
  const names = git('log', '--all', '--format=', '--name-only', '-z').split('\0');
  expect(names.filter((name) => unwanted.includes(name))).toEqual([]);

  // Another Space may have a further worktree, where this is the first use.
  git('worktree', 'add', join(place, 'further'));
  await findRepository(join(place, 'further'));
  // The first use of another worktree must not clear the references that they share.
  expect(git('for-each-ref', '--format=%(refname)', 'refs/quelix/changes')).toMatch(/r1\n$/);
});

test.skipIf(process.platform === 'win32')(
  'if Git does not say what it ignores, no change gets into the repository',
  async () => {
    // Looked up before `PATH` changes, so that the script below calls the real Git and not itself.
    const program = execFileSync('which', ['git'], { encoding: 'utf8' }).trim();
    // Fails only for calls that mention `check-ignore`, with the status Git uses for fatal errors,
    // and hands the others on.
    const failing = `#!/bin/sh\ncase "$*" in *check-ignore*) exit 128;; esac\nexec ${program} "$@"\n`;
    await writeFile(join(place, 'git'), failing, { mode: 0o755 });
    await turnOn();
    vi.stubEnv('PATH', `${place}:${process.env.PATH}`);
    await run('r1', () => write({ 'a.txt': '1' }));
    expect(await lastChange('r2')).toBeNull();
    expect(git('for-each-ref', 'refs/quelix/changes')).toBe('');
  },
);

// Git compares a file's size and times with the index before it reads the content, so this edit
// from `1` to `2` looks like no change.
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
  // Git rereads a file whose time isn't older than that of the index. Equal times set up exactly
  // this case, which must survive any handling of the index.
  await utimes(join(folder, '.git/index'), second, second);
  await run('r1', () => writeNow('2'));
  expect(checkpointOf('r1')).toBe('M\ta.txt\n');
});

test('a large file is not stored again when it changes, but its deletion is', async () => {
  const video = join(folder, 'video.mp4');
  await turnOn();
  await write({ 'video.mp4': 'short' });
  await save();
  // Extends the file with zero bytes, so the test needn't write them.
  await truncate(video, 100_000_001);
  await run('r1', () => write({ 'a.txt': '1' }));
  // The video's new size isn't listed, because the version saved before stays in the snapshot.
  expect(checkpointOf('r1')).toBe('A\ta.txt\n');
  await run('r2', () => rm(video));
  expect(checkpointOf('r2')).toBe('D\tvideo.mp4\n');
});

test('a run that changes nothing, or works without versions, leaves no checkpoint', async () => {
  const references = () => git('for-each-ref', 'refs/quelix');
  await turnOn();
  // Base and target are the same commit here, so the base reference is deleted again.
  await run('r1', async () => {});
  // This folder isn't the Space's, so nothing is recorded and `afterRun` has nothing to end.
  await versions.beforeRun(aRun('r2'), place);
  await versions.afterRun({ run_id: 'r2' });
  expect(references()).toBe('');
});

test.each([
  { isUsers: false, packed: 'are packed once there are many' },
  { isUsers: true, packed: "stay as they are in the user's own repository" },
])('versions $packed', async ({ isUsers }) => {
  if (isUsers) git('init');
  await turnOn();
  await write({ 'a.txt': 'first' });
  await save();
  // Each file has its own content, because equal files would share one object.
  const names = Array.from({ length: 500 }, (_, index) => `many/${index}.txt`);
  await write(Object.fromEntries(names.map((name) => [name, name])));
  // As a computer leaves it that was switched off meanwhile.
  const draft = '.git/objects/pack/tmp_pack_a';
  await write({ [draft]: 'half a pack' });
  // Dates the file to 1970, so that it counts as left behind and not as being written.
  await utimes(join(folder, draft), 0, 0);
  const elsewhere = join(place, 'tmp_notes');
  await writeFile(elsewhere, 'notes');
  await utimes(elsewhere, 0, 0);
  // A clean-up that followed this link would find `tmp_notes`, which is just as old and has a
  // similar name.
  await symlink(place, join(folder, '.git/objects/link'));
  await run('r1', () => rm(join(folder, 'many'), { recursive: true }));
  const countLoose = () => Number.parseInt(git('count-objects'), 10);
  if (isUsers) {
    const repository = await findRepository(folder);
    // Packing after a run isn't awaited there, so it is called directly to be sure that it had its
    // chance. The other case polls for the same reason.
    if (repository) await new Packing().added(repository);
    expect(countLoose()).toBeGreaterThan(500);
  } else {
    await expect.poll(countLoose).toBe(0);
  }
  expect(existsSync(join(folder, draft))).toBe(isUsers);
  expect(existsSync(elsewhere)).toBe(true);
  expect(git('show', 'refs/quelix/archive/runs/r1/base:a.txt')).toBe('first');
  // The run deleted this file, but its base still refers to it, so packing must keep it.
  expect(git('show', 'refs/quelix/archive/runs/r1/base:many/7.txt')).toBe('many/7.txt');
});

test('versions are packed only if that leaves the user enough room', async () => {
  await turnOn();
  await write(
    Object.fromEntries(Array.from({ length: 200 }, (_, index) => [`${index}`, `${index}`])),
  );
  await save();
  const repository = (await findRepository(folder)) as Repository;
  // Demands more free room than a disk can have, so nothing may be packed.
  await new Packing(Number.POSITIVE_INFINITY).added(repository);
  // 200 files with different contents, one tree and one commit make 202 loose objects.
  expect(git('count-objects')).toMatch(/^202 /);
  await new Packing(0).added(repository);
  expect(git('count-objects')).toMatch(/^0 /);
});
