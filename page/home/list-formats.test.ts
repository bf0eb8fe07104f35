/*
 * Checks the texts for times and counts at the values where their wording changes, against a clock
 * that stands still.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { formatCompactCount, formatHubRelativeTime } from './list-formats.ts';

const NOW = Date.UTC(2026, 0, 10, 12);
const MINUTE = 60_000;

// Just Date is faked, because the texts depend on Date.now() and nothing here waits for a timer.
beforeEach(() => vi.useFakeTimers({ toFake: ['Date'], now: NOW }));
afterEach(() => vi.useRealTimers());

test.each([
  [0.5, 'just now'],
  [59, '59m'],
  [-10, '10m'],
  [23 * 60 + 59, '23h'],
  [48 * 60, 'Jan 08, 2026'],
])('%d minutes ago reads "%s"', (minutes, text) => {
  expect(formatHubRelativeTime(NOW - minutes * MINUTE)).toBe(text);
});

// null and '' end at the check for an empty value, 'soon' at the check for an invalid date.
test('without a valid time there is no text', () => {
  expect([null, '', 'soon'].map(formatHubRelativeTime)).toEqual(['', '', '']);
});

test('large counts are shortened', () => {
  expect([undefined, 999, 1234, 15_000].map(formatCompactCount)).toEqual([
    '0',
    '999',
    '1.2K',
    '15K',
  ]);
});
