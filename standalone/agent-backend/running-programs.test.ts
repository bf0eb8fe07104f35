import { execFileSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { mkdir, mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import type { ChatRunRequest } from '#api/backend.ts';
import { Programs } from './running-programs.ts';
import { runCommand } from './work/tools/commands/run-in-shell.ts';
import { Connectors } from './work/tools/connectors/connectors-of-account.ts';
import { LongTexts } from './work/tools/long-results.ts';

test.runIf(process.platform === 'linux')(
  'what a killed backend leaves running ends when the next one starts',
  async () => {
    const folder = await mkdtemp(join(tmpdir(), 'quelix-programs-'));
    onTestFinished(() => rm(folder, { recursive: true }));
    const programs = new Programs(folder);
    // It has been running for hours.
    const clock = vi.spyOn(performance, 'now').mockReturnValue(36_000_000);
    // Neither needs anybody to listen to it.
    const script = 'echo $$ >> ids.txt; exec sleep 300';
    const server = { command: 'sh', args: ['-c', script], cwd: folder };
    const use = {
      ...{ session: '', longTexts: new LongTexts(folder, []), keepFile: async () => '' },
      ...{ isOurs: () => false, tell() {} },
    };
    void new Connectors(programs.sharedVariables).tools({ server }, use);
    const starting = start(`setsid sh -c '${script}' > /dev/null 2>&1 &`, folder, programs);
    clock.mockRestore();
    await starting;
    const started = async () =>
      (await readFile(join(folder, 'ids.txt'), 'utf8')).trim().split('\n');
    await expect.poll(started).toHaveLength(2);
    const ids = await started();

    new Programs(folder);
    await expect.poll(() => ids.filter((id) => existsSync(`/proc/${id}/cwd`))).toEqual([]);
  },
);

test('a program that a stopped command has started ends, too, even if the clock was set back', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'quelix-programs-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const writer = "setInterval(() => require('node:fs').appendFileSync('log.txt', 'x'), 10)";
  await writeFile(join(folder, 'write.cjs'), writer);
  const programs = new Programs(folder);
  const running = start('node write.cjs\necho Done', folder, programs);
  const written = () => readFile(join(folder, 'log.txt'), 'utf8').catch(() => '');
  await expect.poll(written).toContain('xxx');

  const clock = vi.spyOn(Date, 'now').mockReturnValue(Date.now() - 3_600_000);
  void programs.end({ run: 'r' });
  await running;
  clock.mockRestore();
  const atTheEnd = await written();
  await sleep(100);
  expect(await written()).toBe(atTheEnd);
});

describe.runIf(process.platform === 'linux')('a commit that is stopped', () => {
  let folder: string;
  let programs: Programs;
  beforeEach(async () => {
    folder = await mkdtemp(join(tmpdir(), 'quelix-programs-'));
    programs = new Programs(folder);
    execFileSync('git', ['init', '--quiet', '--template=', folder]);
    await mkdir(join(folder, '.git/hooks'));
  });
  afterEach(async () => {
    vi.restoreAllMocks();
    vi.unstubAllEnvs();
    await rm(folder, { recursive: true });
  });

  const program = (path: string, script: string) =>
    writeFile(join(folder, path), `#!/bin/sh\n${script}\n`, { mode: 0o755 });
  const read = (name: string) => readFile(join(folder, name), 'utf8');
  const isLocked = async () => (await readdir(join(folder, '.git'))).includes('index.lock');
  const COMMIT = 'git -c user.name=Bo -c user.email=bo@example.test commit -m First .';

  test('leaves no lock, and is over when everything is gone that refuses to end', async () => {
    const stubborn = (log: string) =>
      `trap '' TERM; while :; do echo x >> ${join(folder, log)}; sleep 0.02; done`;
    await program('.git/hooks/pre-commit', stubborn('hook.log'));
    await program('elsewhere.sh', stubborn('elsewhere.log'));
    const running = start(`git add . && (setsid ./elsewhere.sh &) && ${COMMIT}`, folder, programs);
    const logs = () => Promise.all(['hook.log', 'elsewhere.log'].map(read));
    await expect.poll(() => logs().catch(() => [])).toHaveLength(2);
    expect(await isLocked()).toBe(true);

    void programs.end({ run: 'r' });
    await running;
    const atTheEnd = await logs();
    expect(await isLocked()).toBe(false);
    await sleep(100);
    expect(await logs()).toEqual(atTheEnd);
  });

  test.each([false, true])(
    'loses its lock on Windows, too, unless another Git is running: %s',
    async (isGitRunning) => {
      await mkdir(join(folder, 'System32'));
      await program('System32/taskkill.exe', 'kill -9 -$2');
      await program('System32/tasklist.exe', isGitRunning ? `echo '"git.exe","1"'` : '');
      await program('.git/hooks/pre-commit', 'touch ready; exec sleep 100');
      let told = '';
      const running = start(`git add . && ${COMMIT}`, folder, programs, (text) => {
        told += text;
      });
      await expect.poll(() => read('ready').catch(() => null)).toBe('');
      vi.stubEnv('SystemRoot', folder);
      vi.spyOn(process, 'platform', 'get').mockReturnValue('win32');
      void programs.end({ run: 'r' });
      await running;
      expect(await isLocked()).toBe(isGitRunning);
      const lock = join(folder, '.git/index.lock');
      expect(told.includes(`delete ${lock}`)).toBe(isGitRunning);
    },
  );
});

function start(
  command: string,
  folder: string,
  programs: Programs,
  onOutput: (text: string) => void = () => {},
) {
  return runCommand({
    command,
    folder,
    programs: programs.of({ project_id: 'p', run_id: 'r' } as ChatRunRequest),
    signal: new AbortController().signal,
    limitMs: 60_000,
    onOutput,
  });
}
