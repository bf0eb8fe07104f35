/*
 * Checks the text that is sent to the agents for a list of comments, and which lines an editor
 * selection stands for.
 */
import { expect, test } from 'vitest';
import type { ReviewComment } from '#page/foundation/tabs/preview-tabs.ts';
import { formatReviewCommentsPrompt } from './comments.ts';
import { selectedLines } from './selected-lines.ts';

test('asks the agents in one text, in which quoted code stays code', () => {
  const about = { fileId: 'f', path: 'docs/guide.md', createdAt: 1 };
  const comments: ReviewComment[] = [
    {
      ...about,
      id: '1',
      body: 'Shorter',
      selection: { side: 'modified', startLine: 3, endLine: 5, text: '  a `````b\nc\n' },
    },
    { ...about, id: '2', body: 'Why?', selection: null },
  ];
  // The longest run of backticks in the code is five, so the fence has six. The code is trimmed,
  // which takes away its two leading spaces and the last line break.
  expect(formatReviewCommentsPrompt(comments)).toBe(
    [
      'Please address the following code review comments. Preserve unrelated changes and verify the affected behavior after editing.',
      '',
      '1. **docs/guide.md:3-5 (modified)**',
      '',
      '   Shorter',
      '',
      'Reference code:',
      '``````',
      'a `````b',
      'c',
      '``````',
      '2. **docs/guide.md**',
      '',
      '   Why?',
    ].join('\n'),
  );
});

test.each([
  ['a cursor', [4, 4, 7], [4, 4]],
  ['several lines', [4, 9, 2], [4, 9]],
  ['lines up to the start of the next one', [2, 5, 1], [2, 4]],
])('comments on the whole lines of %s', (_, [start = 0, end = 0, column = 0], expected) => {
  const range = { startLineNumber: start, startColumn: 1, endLineNumber: end, endColumn: column };
  expect(Object.values(selectedLines(range))).toEqual(expected);
});
