/*
 * Checks the counts at the edges: missing last breaks, CRLF against LF, empty files and the limit
 * on edits.
 */
import { expect, test } from 'vitest';
import { countLineChanges } from './line-counts.ts';

/**
 * A mark makes every line differ, so two texts of 40,000 lines are 80,000 edits apart, far beyond
 * the limit of 5000.
 */
const numbered = (count: number, mark = '') =>
  Array.from({ length: count }, (_, index) => `${index}${mark}\n`).join('');

// An edited line is one removal and one addition: distance 2 and growth 0 give 1 and 1.
test.each([
  ['the same but for the last line break', 'a\nb\n', 'a\nb', { added: 0, removed: 0 }],
  ['a new file', '', 'a\nb\n', { added: 2, removed: 0 }],
  ['a deleted file', 'a\nb\n', '', { added: 0, removed: 2 }],
  ['one line in the middle', 'a\nb\nc\n', 'a\nB\nc\n', { added: 1, removed: 1 }],
  ['moved lines', 'a\nb\nc\nd\n', 'c\na\nb\nd\n', { added: 1, removed: 1 }],
  ['other line endings', 'a\r\nb\r\nc\r\n', 'a\nb\nc\n', { added: 3, removed: 3 }],
  ['a line added to Windows lines', 'a\r\n', 'a\r\nb\r\n', { added: 1, removed: 0 }],
  ['Windows lines but for the last break', 'a\r\nb\r\n', 'a\r\nb', { added: 0, removed: 0 }],
  ['as many changes as are counted', '', numbered(5000), { added: 5000, removed: 0 }],
  ['one more', '', numbered(5001), null],
  ['too many in long files', numbered(40_000), numbered(40_000, '!'), null],
])('counts the changed lines of %s', (_, before, after, counts) => {
  expect(countLineChanges(before, after)).toEqual(counts);
});
