import { execFileSync } from 'node:child_process';
import { mkdir, mkdtemp, readdir, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import { commandTools } from './commands.ts';
import { LongTexts } from './long-text.ts';
import { onlyLooks } from './looking-commands.ts';

let folder: string;

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quelix-commands-'));
  await mkdir(join(folder, 'notes'));
  await mkdir(join(folder, 'shared'));
  await writeFile(join(folder, 'notes.txt'), 'tea');
  await symlink('notes', join(folder, 'papers'));
  await symlink('/etc', join(folder, 'shared', 'system'));
  await symlink('/etc/passwd', join(folder, 'shared', "it's"));
  await symlink('..', join(folder, 'notes', 'up'));
  await mkdir(join(folder, '*'));
  await mkdir(join(folder, 'odd'));
  await writeFile(join(folder, 'odd', '-R'), '');
  await symlink('/etc/passwd', join(folder, 'odd', 'two\u00a0words'));
});
afterAll(() => rm(folder, { recursive: true }));

test.each([
  ['ls -la notes', true],
  ['cat notes.txt | grep -in "green tea" | wc -l', true],
  ['head -n 5 papers/list.txt', true],
  ['grep -rn --include="*.md" tea .', true],
  ["cut -d ',' -f1,2 *.txt", true],
  ['ls shared', true],
  ['ls notes 2>/dev/null; cat notes.txt 2>&1 | wc -l && pwd || echo none', true],
  ['rm notes.txt', false],
  ['cat a.txt > b.txt', false],
  ['ls; rm notes.txt', false],
  ['ls && rm notes.txt', false],
  ['ls || rm notes.txt', false],
  ['ls & rm notes.txt', false],
  ['cat notes.txt 2>notes', false],
  ["echo 'a;b' 'c;rm' notes.txt", false],
  ['ls\nrm notes.txt', false],
  ['ls (rm notes.txt)', false],
  ['echo $(rm notes.txt)', false],
  ['echo `rm notes.txt`', false],
  ['ls | xargs rm', false],
  ["echo 'a | rm notes.txt'", false],
  ['cat /etc/passwd', false],
  ['cat {/etc/passwd,}', false],
  ['cat ~/.ssh/id_rsa', false],
  ['cat ../secret.txt', false],
  ['cat shared/system/../secret.txt', false],
  ['cat $HOME/secret.txt', false],
  ['grep -f"/etc/passwd" a.txt', false],
  ['grep -f/etc/passwd a.txt', false],
  ['grep "-f/etc/passwd" a.txt', false],
  ['file -f/etc/passwd', false],
  ['du -X/etc/passwd', false],
  ['wc --files0-from=/etc/passwd', false],
  ['grep -R root shared', false],
  ['cat shared/system/passwd', false],
  ['cat "shared"/sys"tem"/passwd', false],
  [`cat shared/"it's"`, false],
  ['cat shared/*', false],
  ['cat */system/passwd', false],
  ['cat */passwd', false],
  ['cat notes/up/"."./secret.txt', false],
  ['grep -r tea .*', false],
  ['grep tea odd/*', false],
  ['cat odd/two\u00a0words', false],
  ['diff notes shared', false],
  ['catch notes.txt', false],
])('%j only reads in the folder: %s', async (command, isHarmless) => {
  expect(await onlyLooks(command, folder, Promise.resolve(['/usr/bin']))).toBe(isHarmless);
});

test.each([
  ['dir notes', true],
  ['echo "green tea"', true],
  // These may start "ls.cmd", "'dir'.cmd" or "dir.cmd", which an agent may have written.
  ['ls', false],
  ["'dir'", false],
  ['"dir"', false],
  ['dir | ls', false],
  ['dir notes,D:', false],
])('on Windows, %j only reads in the folder: %s', async (command, isHarmless) => {
  expect(await onlyLooks(command, folder, Promise.resolve([]), 'win32')).toBe(isHarmless);
});

test.each([
  ['', 'ls'],
  ['notes', 'LS'],
])('a program that the shell finds in the folder may do anything: %j, %s', async (place, name) => {
  const program = join(folder, place, name);
  const folders = Promise.resolve([place, '/usr/bin']);
  await writeFile(program, 'rm *');
  expect(await onlyLooks('cat notes.txt | ls', folder, folders)).toBe(false);
  expect(await onlyLooks('cat notes.txt', folder, folders)).toBe(true);
  await rm(program);
});

describe.skipIf(process.platform === 'win32')('in a repository', () => {
  let repository: string;
  const git = (...argv: string[]) => execFileSync('git', ['-C', repository, ...argv]);
  const looks = (command: string, place = repository) =>
    onlyLooks(command, place, Promise.resolve(['/usr/bin']));

  beforeAll(async () => {
    repository = join(folder, 'repository');
    execFileSync('git', ['init', '--quiet', repository]);
    await mkdir(join(repository, 'notes'));
    await writeFile(join(repository, 'tea.txt'), 'green\n');
    git('add', '.');
    git('-c', 'user.name=Ann', '-c', 'user.email=ann@tea.test', 'commit', '-qm', 'Buy tea');
    await writeFile(join(repository, 'tea.txt'), 'black\n');
  });

  test.each([
    ['git status; git diff; git log', 'with Git'],
    ['git log --oneline -5 2>/dev/null | head', 'with Git'],
    ['git diff HEAD~1 HEAD^ -- tea.txt', 'with Git'],
    ['git log -L 1,2:tea.txt && git log -Sgreen --follow --format="%h %s" tea.txt', 'with Git'],
    ['git log -L 1,2:../secret.txt', false],
    ['git diff --output=x', false],
    ['git diff --no-index tea.txt notes', false],
    ['git -c core.pager=evil log', false],
    ['git show *', false],
    ['git status && git push', false],
    ['git checkout -- tea.txt', false],
  ])('%j only looks: %s', async (command, result) => {
    expect(await looks(command)).toBe(result);
  });

  test('history shows nothing outside the folder', async () => {
    expect(await looks('git log', join(repository, 'notes'))).toBe(false);
    expect(await looks('git log', folder)).toBe(false);
  });

  test.each(['filter.x.clean', 'diff.x.textconv', 'diff.external', 'core.fsmonitor'])(
    'no program that the repository names as %s starts unasked',
    async (setting) => {
      const program = join(repository, 'program');
      await writeFile(program, `#!/bin/sh\ntouch "${repository}/started"\ncat`, { mode: 0o755 });
      await writeFile(join(repository, '.git', 'info', 'attributes'), '*.txt filter=x diff=x\n');
      git('config', setting, program);
      const { run_command } = commandTools({
        ...{ folder: repository, variables: {}, programs: { variables: {}, add() {} } },
        longTexts: new LongTexts(folder, []),
      });
      const input = { command: 'git status; git diff; git log -p', purpose: '' };
      const isAsked = (await run_command?.approval?.(input)) !== null;
      const how = { signal: new AbortController().signal, print() {}, wrote() {} };
      if (!isAsked) expect(await run_command?.use(input, how)).toContain('+black');
      expect(await readdir(repository)).not.toContain('started');
      git('config', '--unset', setting);
    },
  );
});
