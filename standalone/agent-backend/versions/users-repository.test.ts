/*
 * Checks how versions behave in a repository that the user has made, with its own branch, index,
 * stash and settings. Every test starts from one commit on `trunk`, brings the repository into
 * some state, and then turns versions on, lets tasks run or saves. Save points must end up under
 * the reference `SAVED`, outside the user's branches. The tests therefore compare what Git reports
 * with what the backend says about pending files and history.
 */
import { readFile, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import type { GitBranch } from '#api/git.ts';
import {
  folder,
  get,
  git,
  moveSpace,
  place,
  prepareTrialSpace,
  run,
  SPACE,
  save,
  turnOn,
  write,
} from './trial-space.ts';

/**
 * Ends with the Space's id. The `s1` that some tests pass to `save` is something else: later saves
 * with `s2` and `s3` land here as well.
 */
const SAVED = 'refs/quelix/save-points/s1';

prepareTrialSpace();

/** Gives the Space a repository that its user has made. */
beforeEach(async () => {
  // Naming the branch makes the tests independent of the default in Git's settings.
  git('init', '-b', 'trunk');
  await write({ 'a.txt': 'a', 'staged.txt': '1', '.gitignore': '*.log\n' });
  git('add', '.');
  git('commit', '-m', 'First');
});

const pending = async () => (await get(`${SPACE}/status`)).body.pending_managed_paths;
const savedFiles = () => git('ls-tree', '-r', '--name-only', SAVED).trim().split('\n');

/** Leaves a session's version as a branch, as earlier versions did. */
function leaveBranch(session: string): void {
  const author = ['-c', 'user.name=Quelix', '-c', 'user.email=agents@quelix.invalid'];
  // Makes a commit on top of the current one with the same files, without moving the current
  // branch.
  const commit = git(...author, 'commit-tree', '-p', 'HEAD', '-m', 'Checkpoint Old', 'HEAD^{tree}');
  git('branch', `quelix/project/${session}`, commit.trim());
}

test('tasks and save points leave no trace where the user works with Git', async () => {
  // The repository's own name has to win over this general one, as the authors below show.
  await writeFile(join(place, 'gitconfig'), '[user]\nname = Everywhere\n');
  git('config', 'user.name', 'Ada Here');
  await write({ 'a.txt': 'put aside' });
  git('stash');
  // `x.log` is ignored by the user's rules. The last name has an umlaut, a line break and quotes,
  // which Git would escape in output that isn't separated by null characters.
  await write({ 'staged.txt': '2', '.env': 'TOKEN=1', 'x.log': '', 'ä\n"b".txt': 'b' });
  git('add', 'staged.txt');
  // Without `--no-optional-locks`, `git status` could refresh the index and so change the very
  // bytes that are compared here.
  const usersOwn = async () => [
    ...['log', 'branch', 'stash list', 'config --local --list', 'status --porcelain'].map((argv) =>
      git('--no-optional-locks', ...argv.split(' ')),
    ),
    await readFile(join(folder, '.git/index'), 'hex'),
  ];
  const before = await usersOwn();
  // Comes after `before` was recorded, so the comparison below also requires that this branch is
  // gone again.
  leaveBranch('old');

  expect((await get(`${SPACE}/status`)).body).toMatchObject({ consent_required: false });
  expect((await turnOn(false)).status).toBe(204);
  await run('r1', () => write({ '.env': 'TOKEN=2' }));
  const files = ['staged.txt', '.env', 'ä\n"b".txt'];
  // `a.txt` is missing because the stash has put its change aside.
  expect((await save('s1')).body).toEqual({ paths: files });
  await write({ '.env': 'TOKEN=3' });
  expect((await save('s2')).body).toEqual({ paths: ['.env'] });
  expect(await usersOwn()).toEqual(before);
  expect(git('log', '--format=%an %s', SAVED)).toBe(
    'Ada Here Save progress\nAda Here Save progress\nBo First\n',
  );

  const remote = join(place, 'remote.git');
  git('init', '--bare', remote);
  // `--all` sends whatever is in `refs/heads`, so a leftover branch of ours would show up in the
  // remote's log.
  git('push', '--all', remote);
  const published = git('--git-dir', remote, 'log', '--all', '--format=%D %s');
  expect(published).toBe('trunk First\n');
});

test('a save point has all changed files, but only those count that it would add', async () => {
  await turnOn(false);
  await write({ 'a.txt': 'b', 'new.txt': '1', 'gone.txt': '' });
  await rm(join(folder, 'staged.txt'));
  await save('s1');
  expect(await pending()).toEqual([]);
  // Nothing is pending, so there is nothing to save.
  expect((await save('s2')).status).toBe(409);

  // The file was in the save point but never in a commit. Now that it is gone, Git sees no
  // difference from the current commit, so it isn't pending, and yet the next save point drops it.
  await rm(join(folder, 'gone.txt'));
  await write({ 'new.txt': '2' });
  expect(await pending()).toEqual(['new.txt']);
  expect((await save('s3')).body).toEqual({ paths: ['new.txt'] });
  expect(savedFiles()).toEqual(['.gitignore', 'a.txt', 'new.txt']);
  // The files have no line breaks, so this is `b` from `a.txt` followed by `2` from `new.txt`.
  expect(git('show', `${SAVED}:a.txt`, `${SAVED}:new.txt`)).toBe('b2');

  // Commits the tracked files. `new.txt` stays untracked, but the last save point has it as it is,
  // so it isn't pending.
  git('commit', '-am', 'Mine');
  expect(await pending()).toEqual([]);
  await write({ 'a.txt': 'c' });
  expect(await pending()).toEqual(['a.txt']);
});

test('the history shows the last save point as the current version, and only this Space', async () => {
  leaveBranch('p1');
  // Looks like the save point of another Space, and must be absent from the list below.
  git('update-ref', 'refs/quelix/save-points/other', 'HEAD');
  await turnOn(false);
  const history = async () => (await get(`${SPACE}/history`)).body;
  const { branches, repo_state_digest } = await history();
  expect(branches[0]).toMatchObject({ ref: 'refs/heads/trunk', is_current: true });
  // Kept until the end of the test, where the run and the save point have outdated it.
  const seen = (await get(`${SPACE}/status`)).body.diagnostics.repo_state.digest;

  await run('r1', () => write({ 'a.txt': 'b' }));
  await save('s1');
  const after = await history();
  expect(after.branches.map(({ ref }: GitBranch) => ref).sort()).toEqual([
    'refs/heads/quelix/project/p1',
    'refs/heads/trunk',
    'refs/quelix/archive/runs/r1/base',
    'refs/quelix/archive/runs/r1/integration',
    SAVED,
  ]);
  // The save point has replaced `trunk` as the first and current entry.
  expect(after.branches[0]).toMatchObject({ ref: SAVED, is_current: true });
  expect(after.branches).toContainEqual(
    expect.objectContaining({ project_id: 'p1', subject: 'Checkpoint Write the report' }),
  );
  expect(after.commits).toContainEqual(expect.objectContaining({ kind: 'save_point' }));
  expect(after.repo_state_digest).not.toBe(repo_state_digest);
  await write({ 'a.txt': 'c' });
  expect((await save('s2', seen)).status).toBe(409);
});

test("a session's old branch stays while it is checked out, and when the user has added to it", async () => {
  // One branch for each case: `left` can be moved away, `open` will be checked out, and `p1` gets
  // a commit of the user.
  for (const session of ['left', 'open', 'p1']) leaveBranch(session);
  git('switch', 'quelix/project/p1');
  git('commit', '--allow-empty', '-m', 'Mine');
  git('switch', 'quelix/project/open');
  await turnOn(false);
  const branches = () => git('for-each-ref', '--format=%(refname:lstrip=2)', 'refs/heads');
  expect(branches()).toBe('quelix/project/open\nquelix/project/p1\ntrunk\n');
  // The branch is gone, but its commit is kept under a reference that isn't a branch.
  expect(git('log', '-1', '--format=%s', 'refs/quelix/project/left')).toBe('Checkpoint Old\n');
  // `open` is no longer checked out, so the next run can clear it away. `p1` stays because of the
  // user's commit.
  git('switch', 'trunk');
  await run('r1', () => write({ 'a.txt': 'b' }));
  expect(branches()).toBe('quelix/project/p1\ntrunk\n');
  const shown = (await get(`${SPACE}/history`)).body.branches.map(({ ref }: GitBranch) => ref);
  expect(shown.filter((ref: string) => ref.endsWith('/p1'))).toHaveLength(1);
});

test.each([
  { state: 'without a commit', prepare: () => git('switch', '--orphan', 'new') },
  { state: 'without a branch', prepare: () => git('switch', '--detach') },
  {
    state: 'with an unfinished merge',
    // `trunk` has no commit of its own since `other` began, so without `--no-ff` Git would just
    // move it forward and leave no unfinished merge.
    prepare() {
      git('switch', '-c', 'other');
      git('rm', 'a.txt');
      git('commit', '-m', 'Other');
      git('switch', 'trunk');
      git('merge', '--no-ff', '--no-commit', 'other');
    },
  },
  {
    state: 'in a further worktree',
    // In such a worktree `.git` is a file, and the index is kept in the main repository's folder.
    prepare() {
      git('worktree', 'add', join(place, 'further'));
      moveSpace(join(place, 'further'));
    },
  },
])('files can be saved $state', async ({ prepare }) => {
  prepare();
  await turnOn(false);
  await write({ '.env': '1' });
  // Taken after `.env` was written, so that any difference at the end comes from saving.
  // `--branch` adds the current commit and branch.
  const before = git('status', '--porcelain=v2', '--branch');
  expect((await get(`${SPACE}/status`)).body.state).toBe('ready');
  // Other paths may be there too, since the unfinished merge has deleted `a.txt`.
  expect((await save()).body.paths).toContain('.env');
  expect(await pending()).toEqual([]);
  expect(savedFiles()).toContain('.env');
  expect(git('status', '--porcelain=v2', '--branch')).toBe(before);
});
