/*
 * Checks how Git command lines are classified: the first table lists commands with the kind they
 * must get, the second those that must give null. Commands are written without "git" and split at
 * each space, so no argument here can contain one.
 */
import { expect, test } from 'vitest';
import { kindOf } from './allowed-commands.ts';

// The same command can have several kinds, depending on its arguments: `branch -a` only reads,
// while `branch topic` has a name, which the reading form doesn't take, and so counts as a change.
test.each([
  ['status --short', 'read'],
  ['log --oneline -n 5 main..feature', 'read'],
  ['log --since=yesterday -- notes/a.md', 'read'],
  ['show HEAD~1:notes/a.md', 'read'],
  ['branch -a', 'read'],
  ['branch topic', 'change'],
  ['commit -am Draft', 'change'],
  ['restore --staged .', 'change'],
  ['switch -c topic main', 'change'],
  ['push', 'publish'],
  ['push origin main:release/1.0', 'publish'],
])('"%s" is a command to %s', (command, kind) => {
  expect(kindOf(command.split(' '))).toBe(kind);
});

// Grouped by what the command would do. Abbreviated options such as `--rec` and `--outp` are
// included because Git accepts them as well.
test.each([
  // Starts another program
  'difftool',
  'diff --ext-diff',
  'log -p --textconv',
  'commit -e',
  'rebase --exec evil',
  'bisect run evil',
  'submodule foreach evil',
  'fetch --upload-pack=evil origin',
  'push --receive-pack=evil origin',
  'push --rec=evil origin',
  'fetch ext::evil',
  'merge -s evil topic',
  'evil-alias',
  // Changes settings, for this command too
  '-c core.pager=evil log',
  '-C .. status',
  '--exec-path=. status',
  'config core.editor evil',
  'remote add origin https://evil.test',
  // Leaves the folder
  'diff --output=../x',
  'log --outp=../x',
  'log -n --output=/x',
  'diff /etc/passwd a',
  'diff --no-index a b',
  'show HEAD:../secret',
  'add -- ../secret',
  'add C:\\secret',
  'archive -o /x HEAD',
  'worktree add ../x',
  'clone https://evil.test',
  'push ../other main',
  'push https://evil.test/x main',
  // Discards versions, here or on the remote
  'reset --hard HEAD~1',
  'clean -fd',
  'branch -D topic',
  'commit --amend -m x',
  'gc --prune=now',
  'update-ref -d refs/heads/main',
  'push --force origin main',
  'push -f',
  'push origin +main',
  'push origin :main',
  'push --delete origin main',
  'push --mirror',
])('"%s" is refused', (command) => {
  expect(kindOf(command.split(' '))).toBeNull();
});
