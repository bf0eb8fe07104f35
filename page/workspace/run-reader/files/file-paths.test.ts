/*
 * Checks which paths are accepted, with forward slashes, and which give null, such as
 * "%2e%2e/100%/tea.md", where a malformed escape mustn't hide the encoded dots.
 */
import { expect, test } from 'vitest';
import { normalizeRelativePath } from './file-paths.ts';

test.each([
  ['./tea\\green.md', 'tea/green.md'],
  ['Note: tea.md', 'Note: tea.md'],
  ['100% sure.md', '100% sure.md'],
  ['../tea.md', null],
  ['%2e%2e/100%/tea.md', null],
  ['a%2Fb', null],
  ['/tea.md', null],
  ['C:\\tea.md', null],
  ['https://tea.test/a.md', null],
  [' ', null],
])('%j is %j in its folder', (given, path) => {
  expect(normalizeRelativePath(given)).toBe(path);
});
