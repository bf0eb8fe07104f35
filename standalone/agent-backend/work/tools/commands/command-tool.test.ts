/*
 * Runs the `run_command` tool with a real shell in a temporary folder, and checks both what it
 * answers and what it asks for beforehand. A script stands in for the user's login shell, so the
 * search path of the commands comes from there. The steps build on each other: the repository, its
 * settings and the link that earlier commands leave in the folder are what later questions about
 * approval have to report.
 */
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { Programs } from '../../../running-programs.ts';
import { plainRequest } from '../../../trial-tasks/plain-request.ts';
import { LongTexts } from '../long-results.ts';
import { commandTools } from './command-tool.ts';

test.skipIf(process.platform === 'win32')(
  "commands are bash's, and find the programs that the user's terminal finds",
  async () => {
    const folder = await mkdtemp(join(tmpdir(), 'quelix-commands-'));
    const program = (name: string, script: string) =>
      writeFile(join(folder, name), `#!/bin/sh\n${script}\n`, { mode: 0o755 });
    try {
      await program('brew-tea', 'echo Tea for $GUEST');
      // It greets the user, and leaves a program in the background.
      await program(
        'login-shell',
        `echo Welcome; sleep 60 & PATH="${folder}:/usr/bin:/bin"; export PATH; eval "$2"; sleep 60`,
      );
      // This has to come before `commandTools`, which asks for the user's variables as soon as it
      // is called.
      vi.stubEnv('SHELL', join(folder, 'login-shell'));
      const { run_command } = commandTools({
        folder,
        variables: {},
        programs: new Programs(folder).of(plainRequest({})),
        longTexts: new LongTexts(folder, ['secret']),
      });
      await writeFile(join(folder, 'guest'), 'export GUEST=Ann');
      // `source` and `[[` need bash, and `brew-tea` is found only if the PATH exported by the
      // login shell has arrived.
      const command = 'source ./guest && [[ $GUEST == A* ]] && brew-tea';
      const how = { signal: new AbortController().signal, print() {}, wrote() {} };
      expect(await run_command?.use({ command }, how)).toBe('Tea for Ann\n\nExit code: 0');

      expect(await run_command?.approval?.({ command: 'ls' })).toBeNull();
      // The redirection writes a file, so a question is due, and the line break in the purpose
      // becomes a space.
      const save = { command: 'ls > x', purpose: 'Saves\na list' };
      expect(await run_command?.approval?.(save)).toMatchObject({ purpose: 'Saves a list' });
      // `git stash push` is local although it contains "push", while a push inside `$(…)` or `sh
      // -c` still counts. A backslash before a line break mustn't separate `git` from its
      // subcommand.
      for (const [command, reachesRemote] of [
        ['git \\\n push', true],
        ['git -C tea remote update', true],
        ['git submodule update', true],
        ['git stash push', false],
        ['git add . && git commit -m "Tell how to push"', false],
        ['git commit -m "$(git push)"', true],
        ["git commit -m a; sh -c 'git \\\n push'", true],
      ] as const) {
        expect(await run_command?.approval?.({ command, purpose: '' })).toMatchObject({
          reachesRemote,
        });
      }

      const set =
        'git init -q && git config core.fsmonitor "touch x" && git config user.name "Ann B"';
      await run_command?.use({ command: set }, how);
      const status = await run_command?.approval?.({ command: 'git commit', purpose: '' });
      // Only the setting that names a program is told, not `user.name`.
      expect(await status?.about?.()).toBe("Git's settings here:\ncore.fsmonitor=touch x");
      await run_command?.use({ command: 'ln -s /etc/passwd tea.txt' }, how);
      const read = await run_command?.approval?.({ command: 'cat tea.txt', purpose: '' });
      expect(await read?.about?.()).toMatch(/tea\.txt -> \S*\/passwd$/);

      // Each `seq 9000` prints 43,893 characters, more than the 15,000 shown of either end, so the
      // line between them appears only in the saved file, with the secret masked.
      const long = 'seq 9000; echo the secret recipe; seq 9000';
      const result = String(await run_command?.use({ command: long }, how));
      expect(result).not.toContain('recipe');
      // Otherwise nobody would notice that an agent goes round in circles.
      expect(await run_command?.use({ command: long }, how)).toBe(result);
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
