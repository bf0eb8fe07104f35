/*
 * Follows one slow server through the tools route: a pending start is shared, its failure is
 * reported once, and a result that nobody fetches is dropped after a minute. The test decides when
 * the server fails.
 */
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { addRoutes } from '../../http/routes.ts';
import { createService } from '../../http/service.ts';
import { connectorRoutes } from './mcp-servers.ts';
import { OwnConnectors } from './own-connectors.ts';

test('a server that fails late is started only once, and the next request reports the failure unless it comes much later', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'quelix-connectors-'));
  const file = join(folder, 'mcp.json');
  await writeFile(file, JSON.stringify({ mcpServers: { slow: { command: 'slow' } } }));
  let fail = (_: Error) => {};
  const describe = vi.fn(
    () =>
      new Promise<never>((_, reject) => {
        // Each start replaces `fail`, so it rejects the latest one.
        fail = reject;
      }),
  );
  const running = { describe, end() {} };
  const app = createService({ origins: [], control: null });
  addRoutes(
    app,
    () => null,
    connectorRoutes(new OwnConnectors(file), () => running),
  );
  const ask = async () =>
    (await app.request('/mcp/slow/tools', { headers: { Host: 'localhost' } })).json();

  expect(await ask()).toEqual({ tools: [], isStarting: true });
  fail(new Error('It has ended.'));
  expect(await ask()).toEqual({ tools: [], error: 'It has ended.' });
  expect(describe).toHaveBeenCalledOnce();

  // Only the timer that drops an old result is to be skipped. The next request is awaited before
  // the clock moves, so its 500 ms wait must still run in real time.
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  expect(await ask()).toEqual({ tools: [], isStarting: true });
  fail(new Error('It has ended.'));
  await vi.advanceTimersByTimeAsync(60_000);
  // The unread failure is gone, so this starts the server again.
  expect(await ask()).toEqual({ tools: [], isStarting: true });
  vi.useRealTimers();
  await rm(folder, { recursive: true });
});
