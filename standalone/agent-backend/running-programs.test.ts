import { execFileSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { mkdir, mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { expect, onTestFinished, test } from 'vitest';
import type { ChatRunRequest } from '#api/backend.ts';
import { Programs } from './running-programs.ts';
import { LongTexts } from './work/tools/long-text.ts';
import { Connectors } from './work/tools/mcp-tools.ts';
import { runCommand } from './work/tools/shell.ts';

test.runIf(process.platform === 'linux')(
  'what a killed backend leaves running ends when the next one starts',
  async () => {
    const folder = await mkdtemp(join(tmpdir(), 'quelix-programs-'));
    onTestFinished(() => rm(folder, { recursive: true }));
    const programs = new Programs(folder);
    // Neither needs anybody to listen to it.
    const script = 'echo $$ >> ids.txt; exec sleep 300';
    const server = { command: 'sh', args: ['-c', script], cwd: folder };
    const use = {
      ...{ session: '', longTexts: new LongTexts(folder, []), keepFile: async () => '' },
      ...{ isOurs: () => false, tell() {} },
    };
    void new Connectors(programs.sharedVariables).tools({ server }, use);
    await start(`setsid sh -c '${script}' > /dev/null 2>&1 &`, folder, programs);
    const started = async () =>
      (await readFile(join(folder, 'ids.txt'), 'utf8')).trim().split('\n');
    await expect.poll(started).toHaveLength(2);
    const ids = await started();

    new Programs(folder);
    await expect.poll(() => ids.filter((id) => existsSync(`/proc/${id}/cwd`))).toEqual([]);
  },
);

test('a program that a stopped command has started ends, too', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'quelix-programs-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const writer = "setInterval(() => require('node:fs').appendFileSync('log.txt', 'x'), 10)";
  await writeFile(join(folder, 'write.cjs'), writer);
  const programs = new Programs(folder);
  const running = start('node write.cjs\necho Done', folder, programs);
  const written = () => readFile(join(folder, 'log.txt'), 'utf8').catch(() => '');
  await expect.poll(written, { timeout: 10_000 }).toContain('xxx');

  void programs.end({ run: 'r' });
  await running;
  const atTheEnd = await written();
  await sleep(100);
  expect(await written()).toBe(atTheEnd);
});

test.runIf(process.platform === 'linux')(
  'Git removes its locks when a commit is stopped, and what refuses to end is gone before the command is over',
  async () => {
    const folder = await mkdtemp(join(tmpdir(), 'quelix-programs-'));
    onTestFinished(() => rm(folder, { recursive: true }));
    const stubborn = (log: string) =>
      `trap '' TERM; while :; do echo x >> ${join(folder, log)}; sleep 0.02; done`;
    execFileSync('git', ['init', '--quiet', '--template=', folder]);
    await mkdir(join(folder, '.git/hooks'));
    const hook = `#!/bin/sh\n${stubborn('hook.log')}\n`;
    await writeFile(join(folder, '.git/hooks/pre-commit'), hook, { mode: 0o755 });
    await writeFile(join(folder, 'elsewhere.sh'), stubborn('elsewhere.log'));
    const programs = new Programs(folder);
    const commit = 'git -c user.name=Bo -c user.email=bo@example.test commit -m First .';
    const running = start(`git add . && (setsid sh elsewhere.sh &) && ${commit}`, folder, programs);
    const logs = () =>
      Promise.all(
        ['hook.log', 'elsewhere.log'].map((name) => readFile(join(folder, name), 'utf8')),
      );
    await expect.poll(() => logs().catch(() => [])).toHaveLength(2);
    expect(await readdir(join(folder, '.git'))).toContain('index.lock');

    void programs.end({ run: 'r' });
    await running;
    const atTheEnd = await logs();
    expect(await readdir(join(folder, '.git'))).not.toContain('index.lock');
    await sleep(100);
    expect(await logs()).toEqual(atTheEnd);
  },
);

function start(command: string, folder: string, programs: Programs) {
  return runCommand({
    command,
    folder,
    programs: programs.of({ project_id: 'p', run_id: 'r' } as ChatRunRequest),
    signal: new AbortController().signal,
    limitMs: 60_000,
    onOutput() {},
  });
}
