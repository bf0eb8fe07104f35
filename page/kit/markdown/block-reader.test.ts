/*
 * Checks that a text read as it grows gives the same HTML as one parsed whole, that finished
 * blocks remain the same objects, and that long, awkward texts don't take too long. The parser is
 * shared, but readers are created where they are needed, because each remembers its last text and
 * blocks.
 */
import fc from 'fast-check';
import { expect, test } from 'vitest';
import { KNOWN_INPUTS } from '#page/testing/known-inputs.ts';
import { createBlockReader } from './block-reader.ts';
import { createMarkdownParser } from './parser.ts';

const parser = createMarkdownParser('conversation', { code: 'Code', copy: 'Copy', expand: 'More' });
const htmlOf = (blocks: readonly { html: string }[]) => blocks.map(({ html }) => html).join('');

/** What changes the meaning of the text before or after it. */
const pieces = [
  ...[
    'word',
    'a ',
    ' ',
    '  ',
    '    ',
    '\t',
    '\n',
    '\n\n',
    '\r\n',
    '\\',
    '**',
    '*',
    '_',
    '`',
    '<b>',
  ],
  ...[
    '- ',
    '* ',
    '1. ',
    '2) ',
    '- -',
    '---',
    '#',
    '## x',
    '> ',
    '=',
    '- [ ] ',
    '|',
    '|a|b|\n|-|-|\n',
  ],
  ...['```', '```js\n', '~~~', '[a]', '[a]: /u', '[b][a]', '![i][a]', '<!--', '-->'],
  ...['<div>', '</div>', '<details>\n', '</details>', '<pre>', '</pre>', '<script>', '</script>'],
];

test('a text read piece by piece is read like a whole one', () => {
  fc.assert(
    fc.property(fc.array(fc.constantFrom(...pieces), { maxLength: 30 }), (parts) => {
      const read = createBlockReader(parser);
      let text = '';
      for (const part of parts) {
        text += part;
        // Compared after each piece, since a later one can change what the end of the text means.
        expect(htmlOf(read(text))).toBe(parser.parse(text));
      }
    }),
    { ...KNOWN_INPUTS, numRuns: 3000 },
  );
});

test('finished blocks stay as they are, unless a name that they mention gets a meaning', () => {
  const read = createBlockReader(parser);
  const text = 'one\n\ntwo [x]\n\nthree\n\nfour\n\nfive';
  const before = read(text);
  const after = read(`${text} and more`);
  // The last two blocks are parsed again. "four" comes out equal, so its old object is reused,
  // while "five" has grown.
  expect(after.map((block, index) => block === before[index])).toEqual([
    true,
    true,
    true,
    true,
    false,
  ]);
  // Only the second block mentions the new name, so it is rendered again although it was finished.
  const linked = read(`${text}\n\n[x]: https://example.com`);
  expect(linked[0]).toBe(before[0]);
  expect(linked[1]?.html).toContain('<a href="https://example.com">');
});

test.each(['*a_', '<ol\n', '[\\['])(
  'a long text of %j is read in seconds',
  (piece) => {
    // About 60,000 characters, whatever the length of the piece.
    const text = `a ${piece.repeat(60_000 / piece.length)}\n\nb\n\nc\n\nd`;
    const read = createBlockReader(parser);
    read(text);
    // A new definition makes the reader search finished blocks for its name, so that search is
    // timed too.
    expect(read(`${text}\n\n[a]: /u`).length).toBeGreaterThan(3);
  },
  30_000,
);

test('a paragraph with thousands of emphasis marks is shown as it is', () => {
  expect(parser.parse('*a* '.repeat(1001))).not.toContain('<em>');
  // The long paragraph doesn't cost the next one its emphasis.
  expect(parser.parse(`${'*a* '.repeat(1001)}\n\n*b*`)).toContain('<em>b</em>');
});
