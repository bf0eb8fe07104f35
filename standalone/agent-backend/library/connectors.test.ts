/*
 * Checks, with a server that takes 800 ms to fail, that repeated requests for its tools share a
 * single start and that the later request gets the error.
 */
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { addRoutes } from '../../http/routes.ts';
import { createService } from '../../http/service.ts';
import { connectorRoutes } from './connectors.ts';

test('a server that fails late is started once, and whoever asks again hears of it', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'quelix-connectors-'));
  const file = join(folder, 'mcp.json');
  await writeFile(file, JSON.stringify({ mcpServers: { slow: { command: 'slow' } } }));
  let starts = 0;
  const running = {
    async describe(): Promise<never> {
      starts += 1;
      // The failure has to come after the first answer, which still expects `isStarting`, but
      // before the second one is complete.
      await sleep(800);
      throw new Error('It has ended.');
    },
    end() {},
  };
  const app = createService({ origins: [], control: null });
  addRoutes(app, () => null, connectorRoutes(file, running));
  const ask = async () =>
    (await app.request('/mcp/slow/tools', { headers: { Host: 'localhost' } })).json();

  expect(await ask()).toEqual({ tools: [], isStarting: true });
  await sleep(400);
  expect(await ask()).toEqual({ tools: [], error: 'It has ended.' });
  // A second start for the repeated request would make this 2.
  expect(starts).toBe(1);
  await rm(folder, { recursive: true });
});
