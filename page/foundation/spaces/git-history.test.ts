/*
 * Checks the pure functions that sort commits, read branch names and merge commits with operations
 * into one timeline. Tables pair each input with its result; no services or store are needed.
 */
import { expect, test } from 'vitest';
import {
  buildVersionTimeline,
  commitKind,
  formatCommitTime,
  isAgentBranchRef,
  isRunIntegrationRef,
  shortRefName,
  taskBranchKey,
} from './git-history.ts';

// Two parents outweigh the subject, and a kind given outright outweighs "Merge x". A save point's
// subject has to match as a whole: "Save progress of x" is a plain commit.
test.each([
  [{ parent_oids: ['a', 'b'], subject: 'Save progress' }, 'merge'],
  [{ parent_oids: ['a'], subject: 'Save progress' }, 'save_point'],
  [{ parent_oids: ['a'], subject: 'Checkpoint 3' }, 'checkpoint'],
  [{ parent_oids: [], subject: 'Merge x', kind: 'save_point' }, 'save_point'],
  [{ parent_oids: [], subject: 'Save progress of x' }, 'commit'],
])('%o is a %s', (commit, kind) => {
  expect(commitKind(commit as never)).toBe(kind);
});

test.each([
  ['refs/heads/quelix/run/42/integration', 'active:42', false, true, 'quelix/run/42/integration'],
  ['refs/heads/quelix/agent/42/x', 'active:42', true, false, 'quelix/agent/42/x'],
  ['refs/quelix/archive/runs/42/agents/7', 'archived:42', true, false, 'runs/42/agents/7'],
  ['refs/heads/main', undefined, false, false, 'main'],
])('%s belongs to %s', (ref, key, isAgent, isIntegration, name) => {
  // The run's id, 42, becomes the key, prefixed by whether the ref is archived; main has none.
  expect(taskBranchKey(ref)).toBe(key);
  expect(isAgentBranchRef(ref)).toBe(isAgent);
  expect(isRunIntegrationRef(ref)).toBe(isIntegration);
  expect(shortRefName(ref)).toBe(name);
});

test('the newest version comes first, commits before operations of the same time', () => {
  const commits = [
    { oid: 'old', committed_at: 1 },
    { oid: 'new', committed_at: 5 },
  ];
  const timeline = buildVersionTimeline(commits as never, [
    { operation_id: 'p', occurred_at: 5 } as never,
  ]);
  // Both "new" and "p" have time 5, so the commit goes first.
  expect(timeline.map(({ id }) => id)).toEqual(['commit:new', 'operation:p', 'commit:old']);
  expect(formatCommitTime(0)).toBe('—');
});
