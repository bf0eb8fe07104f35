import { expect, test } from 'vitest';
import { mayRun } from './may-run.ts';

test.each([
  ['sh build.sh', 'build.sh', true],
  // It may load any other.
  ['npm test', 'src/tea.js', true],
  ['make', 'CMakeLists.txt', true],
  ['npm test', 'docs/tea.md', false],
  ['npm test', 'docs/Tea.PDF', false],
  ['sh "No"tes.txt', 'notes.txt', true],
  ['for file in *.txt; do sh $file; done', 'notes.txt', true],
  ['date; ls -la | grep tea && node --version', 'tea.js', false],
  [
    'mkdir -p old 2>/dev/null && cd a && mv tea.js old/ 2>&1; cp a.js b.js; rm c.js',
    'tea.js',
    false,
  ],
  ['cat tea.txt | sh', 'tea.txt', true],
  ['echo $(./tea)', 'tea', true],
  // Windows finds it first.
  ['whoami', 'whoami.bat', true],
])('%s may run %s: %s', (command, path, expected) => {
  expect(mayRun(command, `/tea/${path}`)).toBe(expected);
});
