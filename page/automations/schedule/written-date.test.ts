/*
 * Checks reading and writing of dates in several languages, including what `writeDate` gives back
 * to `readDate`. The language is state shared through `i18n`, so each test sets its own first and
 * the end restores "en-US".
 */
import { afterAll, expect, test } from 'vitest';
import { i18n } from '#page/foundation/texts/translation.ts';
import { readDate, writeDate } from './written-date.ts';

afterAll(() => i18n.changeLanguage('en-US'));

test.each([
  ['en-US', '3/4/2026', '03/04/2026'],
  ['de', '4.3.26', '04.03.2026'],
  ['fr', '04 03 2026', '04/03/2026'],
  ['ja', '2026/3/4', '2026/03/04'],
  ['ko', '2026. 3. 4.', '2026. 03. 04.'],
  ['ja', '２０２６年３月４日', '2026/03/04'],
  ['ar', '4/3/2026', '04\u200f/03\u200f/2026'],
  ['ar', '٤/٣/٢٠٢٦', '04\u200f/03\u200f/2026'],
])('in %s, "%s" is 4 March and is written "%s"', async (language, typed, written) => {
  await i18n.changeLanguage(language);
  expect(readDate(typed)).toBe('2026-03-04');
  expect(writeDate('2026-03-04')).toBe(written);
  expect(readDate(written)).toBe('2026-03-04');
  expect(readDate('2026-03-04')).toBe('2026-03-04');
});

// "4.3." fails for having two numbers, "31.2.2026" only because `isDay` knows that February has no
// such day.
test.each(['', '4.3.', 'tomorrow', '31.2.2026', '1.13.2026', '1.2.3.2026'])(
  '"%s" is no date',
  async (text) => {
    await i18n.changeLanguage('de');
    expect(readDate(text)).toBe('');
  },
);
