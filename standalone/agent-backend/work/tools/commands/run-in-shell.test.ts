/*
 * Runs real commands through `runCommand` and looks at both ways in which output leaves it: pieces
 * go to `onOutput` while the command runs, and a shortened text without terminal codes comes back
 * at the end. Several tests depend on timing, with pauses that split the output at a chosen byte
 * or keep the event loop blocked while a command ends.
 */
import { execFileSync, spawn } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { Programs } from '../../../running-programs.ts';
import { plainRequest } from '../../../trial-tasks/plain-request.ts';
import { runCommand } from './run-in-shell.ts';

// With the same folder, tests that run elsewhere at the same time would end each other's programs.
const programs = new Programs(join(tmpdir(), randomUUID())).of(plainRequest({}));

test.skipIf(process.platform === 'win32')('tells only so much of a flood of output', async () => {
  let told = '';
  const { exitCode, output } = await runCommand({
    command: 'yes | head -c 20000000',
    folder: tmpdir(),
    programs,
    signal: new AbortController().signal,
    limitMs: 60_000,
    onOutput: (text) => {
      told += text;
    },
  });
  expect(exitCode).toBe(0);
  // Two ends of 15,000 characters and the note about the gap between them stay below this.
  expect(output.length).toBeLessThan(31_000);
  // What is told along the way has a larger limit of its own, and closes with a note that the rest
  // is missing.
  expect(told.length).toBeLessThan(1_200_000);
  expect(told).toMatch(/not shown\.\n$/);
});

test("a command fails if its output can't be written to disk", async () => {
  const run = runCommand({
    command: 'echo Hello',
    folder: tmpdir(),
    programs,
    signal: new AbortController().signal,
    limitMs: 60_000,
    // An error thrown here has to reject the promise of the run, instead of getting lost in the
    // handling of output.
    onOutput() {
      throw new Error('No space left on device');
    },
  });
  await expect(run).rejects.toThrow('No space left');
});

test('all lines of a command run, and letters of any language arrive whole', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'quelix-grüße-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  // Both characters take three bytes in UTF-8, so the first four bytes end inside the second
  // character. The pause makes the halves arrive as separate pieces, and the decoder must keep the
  // one odd byte until the rest is there.
  const halves = `
    const [start, end] = [Buffer.from('お茶').subarray(0, 4), Buffer.from('お茶').subarray(4)];
    process.stdout.write(start);
    setTimeout(() => process.stdout.write(end), 300);`;
  await writeFile(join(folder, 'halves.cjs'), halves);
  // In Latin-1 the "ä" is a single byte, which isn't valid UTF-8 before an "s". This program also
  // writes to the other stream, so the result has to contain both.
  await writeFile(
    join(folder, 'old.cjs'),
    `process.stderr.write(Buffer.from('Käse\\n', 'latin1'))`,
  );
  const { output, exitCode } = await runCommand({
    command: 'npm --version\n\necho Grüße\nnode halves.cjs\nnode old.cjs',
    folder,
    programs,
    signal: new AbortController().signal,
    limitMs: 60_000,
    onOutput() {},
  });
  expect(output).toMatch(/\d\r?\nGrüße\r?\nお茶Käse\n$/);
  expect(exitCode).toBe(0);
});

test.skipIf(process.platform === 'win32')(
  'all that a command has printed arrives, however busy the backend is when it ends',
  async () => {
    // The synchronous call blocks the event loop, so that events of other programs pile up
    // meanwhile.
    const beBusy = (seconds: number) => execFileSync('sleep', [`${seconds}`]);
    const run = runCommand({
      command: 'echo First; sleep 1; seq 20000',
      ...{ folder: tmpdir(), programs, signal: new AbortController().signal, limitMs: 60_000 },
      // The command ends meanwhile. That is noticed together with the end of the other program.
      onOutput: (text) => text === 'First\n' && beBusy(2),
    });
    // The exit of this short program is handled while output is still waiting, which puts another
    // second of blocking among the events of the command.
    spawn('true').on('exit', () => beBusy(1));
    beBusy(0.5);
    expect((await run).output).toMatch(/^First\n1\n.*\n20000\n$/s);
  },
);

test.skipIf(process.platform === 'win32')(
  'colours are for terminals, not for agents, also if a code arrives in two pieces',
  async () => {
    let told = '';
    // `String.raw` leaves the backslashes to the shell's `printf`. The pause splits a code right
    // after its `[`, so the filter has to hold back that beginning until "1m" follows.
    const { output } = await runCommand({
      command: String.raw`printf '\033[31m2 fai\033['; sleep 0.3; printf '1mled\033[0m \033]8;;http://a\007link\033]8;;\007\n'`,
      ...{ folder: tmpdir(), programs, signal: new AbortController().signal, limitMs: 60_000 },
      onOutput: (text) => {
        told += text;
      },
    });
    expect(output).toBe('2 failed link\n');
    // `onOutput` still gets the codes. Only the returned text is without them.
    expect(told).toContain('\u001b[31m2 fai\u001b[1mled');
  },
);

test.skipIf(process.platform === 'win32')(
  'Git waits for no editor that nobody sees, but uses those that a command names',
  async () => {
    const folder = await mkdtemp(join(tmpdir(), 'quelix-editors-'));
    onTestFinished(() => rm(folder, { recursive: true }));
    // Any use of this editor would outlast the limit of 60 seconds and then fail. It is set in
    // every place where Git looks for one.
    const never = 'sleep 100; false';
    await writeFile(
      join(folder, 'gitconfig'),
      `[user]\nname = Bo\nemail = bo@example.test\n[core]\neditor = ${never}\n[sequence]\neditor = ${never}\n`,
    );
    // The last three entries are a setting passed by variables. It must survive next to whatever
    // the run sets itself, so the author is Ann and not Bo.
    const variables = {
      ...{ GIT_CONFIG_GLOBAL: join(folder, 'gitconfig'), GIT_CONFIG_NOSYSTEM: '1' },
      ...{ GIT_EDITOR: never, GIT_SEQUENCE_EDITOR: never, VISUAL: never, EDITOR: never },
      ...{ GIT_CONFIG_COUNT: '1', GIT_CONFIG_KEY_0: 'user.name', GIT_CONFIG_VALUE_0: 'Ann' },
    };
    const commit = (message: string) => `git commit -q --allow-empty -m ${message}`;
    // As an editor for the list of a rebase, this removes the only commit in it.
    const drop = `sed -i '1s/pick/drop/'`;
    const { output } = await runCommand({
      command: `
        git init -q; ${commit('1')}; ${commit('2')}; git commit -q --allow-empty --amend; git rebase -q -i HEAD~1
        GIT_EDITOR="sed -i '1s/2/two/'" git commit -q --allow-empty --amend; git log --format='%an %s'
        for name in core.editor sequence.editor; do
          ${commit('3')}; git -c $name="${drop}" rebase -q -i HEAD~1
        done
        for name in GIT_EDITOR GIT_SEQUENCE_EDITOR EDITOR; do
          ${commit('3')}; env $name="${drop}" git rebase -q -i HEAD~1
        done
        git log --format=%s`,
      ...{ folder, variables, programs, signal: new AbortController().signal, limitMs: 60_000 },
      onOutput() {},
    });
    // The first two lines show that the amended message was edited and the author kept.
    // Afterwards, commit 3 is made and dropped five times, once for each way to name an editor, so
    // a single ignored editor would leave a "3" here.
    expect(output).toBe('Ann two\nAnn 1\ntwo\n1\n');
  },
);
