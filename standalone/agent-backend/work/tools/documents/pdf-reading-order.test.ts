/*
 * Checks that `layOut` puts words written out of order into reading order, for scripts read from
 * the left and from the right.
 */
import { expect, test } from 'vitest';
import { layOut } from './pdf-layout.ts';

/** Places words on a line, in the order in which a program writes them. Each letter is 5 wide. */
const write = (...words: [x: number, text: string][]) =>
  words.map(([x, text]) => ({
    text,
    x,
    y: 50,
    width: text.length * 5,
    height: 10,
    endsLine: false,
    isRtl: /[֐-ۿ]/.test(text),
  }));

// Gaps stay below 9, the column gap at height 10, so each case is one cell: IBAN ends at 20 and
// NL50 starts at 21.
test.each([
  ['a value before its label', write([21, 'NL50'], [0, 'IBAN']), 'IBAN NL50'],
  [
    'Hebrew in its order',
    write([60, 'חשבונית'], [55, ' '], [35, '2024'], [30, ' '], [20, 'מס']),
    'חשבונית 2024 מס',
  ],
  [
    'Hebrew from the left',
    write([0, '.'], [5, '('], [10, 'Tea'], [28, 'Ltd'], [43, ')'], [51, 'חברת'], [74, 'לכבוד']),
    'לכבוד חברת (Tea Ltd).',
  ],
  ['a number after an Arabic word', write([50, 'رقم'], [27, '4471']), 'رقم 4471'],
  ['an Arabic word in parts', write([0, 'رة'], [10, 'فاتو']), 'فاتورة'],
])('%s reads as a person does', (_, pieces, text) => {
  expect(layOut(pieces).text).toBe(text);
});
