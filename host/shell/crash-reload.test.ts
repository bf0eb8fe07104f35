/*
 * Loses the page repeatedly on fake time and counts how often it is reloaded and how often the
 * user is asked.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { createCrashReload } from './crash-reload.ts';

afterEach(() => {
  vi.useRealTimers();
});

test('the fourth crash within a minute is left to the user', () => {
  vi.useFakeTimers();
  const reload = vi.fn();
  const askUser = vi.fn();
  const pageLost = createCrashReload({ reload, askUser });

  for (let loss = 0; loss < 4; loss += 1) {
    pageLost();
    vi.advanceTimersByTime(10_000);
  }
  // Losses at 0, 10 and 20 s reload; the one at 30 s asks, and isn't recorded as a reload.
  expect([reload.mock.calls.length, askUser.mock.calls.length]).toEqual([3, 1]);

  // The first reload is a minute old now, the second isn't.
  vi.advanceTimersByTime(20_000);
  pageLost();
  pageLost();
  expect([reload.mock.calls.length, askUser.mock.calls.length]).toEqual([4, 2]);
});
