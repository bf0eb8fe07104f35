/*
 * Signs the user out in the middle of two saves and expects an `AbortError` from both, although
 * their requests fail with other errors. One waits for its only request, the other searches for a
 * record after its `create` was lost.
 */
import { expect, test } from 'vitest';
import { heldAnswer } from '#page/testing/services.ts';
import { getAuthStore } from '../account/auth-store.ts';
import { beginSaving, createOrUpdate } from './saving.ts';

const ABANDONED = { name: 'AbortError' };

test('a save fails as abandoned once its user has left, whatever became of its request', async () => {
  const creating = heldAnswer();
  const finding = heldAnswer();
  let searches = 0;
  const sent = beginSaving()(() => creating.promise);
  const stored = createOrUpdate(beginSaving(), {
    find: async () => (searches++ > 0 ? finding.promise : undefined),
    create: () => Promise.reject(new TypeError('Failed to fetch')),
    update: () => expect.unreachable(),
  });
  // The second search shows that `create` has failed and the recovery is under way.
  await expect.poll(() => searches).toBe(2);
  getAuthStore().logout();
  creating.refuse();
  finding.refuse();
  await expect(sent).rejects.toMatchObject(ABANDONED);
  await expect(stored).rejects.toMatchObject(ABANDONED);
});
