/*
 * Compares the formatters of durations, counts, sizes and lists with tables of expected text, in
 * the English that the translation instance starts with. The last test switches that shared
 * instance to German and Japanese, so the language is put back after each test.
 */
import { afterEach, expect, test } from 'vitest';
import {
  formatByteSize,
  formatCompactNumber,
  formatElapsed,
  formatFileSize,
  formatPercent,
  joinList,
} from './formats.ts';
import { i18n } from './translation.ts';

const MIB = 1024 ** 2;

afterEach(() => i18n.changeLanguage('en-US'));

test.each([
  [-1, '0s'],
  [Number.NaN, '0s'],
  [59_999, '59s'],
  [65_000, '1m 05s'],
  [3_725_000, '1h 02m 05s'],
])('%s ms are %s', (time, text) => {
  expect(formatElapsed(time)).toBe(text);
});

// 999,999 rounds to a whole million, and the second pass of the formatter adds the ".0". 999 isn't
// shortened, so it gets no decimals.
test.each([
  [999, '999'],
  [1234, '1.2K'],
  [999_999, '1.0M'],
  [2_500_000_000, '2.5B'],
  [Number.POSITIVE_INFINITY, '0'],
])('%s tokens are %s', (count, text) => {
  expect(formatCompactNumber(count)).toBe(text);
});

// One byte less than a MiB is 1023.999 KiB. That is below 1024, so the unit stays and only the
// rounding makes it 1024.0.
test.each([
  [0, '0 B'],
  [1023, '1023 B'],
  [1024, '1.00 KiB'],
  [10_240, '10.0 KiB'],
  [MIB - 1, '1024.0 KiB'],
  [25 * MIB, '25.0 MiB'],
  [5000 * 1024 ** 4, '5000.0 TiB'],
  [null, 'Unknown size'],
  [Number.NaN, 'Unknown size'],
])('%s bytes are shown as %s', (bytes, text) => {
  expect(formatFileSize(bytes, 'Unknown size')).toBe(text);
});

// `kilobytes` has no name for plain bytes, so even 512 is divided once, to 0.5, and 2 MiB stops at
// 2048.
test.each([
  [512, 'exact', '512 B'],
  [1536, 'exact', '1.5 KiB'],
  [3 * MIB, 'exact', '3.0 MiB'],
  [1023, 'familiar', '1023 B'],
  [1536, 'familiar', '1.5 KB'],
  [MIB, 'familiar', '1.0 MB'],
  [512, 'kilobytes', '0.5 KB'],
  [2 * MIB, 'kilobytes', '2048.0 KB'],
] as const)('%s bytes in %s units are %s', (bytes, system, text) => {
  expect(formatByteSize(bytes, system)).toBe(text);
});

test('figures are written as in the language of the page', async () => {
  // One key, even with nothing in it, makes the language count as having texts. With an empty
  // table the figures would be written as in English.
  i18n.addResourceBundle('de', 'translation', { common: {} }, true, true);
  i18n.addResourceBundle('ja', 'translation', { common: {} }, true, true);
  const write = () => [
    formatFileSize(1.5 * MIB, ''),
    formatCompactNumber(1_500_000),
    formatPercent(40).replace(/\s/, ' '),
    joinList(['a', 'b']),
  ];
  await i18n.changeLanguage('de');
  expect(write().map((text) => text.replace(/\s/g, ' '))).toEqual([
    '1,50 MiB',
    '1,5 Mio.',
    '40 %',
    'a, b',
  ]);
  await i18n.changeLanguage('ja');
  expect(write()).toEqual(['1.50 MiB', '150.0万', '40%', 'a、b']);
});
