/*
 * Checks when `fetchPermissionProfile` sends a request and when it answers from what it has, by
 * counting the requests that reach the fake services. The module's maps outlive a test, so each
 * test uses a Space of its own.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { setConnectionConfig } from '#page/foundation/requests/connection.ts';
import { startServices } from '#page/testing/services.ts';
import { fetchPermissionProfile } from './permission-profile.ts';

beforeEach(() => {
  vi.spyOn(console, 'error').mockReturnValue();
  setConnectionConfig({ backendEndpoint: 'http://localhost:1' });
});
afterEach(() => void vi.useRealTimers());

test('composers of the same Space share one request', async () => {
  const { names: asked } = startServices({
    'GET /spaces/a/permission-profile': { profile_name: 'read_only', revision: 1 },
  });
  // The first two calls overlap and share a request; the third finds the cached profile.
  await Promise.all([fetchPermissionProfile('a'), fetchPermissionProfile('a')]);
  await fetchPermissionProfile('a');
  expect(asked).toHaveLength(1);
  await fetchPermissionProfile('a', { refresh: true });
  expect(asked).toHaveLength(2);
});

test("a failed request isn't repeated for three seconds", async () => {
  // Fake timers also hold `Date.now()`, which the retry limit is compared with.
  vi.useFakeTimers();
  const { names: asked } = startServices({});
  await expect(fetchPermissionProfile('b')).rejects.toThrow('Not found');
  vi.advanceTimersByTime(2999);
  await expect(fetchPermissionProfile('b')).rejects.toThrow('Not found');
  expect(asked).toHaveLength(1);
  // At 2999 ms the old error is thrown again; at 3000 ms the limit is no longer in the future, so
  // a second request goes out.
  vi.advanceTimersByTime(1);
  await expect(fetchPermissionProfile('b')).rejects.toThrow('Not found');
  expect(asked).toHaveLength(2);
});
