/*
 * Checks two promises of the service: that it ends together with the process that started it, and
 * that JSON answers are never cached while other files may be. The first test uses a real process
 * id and the real timer, and replaces only `process.exit`. The second sends requests straight to
 * the app, without opening a port.
 */
import { spawnSync } from 'node:child_process';
import { expect, test, vi } from 'vitest';
import { Refused } from './routes.ts';
import { createService, endOnSignal } from './service.ts';

test('ends when its parent is gone before the first check', async () => {
  // Without the mock, the exit would end the test runner itself.
  const exit = vi.spyOn(process, 'exit').mockReturnValue(undefined as never);
  const close = vi.fn();
  // `spawnSync` returns only after the child has ended, so this id once was real but no longer
  // belongs to that child.
  const { pid: gone } = spawnSync(process.execPath, ['--version']);
  // The id differs from `process.ppid`, as it does when a parent ended before the service began to
  // watch it. The first check, a second from now, must already notice this.
  endOnSignal(close, gone);
  // The exit follows the timer and the wait for `close`, so it has to be polled for. `[[0]]`
  // stands for a single call with exit code 0.
  await expect.poll(() => exit.mock.calls).toEqual([[0]]);
  // The timer is cleared before the shutdown starts, so a slow `close` isn't called again by the
  // next check.
  expect(close).toHaveBeenCalledOnce();
  exit.mockRestore();
});

test('browsers store no answer that could contain keys, but they may store files', async () => {
  // No origins are needed, because the requests below carry no Origin header.
  const app = createService({ origins: [], control: null });
  const cachingOf = async (path: string) => {
    // Without a loopback host, every path would be refused with a JSON error. That error is marked
    // `no-store` too, so the first two results would look right for the wrong reason.
    const { headers } = await app.request(path, { headers: { Host: 'localhost' } });
    return headers.get('cache-control');
  };
  // The ETag makes this an answer that a browser would otherwise like to keep and revalidate.
  app.get('/keys', () => Response.json({ key: 'secret' }, { headers: { ETag: '"1"' } }));
  // The error handler turns this into JSON that repeats the message, so the header must also reach
  // answers that no route has returned.
  app.get('/refused', () => {
    throw new Refused(409, 'The key "secret" is taken');
  });
  // Not JSON, so the service leaves its caching alone and the header stays absent.
  app.get('/picture', ({ body }) => body('', 200, { 'Content-Type': 'image/png' }));
  // The results keep the order of the paths, however the requests overlap.
  expect(await Promise.all(['/keys', '/refused', '/picture'].map(cachingOf))).toEqual([
    'no-store',
    'no-store',
    null,
  ]);
});
