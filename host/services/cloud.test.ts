import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { findFolders } from '#host/folders.ts';
import { createCloud } from './cloud.ts';

let home: string;
beforeEach(async () => {
  home = await mkdtemp(join(tmpdir(), 'quelix-cloud-'));
});
afterEach(() => rm(home, { recursive: true }));

test('is there again after a crash, however soon it came, and ends with the application', async () => {
  const starts = join(home, 'starts');
  const script = `require('node:fs').appendFileSync(${JSON.stringify(starts)}, process.pid + ' ');
    setInterval(() => {}, 1000);`;
  const cloud = createCloud(
    {
      folders: findFolders({ platform: 'linux', env: {}, home, temporary: home }),
      log: { info() {}, warn() {}, error() {} },
      notify() {},
    },
    {
      program: { command: process.execPath, parameters: ['--eval', script] },
      port: 0,
      pageOrigin: 'https://page.test',
    },
  );
  const pids = async () =>
    (await readFile(starts, 'utf8').catch(() => '')).trim().split(' ').filter(Boolean).map(Number);
  const waitForStart = async (count: number) => {
    await expect.poll(pids, { timeout: 10_000 }).toHaveLength(count);
    return (await pids()).at(-1) ?? Number.NaN;
  };

  cloud.start();
  process.kill(await waitForStart(1), 'SIGKILL');
  const second = await waitForStart(2);
  await cloud.stop();
  expect(() => process.kill(second, 0)).toThrow('ESRCH');
});
