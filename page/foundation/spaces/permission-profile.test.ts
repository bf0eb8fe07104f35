/*
 * Checks how loaded permission profiles are shared, how failures hold back new requests and how a
 * change leads to a reload. The cache and the failures live in the imported module and are not
 * cleared between tests, so each test uses Space ids of its own.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { setConnectionConfig } from '#page/foundation/requests/connection.ts';
import { heldAnswer, settle, startServices } from '#page/testing/services.ts';
import {
  fetchPermissionProfile,
  noticePermissionChange,
  permissionProfileCache,
} from './permission-profile.ts';

beforeEach(() => {
  vi.spyOn(console, 'error').mockReturnValue();
  setConnectionConfig({ backendEndpoint: 'http://localhost:1' });
});
afterEach(() => void vi.useRealTimers());

test('composers of the same Space share one request', async () => {
  const { names: asked } = startServices({
    'GET /spaces/a/permission-profile': { profile_name: 'read_only', revision: 1 },
  });
  // The first call registers its request before it yields, so the second joins it. The call after
  // that is answered from the cache.
  await Promise.all([fetchPermissionProfile('a'), fetchPermissionProfile('a')]);
  await fetchPermissionProfile('a');
  expect(asked).toHaveLength(1);
  await fetchPermissionProfile('a', { refresh: true });
  expect(asked).toHaveLength(2);
});

test("a failed request isn't repeated for three seconds", async () => {
  // With the clock standing still, the wait can be tested to the millisecond.
  vi.useFakeTimers();
  const { names: asked } = startServices({});
  await expect(fetchPermissionProfile('b')).rejects.toThrow('Not found');
  vi.advanceTimersByTime(2999);
  await expect(fetchPermissionProfile('b')).rejects.toThrow('Not found');
  expect(asked).toHaveLength(1);
  // At exactly 3000 ms the retry time is no longer in the future, so the backend is asked again.
  vi.advanceTimersByTime(1);
  await expect(fetchPermissionProfile('b')).rejects.toThrow('Not found');
  expect(asked).toHaveLength(2);
});

test('a mode that was changed elsewhere is shown, also if it is still being loaded', async () => {
  const { promise, give } = heldAnswer();
  const services = startServices({ 'GET /spaces/c/permission-profile': () => promise });
  const first = fetchPermissionProfile('c');
  services.answer('GET /spaces/c/permission-profile', {
    profile_name: 'request_approval',
    revision: 2,
  });
  noticePermissionChange('c');
  give({ profile_name: 'full_access', revision: 1 });
  await first;
  await settle();
  expect(permissionProfileCache.getState().c?.profile_name).toBe('request_approval');
  // Nothing is cached for this Space, so no request goes out and the count stays at the two for c.
  noticePermissionChange('never shown');
  await settle();
  expect(services.asked).toHaveLength(2);
});
