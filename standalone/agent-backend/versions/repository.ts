import { createHash } from 'node:crypto';
import { appendFile, lstat, mkdir, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { say } from '../../texts/index.ts';
import { GitMissing, git, parts, runGit } from './git.ts';

/** The repository that holds a folder: its own, or a larger one of which the folder is a part. */
export interface Repository {
  folder: string;
  gitFolder: string;
  /** The folder's place in the repository: empty, or ending with a slash. */
  prefix: string;
  settings: Setting[];
}

interface Setting {
  /** In lower case, but for its middle part. */
  name: string;
  value: string;
  /** In the repository itself, and not among the user's own. */
  isLocal: boolean;
}

/** The folder's versions can't be kept, or not now. */
export class Unusable extends Error {
  constructor(
    readonly state: string,
    message: string,
  ) {
    super(message);
  }
}

/** What git leaves there while it waits for the user to finish something. */
const UNFINISHED = [
  'MERGE_HEAD',
  'CHERRY_PICK_HEAD',
  'REVERT_HEAD',
  'BISECT_LOG',
  'rebase-merge',
  'rebase-apply',
];
/** The one filter that is known to do nothing but store large files elsewhere. */
const LARGE_FILE_FILTER = /^git-lfs (clean|smudge|filter-process)( --skip)?( -- %f| %f)?$/;
const FILTER = /^filter\..*\.(clean|smudge|process)$/;
/** Local settings that name programs, or make a harmless command do something else. */
const FAR_REACHING =
  /^(core\.(sshcommand|gitproxy|askpass|alternaterefscommand)|credential\.(.*\.)?helper|diff\.external|diff\..*\.(command|textconv)|merge\..*\.driver|branch\..*\.mergeoptions|gpg\.(.*\.)?program|remote\..*\.(push|mirror|vcs|receivepack|uploadpack))$/;
/** Large, and made anew by a command. */
const NEVER_VERSIONED = ['node_modules/', '__pycache__/', 'venv/', '.DS_Store', 'Thumbs.db'];

/** Null when none holds the folder. */
export async function findRepository(folder: string): Promise<Repository | null> {
  if (!(await stat(folder).catch(() => null))?.isDirectory()) {
    throw new Unusable('folder_missing', say('The folder of this Space cannot be reached.'));
  }
  const found = await runGit(folder, ['rev-parse', '--is-inside-work-tree', '--absolute-git-dir']);
  if (found.exitCode !== 0) {
    const hasOwn = await exists(join(folder, '.git'));
    if (!hasOwn && found.stderr.includes('not a git repository')) return null;
    if (found.stderr.includes('dubious ownership')) {
      throw new Unusable(
        'other_owner',
        say('The Git repository of this folder belongs to another user.'),
      );
    }
    // On some systems a program of this name only says that git isn't installed.
    if (!found.stderr.includes('fatal:')) throw new GitMissing(found.stderr.trim());
    throw new Unusable(
      'unreadable',
      say("Git can't read this folder: {reason}", { reason: found.stderr.trim() }),
    );
  }
  const [isInside, ...gitFolder] = found.stdout.toString().replace(/\n$/, '').split('\n');
  if (isInside !== 'true') {
    throw new Unusable('unreadable', say('This folder is the inside of a Git repository.'));
  }
  const prefix = (await git(folder, ['rev-parse', '--show-prefix'])).replace(/\n$/, '');
  // A larger repository that leaves this folder out has no say in it.
  if (prefix && (await runGit(folder, ['check-ignore', '--quiet', '.'])).exitCode === 0)
    return null;

  const settings = await readSettings(folder);
  refuseForeignPrograms(settings, prefix);
  return { folder, gitFolder: gitFolder.join('\n'), prefix, settings };
}

export async function createRepository(folder: string): Promise<void> {
  await git(folder, ['-c', 'init.defaultBranch=main', 'init', '--quiet', '--template=']);
  await git(folder, ['config', 'gc.auto', '0']);
  // Not in a file of the user's: the folder is to stay as it is.
  const info = join(folder, '.git', 'info');
  await mkdir(info, { recursive: true });
  await appendFile(join(info, 'exclude'), `${NEVER_VERSIONED.join('\n')}\n`);
}

/** The last value counts, as for git. */
export function settingOf({ settings }: Repository, name: string): string | undefined {
  return settings.findLast((setting) => setting.name === name)?.value;
}

/** The local settings because of which no command of the user's is run here. */
export function farReachingSettings({ settings }: Repository): string[] {
  return settings
    .filter((one) => one.isLocal && FAR_REACHING.test(one.name))
    .map(({ name }) => name);
}

export async function headOf({ folder }: Repository): Promise<string | null> {
  const { stdout } = await runGit(folder, ['rev-parse', '--quiet', '--verify', 'HEAD^{commit}']);
  return stdout.toString().trim() || null;
}

/** Null when no branch is checked out. */
export async function currentBranch({ folder }: Repository): Promise<string | null> {
  const { stdout } = await runGit(folder, ['symbolic-ref', '--quiet', 'HEAD']);
  return stdout.toString().trim() || null;
}

/** Why nothing can be saved now, or null. */
export async function findObstacle(repository: Repository): Promise<Unusable | null> {
  for (const name of UNFINISHED) {
    if (await exists(join(repository.gitFolder, name))) {
      return new Unusable(
        'unfinished',
        say('A merge or another Git operation is not finished here.'),
      );
    }
  }
  if (await currentBranch(repository)) return null;
  return new Unusable('no_branch', say('No branch is checked out in this folder.'));
}

export interface WorkingState {
  /** Changes with the current commit, the branches, and which files differ from them. */
  digest: string;
  /** Files of the folder that differ from the current commit, relative to it. */
  pending: string[];
}

export async function readWorkingState(repository: Repository): Promise<WorkingState> {
  const { folder, prefix } = repository;
  const [head, branch, references, status] = await Promise.all([
    headOf(repository),
    currentBranch(repository),
    git(folder, ['for-each-ref', '--format=%(objectname) %(refname)']),
    git(folder, [
      'status',
      '--porcelain=v1',
      '-z',
      '--untracked-files=all',
      '--ignore-submodules=all',
      '--no-renames',
      '--',
      '.',
    ]),
  ]);
  // Our own references change with every run, and nothing of the user's with them.
  const usersOwn = references.split('\n').filter((line) => !/ refs\/(heads\/)?quelix\//.test(line));
  const digest = createHash('sha256')
    .update(JSON.stringify([head, branch, usersOwn, status]))
    .digest('hex');
  const pending = parts(status)
    .map((entry) => entry.slice('XY '.length + prefix.length))
    // A repository within this one: it has versions of its own.
    .filter((path) => path && !path.endsWith('/'));
  return { digest, pending };
}

async function readSettings(folder: string): Promise<Setting[]> {
  const fields = parts(await git(folder, ['config', '--list', '--show-scope', '-z']));
  const settings: Setting[] = [];
  for (let index = 0; index + 1 < fields.length; index += 2) {
    const [name = '', ...value] = (fields[index + 1] ?? '').split('\n');
    const isLocal = fields[index] === 'local' || fields[index] === 'worktree';
    settings.push({ name, value: value.join('\n'), isLocal });
  }
  return settings;
}

/**
 * Filters are programs that git runs for files as it stores them. Without them it would store what
 * they are there to hide, so that a repository that brings its own is left alone.
 */
function refuseForeignPrograms(settings: Setting[], prefix: string): void {
  for (const { name, value, isLocal } of settings) {
    if (!isLocal) continue;
    const isFilter = FILTER.test(name) && value !== '' && !LARGE_FILE_FILTER.test(value);
    // It would take files from elsewhere for those of the repository.
    const isElsewhere = name === 'core.worktree' && prefix !== '';
    if (isFilter || isElsewhere) {
      throw new Unusable(
        'foreign_settings',
        say('The Git setting "{setting}" of this folder keeps Quelix from storing its files.', {
          setting: name,
        }),
      );
    }
  }
}

function exists(path: string): Promise<boolean> {
  return lstat(path).then(
    () => true,
    () => false,
  );
}
