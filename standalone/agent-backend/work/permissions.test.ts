import { execFile } from 'node:child_process';
import { tmpdir } from 'node:os';
import { promisify } from 'node:util';
import { expect, test, vi } from 'vitest';
import type { Run } from '../runs/run.ts';
import { type Allowed, Permissions } from './permissions.ts';

const READ = { changesSomething: false, isRoutine: false };
const ROUTINE = { changesSomething: true, isRoutine: true };
const RISKY = { changesSomething: true, isRoutine: false };

/**
 * Writing a file is what lets `workspace_write` pass a routine action; plain `ROUTINE` is still
 * asked about there.
 */
const WRITE = { ...ROUTINE, writesFile: true };
const PUSH = { ...RISKY, reachesRemote: true };

/**
 * The scope is part of the fake answer, whatever scopes the question offered.
 */
function openPermissions(profile: Allowed['profile'], remotePolicy?: string, scope = 'once') {
  const ask = vi.fn(async () => ({ decision: { decision: 'approved', scope } }));
  const permissions = new Permissions({ ask } as unknown as Run, { profile, remotePolicy });
  const obtain = (approval: typeof READ, key = 'a') =>
    permissions.obtain({ title: '', question: 'May I?', target: '', key, ...approval }, 'agent');
  return { ask, obtain };
}

test.each<[Allowed['profile'], typeof READ, string, remotePolicy?: string]>([
  ['read_only', READ, 'asked'],
  ['read_only', ROUTINE, 'refused'],
  ['request_approval', READ, 'asked'],
  ['request_approval', ROUTINE, 'asked'],
  ['auto_reviewer', ROUTINE, 'free'],
  ['auto_reviewer', RISKY, 'asked'],
  ['workspace_write', WRITE, 'free'],
  ['workspace_write', ROUTINE, 'asked'],
  ['full_access', RISKY, 'free'],
  ['full_access', PUSH, 'free', 'allow'],
  ['full_access', PUSH, 'asked', 'prompt'],
  ['full_access', PUSH, 'refused', 'deny'],
])('%s, %o: %s', async (profile, approval, expected, remotePolicy) => {
  const { ask, obtain } = openPermissions(profile, remotePolicy);
  // Passing without a call of `ask` counts as free, and a rejection as refused.
  const outcome = await obtain(approval).then(
    () => (ask.mock.calls.length > 0 ? 'asked' : 'free'),
    () => 'refused',
  );
  expect(outcome).toBe(expected);
});

// With `run`, the second `a` is covered by the first, which leaves `a` and `b`. With `once`,
// nothing is remembered.
test.each([
  ['run', 2],
  ['once', 3],
])('scope "%s": an action, the same and another are %i questions', async (scope, questions) => {
  const { ask, obtain } = openPermissions('request_approval', 'allow', scope);
  for (const key of ['a', 'a', 'b']) await obtain(RISKY, key);
  expect(ask).toHaveBeenCalledTimes(questions);
});

test('several agents that need the same site or server wait for a single answer', async () => {
  const { ask, obtain } = openPermissions('request_approval');
  const aboutOther = { ...READ, isAboutOther: true };
  // Both start before an answer exists, so the second must join the first; the later call finds
  // the permission already stored.
  await Promise.all([obtain(aboutOther), obtain(aboutOther)]);
  await obtain(aboutOther);
  expect(ask).toHaveBeenCalledTimes(1);
});

test('if remotes are denied, Git refuses them to every program', async () => {
  const { variables } = new Permissions({} as Run, {
    profile: 'full_access',
    remotePolicy: 'deny',
  });
  // A local folder uses Git's `file` transport, so the test needs no network.
  const listing = promisify(execFile)('git', ['ls-remote', tmpdir()], {
    env: { ...process.env, ...variables },
  });
  await expect(listing).rejects.toThrow("transport 'file' not allowed");
});
