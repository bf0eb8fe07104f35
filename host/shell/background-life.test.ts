/*
 * Drives the background loop on fake time with a stubbed backend, and reads the outcome from how
 * often `shutDown` was called.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { runInBackground } from './background-life.ts';

const shutDown = vi.fn();

beforeEach(() => {
  vi.useFakeTimers();
  vi.clearAllMocks();
});
afterEach(() => {
  vi.useRealTimers();
});

test('the host ends at the first check that finds no unfinished run', async () => {
  let unfinished = true;
  runInBackground({ hasUnfinishedRuns: async () => unfinished, shutDown });
  await vi.advanceTimersByTimeAsync(25_000);
  unfinished = false;
  // Checks run at 0, 10 and 20 s, then at 30 s. This stops at 29.999 s, just before the one that
  // sees the change.
  await vi.advanceTimersByTimeAsync(4999);
  expect(shutDown).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(shutDown).toHaveBeenCalledTimes(1);
});

test.each([
  ['there is no backend', undefined, 0],
  ['the backend fails', () => Promise.reject(new Error('refused')), 0],
  ['the backend hangs', () => new Promise<boolean>(() => {}), 10_000],
])('the host ends when %s', async (_case, hasUnfinishedRuns, after) => {
  runInBackground({ hasUnfinishedRuns, shutDown });
  // Zero still lets pending promises settle, enough for the immediate check. A hanging backend is
  // given up at the second check, 10 s in.
  await vi.advanceTimersByTimeAsync(after);
  expect(shutDown).toHaveBeenCalledTimes(1);
});

test('a window that opens again during a check keeps the host alive', async () => {
  const callOff = runInBackground({ hasUnfinishedRuns: async () => false, shutDown });
  callOff();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(shutDown).not.toHaveBeenCalled();
});
