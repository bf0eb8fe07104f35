/*
 * Checks that a review shows what a task wrote, and not what Git brought into the folder by
 * switching, merging, stashing or rebasing. Before each test, a real repository with two branches
 * is made in a temporary place. The helper runs the commands as one watched run, ends it, and
 * turns the stored review into short lines such as "b.txt +1 -0". The cases differ only in their
 * commands and in the state prepared before the run.
 */
import { execFileSync } from 'node:child_process';
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Review } from './review.ts';
import { WatchedFolders } from './watched-folders.ts';

/**
 * The outer folder also holds the Git settings, the copies and the run's records, which keeps them
 * out of the watched repository inside it.
 */
let place: string;
let folder: string;

beforeEach(async () => {
  place = await mkdtemp(join(tmpdir(), 'quelix-brought-'));
  // A name with a letter beyond ASCII, so that the tests cover such paths as well.
  folder = join(place, 'Räume');
  await mkdir(folder);
  // Must be set before the first shell call, which inherits the environment: the commits need the
  // name and email from this file, and the machine's own global settings stay out.
  vi.stubEnv('GIT_CONFIG_GLOBAL', join(place, 'gitconfig'));
  await writeFile(join(place, 'gitconfig'), '[user]\nname = Bo\nemail = bo@example.test\n');
  // Leaves "main" checked out, one commit ahead of "stable". That commit adds a third line to
  // a.txt and a second to part/c.txt, creates new.txt and changes table.xlsx, whose zero byte
  // makes it binary.
  shell(`
    git init -q -b stable; printf 'one\\ntwo\\n' > a.txt; echo b > b.txt; mkdir part; echo c > part/c.txt
    printf 'PK\\0old' > table.xlsx; git add .; git commit -qm First
    git switch -qc main; echo three >> a.txt; echo new > new.txt; printf 'PK\\0new' > table.xlsx
    echo 3 >> part/c.txt; git add .; git commit -qm Second`);
});
afterEach(async () => {
  vi.unstubAllEnvs();
  await rm(place, { recursive: true, maxRetries: 10 });
});

/**
 * Throws if the last command fails, which is why a merge that is meant to conflict is followed by
 * "||".
 */
const shell = (command: string) =>
  void execFileSync('bash', ['-c', command], { cwd: folder, stdio: 'ignore' });

/** Returns what the review says about a task with these commands. */
async function review(commands: string[], within = folder): Promise<string[]> {
  const run = new WatchedFolders(join(place, 'copies')).begin('r1', within, join(place, 'r1'));
  for (const command of commands) {
    // Each entry is watched as a command of its own, so a list of several tests that the result
    // also holds across steps.
    await run.during(async () => shell(command), undefined, { isCommand: true });
  }
  await run.manifest();
  run.end();
  const list = await Review.open(join(place, 'r1'))?.list();
  if (!list || list.available === false) throw new Error('There is no review');
  return list.files.map(
    ({ path, added_lines: added, removed_lines: removed }) => `${path} +${added} -${removed}`,
  );
}

const NOTE = 'echo note >> b.txt; git commit -qam Note';
/**
 * Gives a.txt the third line "3" on "stable", where "main" has "three", so that merging the two
 * must conflict.
 */
const CONFLICT = `git switch -q stable; echo 3 >> a.txt; git commit -qam Other`;

// The counts start from what the task found on the branch where it wrote. In the open conflict,
// a.txt grows from two lines to seven, with three markers and both third lines, hence +5. Once
// solved, it has three lines, hence +1. Binary files have null in place of counts.
test.skipIf(process.platform === 'win32').each<[string, string[], string[]]>([
  ['a commit on another branch', [`git switch -q stable; ${NOTE}`], ['b.txt +1 -0']],
  [
    'one that is left again',
    [`git switch -q stable; ${NOTE}; git switch -q main`],
    ['b.txt +1 -0'],
  ],
  ['the same in steps', ['git switch -q stable', NOTE, 'git switch -q main'], ['b.txt +1 -0']],
  ['an edit after the switch', ['git switch -q stable; echo 3 >> a.txt'], ['a.txt +1 -0']],
  ['a merge', ['git switch -q stable; git merge -q main'], []],
  ['a merge with a conflict', [`${CONFLICT}; git merge main || true`], ['a.txt +5 -0']],
  [
    'a conflict that is solved',
    [
      `${CONFLICT}; git merge main || { printf 'one\\ntwo\\n3, three\\n' > a.txt; git commit -qam Merge; }`,
    ],
    ['a.txt +1 -0'],
  ],
  [
    'a reset',
    ['git reset -q --hard HEAD~1'],
    ['a.txt +0 -1', 'new.txt +0 -1', 'part/c.txt +0 -1', 'table.xlsx +null -null'],
  ],
])(
  'the review of %s shows what the task wrote, not what Git brought',
  async (_, commands, expected) => {
    expect(await review(commands)).toEqual(expected);
  },
);

test.skipIf(process.platform === 'win32')(
  "the user's lines that a checkout discards stay in the review, unless they are committed first",
  async () => {
    // Both lines are uncommitted when the run begins. The task commits the one in part/c.txt, so
    // it isn't lost. The one in a.txt is in no commit, so the whole change from four lines to two
    // is shown, including the line that only left with the checkout.
    shell('echo mine >> a.txt; echo mine >> part/c.txt');
    const save = 'git add part; git commit -qm Mine';
    expect(await review([`${save}; git checkout -qf stable`])).toEqual(['a.txt +0 -2']);
  },
);

test.skipIf(process.platform === 'win32').each([
  ['git stash; git switch -q feature; git stash pop', []],
  ['git rebase -q --autostash feature', []],
  ['git stash; git switch -q feature', ['list.txt +2 -2']],
])(
  "after `%s`, the review shows the user's uncommitted lines only if they are gone",
  async (command, expected) => {
    // The user's uncommitted edit turns 5 into "mine" on "main", which ends with 10, while
    // "feature" starts with 0. If the stash isn't applied again, 0 and 5 appear while "mine" and
    // 10 vanish, hence +2 -2.
    shell(`
      seq 9 > list.txt; git add .; git commit -qm List
      git switch -qc feature; sed -i 1i0 list.txt; git commit -qam Zero
      git switch -q main; echo 10 >> list.txt; git commit -qam Ten; sed -i s/5/mine/ list.txt`);
    expect(await review([command])).toEqual(expected);
  },
);

test.skipIf(process.platform === 'win32')(
  'files count as brought in a part of a repository, in a nested one, and with the ends of lines of Windows',
  async () => {
    // Deleting and checking out the files again writes them with the new setting for ends of
    // lines. The nested clone is made afterwards, or else it would be deleted, too.
    shell('git config core.autocrlf true; rm -r *; git checkout -q .; git clone -q . nested');
    const commands = [
      'git switch -q stable; git -C nested switch -q --detach HEAD~1; echo 4 >> nested/b.txt',
    ];
    expect(await review(commands)).toEqual(['nested/b.txt +1 -0']);
    // The helper uses the same folder for each run's records, so the first run's must go before
    // the second begins.
    await rm(join(place, 'r1'), { recursive: true });
    expect(
      await review(['git switch -q main; sed -i 1i4 part/c.txt'], join(folder, 'part')),
    ).toEqual(['c.txt +1 -0']);
  },
);
