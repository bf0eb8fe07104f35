import { mkdir, mkdtemp, readFile, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { commandTools, onlyLooks } from './commands.ts';
import { LongTexts } from './long-text.ts';

test.skipIf(process.platform === 'win32')(
  "commands are bash's, and find the programs that the user's terminal finds",
  async () => {
    const folder = await mkdtemp(join(tmpdir(), 'quelix-commands-'));
    // The mode makes the script executable. Without it, no shell could start it by its name.
    const program = (name: string, script: string) =>
      writeFile(join(folder, name), `#!/bin/sh\n${script}\n`, { mode: 0o755 });
    try {
      await program('brew-tea', 'echo Tea for $GUEST');
      // It greets the user, and leaves a program in the background.
      await program(
        'login-shell',
        `echo Welcome; sleep 60 & PATH="${folder}:/usr/bin:/bin"; export PATH; eval "$2"; sleep 60`,
      );
      // This has to come before `commandTools`, which begins to read the user's variables as soon
      // as it is called.
      vi.stubEnv('SHELL', join(folder, 'login-shell'));
      const { run_command } = commandTools({
        folder,
        variables: {},
        programs: { variables: {}, add() {} },
        longTexts: new LongTexts(folder, ['secret']),
      });
      await writeFile(join(folder, 'guest'), 'export GUEST=Ann');
      // `[[ … == A* ]]` needs bash, and `brew-tea` is only found through the PATH that the login
      // shell sets. GUEST is exported because `brew-tea` runs as a process of its own.
      const command = 'source ./guest && [[ $GUEST == A* ]] && brew-tea';
      const how = { signal: new AbortController().signal, print() {}, wrote() {} };
      expect(await run_command?.use({ command }, how)).toBe('Tea for Ann\n\nExit code: 0');

      // The folder itself is in the PATH here, but none of its files is called "ls".
      expect(await run_command?.approval?.({ command: 'ls' })).toBeNull();
      const save = { command: 'ls > x', purpose: 'Saves\na list' };
      expect(await run_command?.approval?.(save)).toMatchObject({ purpose: 'Saves a list' });

      // Each `seq` prints 43,893 characters, so the words between them fall into the part that the
      // shortened result leaves out.
      const long = 'seq 9000; echo the secret recipe; seq 9000';
      const result = String(await run_command?.use({ command: long }, how));
      expect(result).not.toContain('recipe');
      // Otherwise nobody would notice that an agent goes round in circles.
      expect(await run_command?.use({ command: long }, how)).toBe(result);
      // The dot doesn't match line breaks, so the path ends before the exit code.
      const [, path = ''] = /All of the output is in (.*)/.exec(result) ?? [];
      expect(await readFile(path, 'utf8')).toMatch(
        /^1\n[\s\S]*\nthe ••• recipe\n1\n[\s\S]*\n9000\n$/,
      );
    } finally {
      vi.unstubAllEnvs();
      await rm(folder, { recursive: true });
    }
  },
);

let folder: string;

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quelix-commands-'));
  await mkdir(join(folder, 'notes'));
  await mkdir(join(folder, 'shared'));
  await writeFile(join(folder, 'notes.txt'), 'tea');
  await symlink('notes', join(folder, 'papers'));
  await symlink('/etc', join(folder, 'shared', 'system'));
  await symlink('/etc/passwd', join(folder, 'shared', "it's"));
  // Leads back to the folder itself, so `notes/up/..` is the folder's parent for the system,
  // though it reads like `notes`.
  await symlink('..', join(folder, 'notes', 'up'));
  await mkdir(join(folder, '*'));
  await mkdir(join(folder, 'odd'));
  await writeFile(join(folder, 'odd', '-R'), '');
  // `\s` matches a no-break space, but shells don't split words there. Split, `odd/two` and
  // `words` would both seem to be inside.
  await symlink('/etc/passwd', join(folder, 'odd', 'two\u00a0words'));
});
afterAll(() => rm(folder, { recursive: true }));

// Files needn't exist to pass, as `papers/list.txt` shows. The pipe within quotes is refused
// because the command is split at every "|", which leaves `echo 'a ` with an open quote.
test.each([
  ['ls -la notes', true],
  ['cat notes.txt | grep -in "green tea" | wc -l', true],
  ['head -n 5 papers/list.txt', true],
  ['grep -rn --include="*.md" tea .', true],
  ["cut -d ',' -f1,2 *.txt", true],
  ['ls shared', true],
  ['rm notes.txt', false],
  ['cat a.txt > b.txt', false],
  ['ls; rm notes.txt', false],
  ['ls && rm notes.txt', false],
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
  // `/usr/bin` is outside the folder, so only the words of the command decide here.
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

// An empty entry in the PATH stands for the folder itself. "LS" counts as "ls" because names are
// compared in lower case.
test.each([
  ['', 'ls'],
  ['notes', 'LS'],
])('a program that the shell finds in the folder may do anything: %j, %s', async (place, name) => {
  const program = join(folder, place, name);
  const folders = Promise.resolve([place, '/usr/bin']);
  await writeFile(program, 'rm *');
  expect(await onlyLooks('cat notes.txt | ls', folder, folders)).toBe(false);
  // The planted file is still there, but this command doesn't name it.
  expect(await onlyLooks('cat notes.txt', folder, folders)).toBe(true);
  await rm(program);
});
