import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { lockFolder } from './folder-lock.ts';
import { listenOnLoopback } from './listen.ts';

let folder: string;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quelix-lock-'));
});
afterEach(() => rm(folder, { recursive: true }));

test('one of several programs gets the folder, the others its address, and the next one its place', async () => {
  const programs = ['http://a.test', 'http://b.test', 'http://c.test'];
  const starts = await Promise.allSettled(programs.map((address) => lockFolder(folder, address)));
  const winner = starts.findIndex(({ status }) => status === 'fulfilled');
  const others = starts.filter(({ status }) => status === 'rejected');
  expect(others).toHaveLength(2);
  for (const { reason } of others as PromiseRejectedResult[]) {
    expect(reason.message).toContain(programs[winner]);
  }
  (starts[winner] as PromiseFulfilledResult<() => void>).value();
  (await lockFolder(folder))();
});

test("what a killed program has left doesn't count, even if another one has its port", async () => {
  const stranger = createServer();
  const port = await listenOnLoopback(stranger);
  const left = JSON.stringify({ port, key: 'a', processId: 2 ** 30 });
  await mkdir(join(folder, 'in-use'));
  await writeFile(join(folder, 'in-use', '7'), left);
  (await lockFolder(folder))();
  stranger.close();
});
