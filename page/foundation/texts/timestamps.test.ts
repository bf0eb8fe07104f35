/*
 * Checks how timestamps are read and put into words. The clock is stopped at noon UTC, so that a
 * distance from now is exact and the rounding can be tested at its limits.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { formatRelativeTime, formatUtcTime } from './timestamps.ts';

beforeEach(() => {
  vi.useFakeTimers({ now: new Date('2026-06-15T12:00:00Z') });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllEnvs();
});

test.each([
  ['2026-06-15T10:15:30', '15:45:30'],
  ['2026-06-15T10:15:30Z', '15:45:30'],
  ['2026-06-15T10:15:30.123456', '15:45:30'],
  ['2026-06-15T10:15:30+00:00', '15:45:30'],
  ['2026-06-15T10:15:30+02:00', '13:45:30'],
  ['soon', 'Invalid time'],
  ['', 'N/A'],
])('%j is %s in India', (timestamp, time) => {
  // India is 5:30 ahead of UTC. With "+02:00", 10:15:30 is 08:15:30 in UTC and so 13:45:30 there.
  vi.stubEnv('TZ', 'Asia/Kolkata');
  expect(formatUtcTime(timestamp)).toBe(time);
});

const SECOND = 1000;
const DAY = 86_400 * SECOND;

// The unit is chosen before the number is rounded: 59.6 seconds are under the limit of 60, so they
// read as 60 seconds. 364 days are under a year, and 364 / 30 rounds to 12 months.
test.each([
  [-59.6 * SECOND, '60 seconds ago'],
  [-60 * SECOND, '1 minute ago'],
  [2 * 3600 * SECOND, 'in 2 hours'],
  [-DAY, '1 day ago'],
  [-29.6 * DAY, '30 days ago'],
  [-364 * DAY, '12 months ago'],
  [400 * DAY, 'in 1 year'],
])('%d ms from now reads "%s"', (distance, words) => {
  expect(formatRelativeTime(new Date(Date.now() + distance).toISOString())).toBe(words);
});

test('a relative time that is none says so', () => {
  expect(formatRelativeTime('soon')).toBe('Invalid date');
  expect(formatRelativeTime(null)).toBe('N/A');
});
