import type { GitBranch, GitCommit } from '#api/git.ts';
import { git, parts } from './git.ts';
import { AGENT_ADDRESS, readReferences, shownReference, VERSIONS } from './references.ts';
import { currentBranch, headOf, type Repository } from './repository.ts';

/** In KiB. From this size on, copying and searching the repository takes noticeable time. */
const LARGE = 1_000_000;
const MOST_BRANCHES = 2000;

/**
 * The one with the user's last save point first, then the most recent ones. `savePoints` is the Space's
 * own reference, if the repository has one.
 */
export async function readBranches(
  repository: Repository,
  savePoints: string,
  projectOf: (reference: string) => string | undefined,
): Promise<GitBranch[]> {
  const fields = ['refname', 'objectname', 'committerdate:unix', 'contents:subject'];
  const [checkedOut, references] = await Promise.all([
    currentBranch(repository),
    readReferences(repository.folder, fields, [
      '--sort=-committerdate',
      `--count=${MOST_BRANCHES}`,
      ...VERSIONS,
      savePoints,
    ]),
  ]);
  const isSaved = references.some(([reference]) => reference === savePoints);
  const current = isSaved ? savePoints : checkedOut;
  const branches = references.map(([reference = '', oid = '', time, subject = '']): GitBranch => {
    const ref = shownReference(reference);
    return {
      ref,
      oid,
      committed_at: Number(time),
      subject,
      project_id: projectOf(ref),
      archived: ref.startsWith('refs/quelix/archive/'),
      ...(reference === current && { is_current: true }),
    };
  });
  branches.sort((a, b) => Number(b.is_current ?? false) - Number(a.is_current ?? false));
  // A session's branch that the user has taken over has the same name as its newer versions.
  const byName = new Map<string, GitBranch>();
  for (const branch of branches) if (!byName.has(branch.ref)) byName.set(branch.ref, branch);
  return [...byName.values()];
}

/** Returns the commits of the current branch, save points and versions of runs, newest first. */
export async function readCommits(
  repository: Repository,
  savePoints: string,
  { limit, isSavePoint }: { limit: number; isSavePoint: (oid: string) => boolean },
): Promise<GitCommit[]> {
  const head = await headOf(repository);
  const fields = ['%H', '%P', '%ct', '%an', '%ce', '%s'];
  const output = await git(repository.folder, [
    'log',
    '-z',
    '--date-order',
    `--max-count=${limit}`,
    `--format=tformat:${fields.join('%x00')}`,
    '--glob=refs/quelix/archive/runs/*/integration',
    ...(head ? [head] : []),
    // There may be none.
    '--ignore-missing',
    savePoints,
    '--',
  ]);
  const values = parts(output);
  const commits: GitCommit[] = [];
  for (let at = 0; at < values.length; at += fields.length) {
    const [oid = '', parents = '', time, author = '', committer, subject = ''] = values.slice(at);
    const isAgents = committer === AGENT_ADDRESS;
    commits.push({
      oid,
      parent_oids: parents.split(' ').filter(Boolean),
      subject,
      author,
      committed_at: Number(time),
      initiated_by: isAgents ? 'agent' : 'user',
      // The page recognises other kinds by their parents and subject.
      kind: isAgents ? 'checkpoint' : isSavePoint(oid) ? 'save_point' : undefined,
    });
  }
  return commits;
}

export async function isLarge({ folder }: Repository): Promise<boolean> {
  const counts = await git(folder, ['count-objects', '-v']);
  const sizes = [...counts.matchAll(/^size(?:-pack)?: (\d+)$/gm)];
  return sizes.reduce((sum, [, size]) => sum + Number(size), 0) > LARGE;
}
