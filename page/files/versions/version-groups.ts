/*
 * Sorts a flat list of branches into the groups that the version history shows. A branch may be in
 * several of them: the technical list holds all, and a project or task branch appears in its own
 * group as well. Tasks are collected by the key that `taskBranchKey` reads from a reference.
 */
import type { GitBranch } from '#api/git.ts';
import {
  byNewestCommit,
  isAgentBranchRef,
  isRunIntegrationRef,
  PROJECT_BRANCH_PREFIX,
  taskBranchKey,
} from '#page/foundation/spaces/git-history.ts';

/** The branches with the work on one task. */
interface TaskVersionGroup {
  id: string;
  /** Stands for the whole group. */
  branch: GitBranch;
  references: GitBranch[];
  agentCount: number;
  archived: boolean;
}

interface VersionGroups {
  /** Where the user's own save points are. */
  currentSpace: GitBranch | undefined;
  projectVersions: GitBranch[];
  taskVersions: TaskVersionGroup[];
  technicalBranches: GitBranch[];
}

/** Sorts the branches of a Space by what they mean to its user, the newest first. */
export function groupVersionBranches(branches: GitBranch[]): VersionGroups {
  // `toSorted` makes a copy, so the search for `currentSpace` below still sees the order of the
  // caller.
  const newestFirst = branches.toSorted(byNewestCommit);
  return {
    currentSpace:
      branches.find((branch) => branch.is_current) ??
      branches.find(({ ref }) => ref === 'refs/heads/main') ??
      branches.find(({ ref }) => /^refs\/heads\/(?!quelix\/)/.test(ref)),
    projectVersions: newestFirst.filter(({ ref }) => ref.startsWith(PROJECT_BRANCH_PREFIX)),
    taskVersions: groupByTask(newestFirst),
    technicalBranches: newestFirst,
  };
}

function groupByTask(newestFirst: GitBranch[]): TaskVersionGroup[] {
  // The tuple type says that a group has at least one branch, so `references[0]` is always there
  // as a fallback.
  const byTask = new Map<string, [GitBranch, ...GitBranch[]]>();
  for (const branch of newestFirst) {
    const key = taskBranchKey(branch.ref);
    if (!key) continue;
    const references = byTask.get(key);
    if (references) references.push(branch);
    else byTask.set(key, [branch]);
  }
  // A group counts as archived only if all its branches are. It is placed by the time of the
  // branch that stands for it, which need not be its newest.
  return [...byTask]
    .map(([id, references]) => ({
      id,
      branch: references.find(({ ref }) => isRunIntegrationRef(ref)) ?? references[0],
      references,
      agentCount: references.filter(({ ref }) => isAgentBranchRef(ref)).length,
      archived: references.every(({ archived }) => archived),
    }))
    .sort((one, other) => byNewestCommit(one.branch, other.branch));
}
