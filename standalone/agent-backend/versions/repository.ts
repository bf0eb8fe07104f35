import {
  access,
  appendFile,
  constants,
  lstat,
  mkdir,
  open,
  readFile,
  stat,
} from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { say } from '../../texts/index.ts';
import { CHECK_IGNORE, GitFailed, GitMissing, git, parts, runGit } from './git.ts';
import { deleteChanges, hideSessionVersions } from './references.ts';

/** The repository that contains a folder. The folder can be all of it or only a part. */
export interface Repository {
  folder: string;
  gitFolder: string;
  /** The folder's path within the repository: empty, or with a trailing slash. */
  prefix: string;
  settings: Setting[];
  /** Otherwise its branches, its index and how it is packed are the user's own business. */
  isCreatedHere: boolean;
}

interface Setting {
  /** Lower case, except for the middle part. */
  name: string;
  value: string;
  /** Set in the repository, not in the user's own configuration. */
  isLocal: boolean;
}

/** The folder can't be versioned, at least not now. */
export class Unusable extends Error {
  constructor(
    readonly state: string,
    message: string,
  ) {
    super(message);
  }
}

/** Git keeps these files until the user has finished a merge or another operation. */
const UNFINISHED = [
  'MERGE_HEAD',
  'CHERRY_PICK_HEAD',
  'REVERT_HEAD',
  'BISECT_LOG',
  'rebase-merge',
  'rebase-apply',
];
/** The only filter that is known to be safe. It just stores large files elsewhere. */
const LARGE_FILE_FILTER = /^git-lfs (clean|smudge|filter-process)( --skip)?( -- %f| %f)?$/;
const FILTER = /^filter\..*\.(clean|smudge|process)$/s;
/** Programs that this filter starts in turn. */
const LARGE_FILE_PROGRAM = /^lfs\.(extension|customtransfer)\./;
/** Repository settings that name programs, or that change what harmless commands do. */
const FAR_REACHING =
  /^(core\.(sshcommand|gitproxy|askpass|alternaterefscommand)|credential\.(.*\.)?helper|diff\.external|diff\..*\.(command|textconv)|merge\..*\.driver|branch\..*\.mergeoptions|gpg\.(.*\.)?program|remote\..*\.(push|mirror|vcs|receivepack|uploadpack))$/s;
/** Settings with addresses, which may contain passwords, and names. */
const ABOUT_OTHERS = /^(branch|remote|submodule|url|user)\./;
/** Large files that a command can recreate. */
const NEVER_VERSIONED = ['node_modules/', '__pycache__/', 'venv/', '.DS_Store', 'Thumbs.db'];
const EXCLUDED = `${NEVER_VERSIONED.join('\n')}\n`;

/** The Git folders of the user's own repositories that have no branches of earlier versions of Quelix. */
const withoutOldBranches = new Set<string>();
/** By the Git folder that its worktrees share: what is done when a repository is first used. */
const firstUses = new Map<string, Promise<void>>();

/** Returns null if the folder isn't in a repository. */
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
    // Some systems have a placeholder that only says that Git isn't installed.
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
  const isIgnored = [...CHECK_IGNORE, '--quiet', '.'];
  // The larger repository ignores this folder, so it doesn't count.
  if (prefix && (await runGit(folder, isIgnored)).exitCode === 0) return null;

  const settings = await readSettings(folder);
  refuseForeignPrograms(settings, prefix);
  const place = gitFolder.join('\n');
  const shared = await sharedFolderOf(place);
  const isCreatedHere = await hasOurExclusions(shared);
  const repository = { folder, gitFolder: place, prefix, settings, isCreatedHere };
  await forgetOldChanges(folder, shared);
  if (isCreatedHere) await repairIndex(repository);
  // A rebase, for example, returns to its branch.
  else if (!withoutOldBranches.has(place) && !(await isUnfinished(repository))) {
    if (await hideSessionVersions(folder)) withoutOldBranches.add(place);
  }
  return repository;
}

/**
 * Changes of tasks are only needed while this program runs, and may tell what the user has since kept from Git. All
 * who use the repository wait, because otherwise new ones would go, too.
 */
function forgetOldChanges(folder: string, shared: string): Promise<void> {
  const begun = firstUses.get(shared);
  if (begun) return begun;
  // If another program uses the references just now, this is done the next time.
  const deleting = deleteChanges(folder).catch(() => void firstUses.delete(shared));
  firstUses.set(shared, deleting);
  return deleting;
}

/** A power cut can leave an empty file, or one full of zeros. */
async function hasDamagedIndex({ gitFolder }: Repository): Promise<boolean> {
  const index = await open(join(gitFolder, 'index')).catch(() => null);
  if (!index) return false;
  const { buffer } = await index.read(Buffer.alloc(4), 0, 4).finally(() => index.close());
  return buffer.toString() !== 'DIRC';
}

/** Without its index Git does nothing here, though no version is lost. */
async function repairIndex(repository: Repository): Promise<void> {
  if (!(await hasDamagedIndex(repository))) return;
  const { folder } = repository;
  await git(folder, ['read-tree', (await headOf(repository)) ?? '--empty']);
  // Otherwise Git would read every file again each time.
  await runGit(folder, ['update-index', '-q', '--refresh']);
}

export async function createRepository(folder: string): Promise<void> {
  // Git's own message is for experts.
  await access(folder, constants.W_OK);
  // An old Git could create a repository that can't be used afterwards.
  await readSettings(folder);
  await git(folder, ['init', '--quiet', '--template=']);
  // Says so if Git refuses it because the folder belongs to somebody else.
  await findRepository(folder);
  await git(folder, ['config', 'gc.auto', '0']);
  // This leaves the user's .gitignore as it is.
  const info = join(folder, '.git', 'info');
  await mkdir(info, { recursive: true });
  await appendFile(join(info, 'exclude'), EXCLUDED);
}

