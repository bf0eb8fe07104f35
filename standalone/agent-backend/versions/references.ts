import { safeId } from '#disk/folder-names.ts';
import { git, runGit } from './git.ts';

/** The committer of everything that is kept for agents. */
export const AGENT_ADDRESS = 'agents@quelix.invalid';

/** Each run that changed files has two versions: "base" from before and "integration" from after it. */
export const RUNS = 'refs/quelix/archive/runs/';

/** The last version of each session, as the page knows it. */
const SESSIONS = 'refs/heads/quelix/project/';
/** Where it is in a repository that the user brought, because `git push --all` sends all branches. */
const HIDDEN_SESSIONS = 'refs/quelix/project/';

/** All references with versions for the page, apart from save points. */
export const VERSIONS = ['refs/heads', 'refs/quelix/archive', HIDDEN_SESSIONS];

const CHANGES = 'refs/quelix/changes/';

/** A Space's save points, in a repository that the user brought. */
export function savePointsOf(spaceId: string): string {
  return `refs/quelix/save-points/${safeId(spaceId)}`;
}

export function runReference(runId: string, end: 'base' | 'integration'): string {
  return `${RUNS}${safeId(runId)}/${end}`;
}

/** The commit that changes exactly what a run did. The page doesn't show it. */
export function changeReference(runId: string): string {
  return `${CHANGES}${safeId(runId)}`;
}

export function sessionReference(projectId: string): string {
  return `${SESSIONS}${safeId(projectId)}`;
}

/** Returns the name that the page knows. */
export function shownReference(reference: string): string {
  return reference.replace(HIDDEN_SESSIONS, SESSIONS);
}

/** The opposite of `shownReference`. */
export function hiddenReference(reference: string): string {
  return reference.replace(SESSIONS, HIDDEN_SESSIONS);
}

/** Returns these fields of each reference, in their order. `argv` selects and sorts the references. */
export async function readReferences(
  folder: string,
  fields: string[],
  argv: string[],
): Promise<string[][]> {
  const format = fields.map((field) => `%(${field})`).join('%00');
  const found = await git(folder, ['for-each-ref', `--format=${format}`, ...argv]);
  const lines = found.split('\n').filter(Boolean);
  return lines.map((line) => line.split('\0'));
}

/** Deletes the commits of `changeReference`. They are stored anew when they are needed. */
export async function deleteChanges(folder: string): Promise<void> {
  const references = await readReferences(folder, ['refname'], [CHANGES]);
  if (references.length === 0) return;
  const input = references.map(([name]) => `delete ${name}\n`).join('');
  await git(folder, ['update-ref', '--stdin'], { input, mustFinish: true });
}

/**
 * Earlier versions of Quelix left branches in the user's own repositories, too. A branch that the user
 * has checked out or committed to stays, because it is theirs by now. Returns whether there was nothing left
 * to do.
 */
export async function hideSessionVersions(folder: string): Promise<boolean> {
  const fields = ['refname', 'objectname', 'committeremail', 'worktreepath'];
  const references = await readReferences(folder, fields, [SESSIONS, HIDDEN_SESSIONS]);
  const names = new Set(references.map(([name]) => name));
  const left = references.filter(
    ([name, , committer]) => name?.startsWith(SESSIONS) && committer === `<${AGENT_ADDRESS}>`,
  );
  const changes = left.flatMap(([name = '', oid, , worktree]) => {
    if (worktree) return [];
    const hidden = hiddenReference(name);
    // There may be a newer version already.
    return [...(names.has(hidden) ? [] : [`create ${hidden} ${oid}`]), `delete ${name} ${oid}`];
  });
  // If another program uses the references just now, this is done the next time.
  if (changes.length > 0) {
    await runGit(folder, ['update-ref', '--stdin'], { input: `${changes.join('\n')}\n` });
  }
  return left.length === 0;
}
