import type { GitBranch, GitCommit } from '#api/git.ts';
import { git, parts } from './git.ts';
import { currentBranch, headOf, type Repository } from './repository.ts';
import { AGENT_ADDRESS } from './write-commits.ts';

/** In KiB. From this size on, copying and searching the repository takes noticeable time. */
const LARGE = 1_000_000;
const MOST_BRANCHES = 2000;

/** The current branch first, then the most recent ones. */
export async function readBranches(
  repository: Repository,
  projectOf: (reference: string) => string | undefined,
): Promise<GitBranch[]> {
  const fields = ['refname', 'objectname', 'committerdate:unix', 'contents:subject'];
  const [current, output] = await Promise.all([
    currentBranch(repository),
    git(repository.folder, [
      'for-each-ref',
      '--sort=-committerdate',
      `--count=${MOST_BRANCHES}`,
      `--format=${fields.map((field) => `%(${field})`).join('%00')}`,
      'refs/heads',
      'refs/quelix/archive',
    ]),
  ]);
  const branches = output
    .split('\n')
    .filter(Boolean)
    .map((line): GitBranch => {
      const [ref = '', oid = '', time, subject = ''] = line.split('\0');
      return {
        ref,
        oid,
        committed_at: Number(time),
        subject,
        project_id: projectOf(ref),
        archived: ref.startsWith('refs/quelix/archive/'),
        ...(ref === current && { is_current: true }),
      };
    });
  return branches.sort((a, b) => Number(b.ref === current) - Number(a.ref === current));
}

/** Returns the commits of the current branch and those of runs, newest first. */
export async function readCommits(
  repository: Repository,
  limit: number,
  isSavePoint: (oid: string) => boolean,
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
