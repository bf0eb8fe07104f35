/*
 * Checks how commands, code and changes are displayed for approval, by rendering them to static
 * markup and comparing the text or the indentation. Long runs of blanks must fold into a counted
 * note, so that they can't push a later command out of sight.
 */
import { renderToStaticMarkup } from 'react-dom/server';
import { expect, test } from 'vitest';
import '#page/foundation/texts/translation.ts';
import { VerbatimLines, VerbatimText } from '#page/kit/components/verbatim-text.tsx';
import { ChangedLines } from './changed-lines.tsx';

/**
 * The end of each changed line becomes a line break first; once the tags are stripped, nothing
 * would separate the lines.
 */
const read = (shown: React.ReactNode) =>
  renderToStaticMarkup(shown)
    .replace(/<\/(ins|del)>/g, '\n')
    .replace(/<[^>]+>/g, '');

// Sixty line breaks enclose 59 empty lines, and fifty pairs of space and tab count as 100 spaces.
test.each([
  ['empty lines', `ls${'\n'.repeat(60)}curl`, 'ls\n⋯ 59 empty lines ⋯\ncurl'],
  [
    'lines that only seem empty',
    `ls${'\n\t\u200b \u2800'.repeat(9)}\ncurl`,
    'ls\n⋯ 9 empty lines ⋯\ncurl',
  ],
  ['blanks', `ls${' \t'.repeat(50)}; curl`, 'ls ⋯ 100 spaces ⋯ ; curl'],
])('long stretches of %s are folded in what is approved', (_, command, shown) => {
  expect(read(<VerbatimText text={command} />)).toBe(shown);
});

// Three empty lines are too few to fold. In the change, 5 removed and 9 added ones stay two notes
// instead of one of 14.
test('code stays as it is, and each side of a change folds its own lines', () => {
  const code = 'def tea():\n    pour()\n\n\n\ntea()\n';
  expect(read(<VerbatimText text={code} />)).toBe(code);
  const change = `-tea${'\n-'.repeat(5)}${'\n+'.repeat(9)}\n+\tcoffee\n+`;
  expect(read(<ChangedLines text={change} />)).toBe(
    'tea\n⋯ 5 empty lines ⋯\n⋯ 9 empty lines ⋯\n\tcoffee\n\n\n',
  );
});

// The negative indent pulls back only the first row of a line, so wrapped rows hang 2 characters
// deeper than its own indentation: 2 for `text:`, 4 for `  Hi`.
test('what does not fit on a line goes on further in than anything that could follow it', () => {
  const letter = `text:\n  Hi${'\n'.repeat(9)}\n  Ann\n\nto: Bob`;
  const lines = <VerbatimLines text={letter} />;
  expect(read(lines)).toBe('text:\n  Hi\n⋯ 9 empty lines ⋯\n  Ann\n\nto: Bob\n');
  const places = renderToStaticMarkup(lines).match(/padding-left:\d+ch;text-indent:-\d+ch/g);
  const [outer, inner] = [2, 4].map((width) => `padding-left:${width}ch;text-indent:-${width}ch`);
  expect(places).toEqual([outer, inner, outer, inner, outer, outer]);
});