/** A further worktree has a Git folder of its own, which names the one that all of them share. */
async function sharedFolderOf(gitFolder: string): Promise<string> {
  const shared = await readFile(join(gitFolder, 'commondir'), 'utf8').catch(() => '.');
  return resolve(gitFolder, shared.trim());
}

/** Only a repository that was created here has them. */
async function hasOurExclusions(gitFolder: string): Promise<boolean> {
  const file = join(gitFolder, 'info', 'exclude');
  return (await readFile(file, 'utf8').catch(() => '')).includes(EXCLUDED);
}

/** The last value counts, as in Git. */
export function settingOf({ settings }: Repository, name: string): string | undefined {
  return settings.findLast((setting) => setting.name === name)?.value;
}

/**
 * Returns the settings that make it unsafe to run the user's commands here. Git also obeys those of
 * submodules, because it looks into them.
 */
export async function farReachingSettings({
  folder,
  prefix,
  settings,
}: Repository): Promise<string[]> {
  const top = join(folder, prefix.replace(/[^/]+/g, '..'));
  const nested = (await submodulesIn(top)).map(async (path) =>
    (await readSettings(path)).filter((one) => FAR_REACHING.test(one.name) || startsProgram(one)),
  );
  return [settings.filter(({ name }) => FAR_REACHING.test(name)), ...(await Promise.all(nested))]
    .flat()
    .filter(({ isLocal }) => isLocal)
    .map(({ name }) => name);
}

/** Returns the settings of the repository itself that may name programs which Git starts, line by line. */
export async function programsInSettings(folder: string): Promise<string> {
  const settings = await readSettings(folder).catch(() => []);
  const found = settings.filter(({ name, value, isLocal }) => {
    const mayBeProgram = /[\s!/]/.test(value) && !ABOUT_OTHERS.test(name);
    return isLocal && (mayBeProgram || FAR_REACHING.test(name));
  });
  return found.map(({ name, value }) => `${name}=${value}`).join('\n');
}

/** Includes the submodules of submodules. */
async function submodulesIn(folder: string): Promise<string[]> {
  const entries = parts(await git(folder, ['ls-files', '--stage', '-z']));
  const found = entries.map(async (entry) => {
    const [, name] = /^160000 [^\t]*\t(.*)$/s.exec(entry) ?? [];
    const path = join(folder, name ?? '');
    // Git only looks into those that are there.
    return name && (await exists(join(path, '.git'))) ? [path, ...(await submodulesIn(path))] : [];
  });
  return (await Promise.all(found)).flat();
}

export async function headOf({ folder }: Repository): Promise<string | null> {
  const { stdout } = await runGit(folder, ['rev-parse', '--quiet', '--verify', 'HEAD^{commit}']);
  return stdout.toString().trim() || null;
}

/** Returns null if no branch is checked out. */
export async function currentBranch({ folder }: Repository): Promise<string | null> {
  const { stdout } = await runGit(folder, ['symbolic-ref', '--quiet', 'HEAD']);
  return stdout.toString().trim() || null;
}

/** Returns why nothing can be saved at the moment, or null. */
export async function findObstacle(repository: Repository): Promise<Unusable | null> {
  // Save points don't touch the user's branches and index there.
  if (!repository.isCreatedHere) return null;
  if (await isUnfinished(repository)) {
    return new Unusable(
      'unfinished',
      say('A merge or another Git operation is not finished here.'),
    );
  }
  if (await currentBranch(repository)) return null;
  return new Unusable('no_branch', say('No branch is checked out in this folder.'));
}

async function isUnfinished({ gitFolder }: Repository): Promise<boolean> {
  const found = await Promise.all(UNFINISHED.map((name) => exists(join(gitFolder, name))));
  return found.includes(true);
}

async function readSettings(folder: string): Promise<Setting[]> {
  const argv = ['config', '--list', '--show-scope', '-z'];
  const listed = await git(folder, argv).catch((error: unknown) => {
    const isTooOld = error instanceof GitFailed && error.stderr.includes('unknown option');
    if (!isTooOld) throw error;
    throw new Unusable('git_too_old', say('Git is too old. Install a newer version.'));
  });
  const fields = parts(listed);
  const settings: Setting[] = [];
  for (let index = 0; index + 1 < fields.length; index += 2) {
    const [name = '', ...value] = (fields[index + 1] ?? '').split('\n');
    const isLocal = fields[index] === 'local' || fields[index] === 'worktree';
    settings.push({ name, value: value.join('\n'), isLocal });
  }
  return settings;
}

/**
 * Filters are programs that Git runs when it stores files. Skipping them could store what they are
 * meant to hide, so a repository with its own filters can't be used.
 */
function refuseForeignPrograms(settings: Setting[], prefix: string): void {
  for (const setting of settings) {
    const { name, isLocal } = setting;
    // Git would take files from another folder.
    const isElsewhere = name === 'core.worktree' && prefix !== '';
    if (isLocal && (startsProgram(setting) || isElsewhere)) {
      throw new Unusable(
        'foreign_settings',
        say('The Git setting "{setting}" of this folder keeps Quelix from storing its files.', {
          setting: name,
        }),
      );
    }
  }
}

/** Whether Git runs a program of the repository's choice when it looks at files. */
function startsProgram({ name, value }: Setting): boolean {
  const isFilter = FILTER.test(name) && value !== '' && !LARGE_FILE_FILTER.test(value);
  return isFilter || LARGE_FILE_PROGRAM.test(name);
}

function exists(path: string): Promise<boolean> {
  return lstat(path).then(
    () => true,
    () => false,
  );
}
