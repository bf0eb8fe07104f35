/*
 * Checks the text helpers on tables of inputs, mostly edge cases in which a text must stay
 * unchanged or become empty.
 */
import { expect, test } from 'vitest';
import { safeSubagentLabel, sanitizeRelativePath, stripTaskTags } from './text.ts';

// In the third row the first closing tag isn't at the end of the text, so nothing is taken off.
test.each([
  [' <task id="1">Write</task> ', 'Write'],
  ['<TASKS>\n<task>One</task>\n <task a="b">Two</task></TASKS>', 'One\n\nTwo'],
  ['<task>One</task><task>Two</task>', '<task>One</task><task>Two</task>'],
  [' plain ', ' plain '],
])('the tags of %o are taken off', (text, expected) => {
  expect(stripTaskTags(text)).toBe(expected);
});

// Removing "./" from ".//etc/passwd" leaves an absolute path, so the prefix has to go before the
// check.
test.each([
  ['././out\\a.md', 'out/a.md'],
  ['./', ''],
  ['/etc/passwd', ''],
  ['.//etc/passwd', ''],
  ['~/a', ''],
  ['c:\\a', ''],
  ['file:///a', ''],
  ['a/../../b', ''],
])('the path %o stays in its folder as %o', (path, expected) => {
  expect(sanitizeRelativePath(path)).toBe(expected);
});

test('only a short plain name is shown of a subagent', () => {
  expect(safeSubagentLabel(' Code  reviewer-2 ')).toBe('Code reviewer-2');
  expect(safeSubagentLabel('a'.repeat(49))).toBe('');
});
