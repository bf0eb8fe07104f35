/*
 * Checks moving a date by months and laying out a month in weeks. The layout depends on a language
 * that all tests share, so it is set back at the end.
 */
import { afterAll, expect, test } from 'vitest';
import { i18n } from '#page/foundation/texts/translation.ts';
import { shiftMonth, weeksOf } from './month.ts';

afterAll(() => i18n.changeLanguage('en-US'));

test.each([
  ['2026-01-31', 1, '2026-02-28'],
  ['2028-01-31', 1, '2028-02-29'],
  ['2026-12-15', 1, '2027-01-15'],
  ['2026-03-31', -1, '2026-02-28'],
  ['2026-01-01', -1, '2025-12-01'],
])('%s moved by %i month is %s', (date, months, expected) => {
  expect(shiftMonth(date, months)).toBe(expected);
});

// December 1, 2026 is a Tuesday. Its row begins with the Sunday, Monday or Saturday before it,
// depending on the language.
test.each([
  ['en-US', '2026-12-25', '2026-11-29', 5],
  ['de', '2026-12-25', '2026-11-30', 5],
  ['ar', '2026-12-25', '2026-11-28', 5],
  ['de', '2027-02-01', '2027-02-01', 4],
  ['de', '2026-08-31', '2026-07-27', 6],
])('in %s the month of %s begins with the row of %s and has %i', async (language, ...month) => {
  const [date, first, count] = month;
  await i18n.changeLanguage(language);
  const weeks = weeksOf(date);
  expect(weeks[0]?.[0]).toBe(first);
  expect(weeks).toHaveLength(count);
  // A day that came twice would make the set smaller.
  expect(new Set(weeks.flat()).size).toBe(count * 7);
});
