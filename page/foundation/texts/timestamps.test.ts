import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { formatRelativeTime, formatUtcTime, localTimeToUtc, utcTimeToLocal } from './timestamps.ts';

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
  vi.stubEnv('TZ', 'Asia/Kolkata');
  expect(formatUtcTime(timestamp)).toBe(time);
});

const SECOND = 1000;
const DAY = 86_400 * SECOND;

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

test.each([
  ['Africa/Tripoli', '2026-03-01', 1, 0, { utcHour: 23, utcMinute: 0, dayOffset: -1 }],
  ['America/Bogota', '2026-12-31', 22, 30, { utcHour: 3, utcMinute: 30, dayOffset: 1 }],
  ['Asia/Kolkata', '2026-06-15', 10, 15, { utcHour: 4, utcMinute: 45, dayOffset: 0 }],
])('%s on %s, %d:%d', (timeZone, day, hour, minute, utc) => {
  vi.stubEnv('TZ', timeZone);
  expect(localTimeToUtc(hour, minute, new Date(`${day}T12:00:00`))).toEqual(utc);
});

test.each([
  ['Africa/Tripoli', 23, 30, { localHour: 1, localMinute: 30, dayOffset: 1 }],
  ['America/Bogota', 3, 30, { localHour: 22, localMinute: 30, dayOffset: -1 }],
  ['Asia/Kolkata', 4, 45, { localHour: 10, localMinute: 15, dayOffset: 0 }],
])('back in %s, %d:%d UTC', (timeZone, hour, minute, local) => {
  vi.stubEnv('TZ', timeZone);
  expect(utcTimeToLocal(hour, minute)).toEqual(local);
});
