/*
 * Checks how branches are grouped into tasks and which one counts as the user's own. The branches
 * are made up from a reference and a commit time.
 */
import { expect, test } from 'vitest';
import type { GitBranch } from '#api/git.ts';
import { groupVersionBranches } from './version-groups.ts';

function branch(ref: string, committed_at = 1, archived = false): GitBranch {
  return { ref, oid: ref, committed_at, subject: '', archived };
}

test('a task counts as one version, however many branches its agents left', () => {
  const { taskVersions, currentSpace } = groupVersionBranches([
    branch('refs/heads/quelix/agent/r1/agents/a2', 9),
    branch('refs/heads/quelix/run/r1/integration', 3),
    branch('refs/quelix/archive/runs/r1/integration', 5, true),
    branch('refs/heads/quelix/project/p', 7),
  ]);
  // The active task is represented by its integration branch of time 3, not by the agent's of time
  // 9, so the archived one of time 5 comes first.
  expect(taskVersions).toMatchObject([
    { id: 'archived:r1', agentCount: 0, archived: true },
    {
      id: 'active:r1',
      agentCount: 1,
      archived: false,
      branch: { ref: 'refs/heads/quelix/run/r1/integration' },
    },
  ]);
  expect(currentSpace).toBeUndefined();
});

test.each([
  [['refs/heads/topic', 'refs/heads/main'], 'refs/heads/main'],
  [['refs/heads/quelix/project/p', 'refs/heads/topic', 'refs/heads/other'], 'refs/heads/topic'],
])('of %j the user saves to %s', (refs, current) => {
  // The index serves as commit time. In the second case `topic` has 1 and `other` 2, so the first
  // in the list wins, not the newest.
  const branches = refs.map((ref, index) => branch(ref, index));
  expect(groupVersionBranches(branches).currentSpace?.ref).toBe(current);
});

test('the latest save point is on the branch that the user has checked out', () => {
  const topic = { ...branch('refs/heads/topic'), is_current: true };
  const { currentSpace } = groupVersionBranches([branch('refs/heads/main', 2), topic]);
  expect(currentSpace).toBe(topic);
});
