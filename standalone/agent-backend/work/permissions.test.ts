import { expect, test, vi } from 'vitest';
import type { PermissionProfile } from '#api/backend.ts';
import type { Run } from '../runs/run.ts';
import { Permissions } from './permissions.ts';

const READ = { changesSomething: false, isRoutine: false };
const ROUTINE = { changesSomething: true, isRoutine: true };
const RISKY = { changesSomething: true, isRoutine: false };

function openPermissions(profile: PermissionProfile['profile_name'], scope = 'once') {
  const ask = vi.fn(async () => ({ decision: { decision: 'approved', scope } }));
  const permissions = new Permissions({ ask } as unknown as Run, profile);
  const obtain = (wish: typeof READ, key = 'a') =>
    permissions.obtain({ title: '', question: 'May I?', target: '', key, ...wish }, 'agent');
  return { ask, obtain };
}

test.each<[PermissionProfile['profile_name'], typeof READ, string]>([
  ['read_only', READ, 'asked'],
  ['read_only', ROUTINE, 'refused'],
  ['request_approval', READ, 'asked'],
  ['request_approval', ROUTINE, 'asked'],
  ['auto_reviewer', ROUTINE, 'free'],
  ['auto_reviewer', RISKY, 'asked'],
  ['full_access', RISKY, 'free'],
])('%s, %o: %s', async (profile, wish, expected) => {
  const { ask, obtain } = openPermissions(profile);
  const outcome = await obtain(wish).then(
    () => (ask.mock.calls.length > 0 ? 'asked' : 'free'),
    () => 'refused',
  );
  expect(outcome).toBe(expected);
});

test('what the user allowed for the task is not asked again, anything else is', async () => {
  const { ask, obtain } = openPermissions('request_approval', 'run');
  for (const key of ['a', 'a', 'b']) await obtain(RISKY, key);
  expect(ask).toHaveBeenCalledTimes(2);
});
