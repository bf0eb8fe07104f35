// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { calmLastingAnimations } from './lasting-animations.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function animation(currentTime: number, iterations = Number.POSITIVE_INFINITY) {
  const getComputedTiming = () => ({ iterations, duration: 1200 });
  return { currentTime, pause: vi.fn(), effect: { getComputedTiming } };
}

test('only animations that have run for a while are slowed down', () => {
  const lasting = animation(60_000);
  // The first is endless but younger than three seconds, the second is old enough but runs only
  // once.
  const others = [animation(500), animation(60_000, 1)];
  let running = [lasting, ...others];
  const getAnimations = vi.fn(() => running);
  Object.assign(document, { getAnimations });
  calmLastingAnimations();
  expect(vi.getTimerCount()).toBe(0);

  document.dispatchEvent(new Event('animationstart'));
  vi.advanceTimersToNextTimer();
  expect(lasting.pause).toHaveBeenCalled();
  // A step is the smaller of 500 ms and a twelfth of the round: 1200 / 12 = 100.
  expect(lasting.currentTime).toBe(60_100);
  for (const other of others) expect(other.pause).not.toHaveBeenCalled();

  running = [];
  // The timer for the following step is set before this one runs, so stopping has to clear it.
  vi.advanceTimersToNextTimer();
  expect(vi.getTimerCount()).toBe(0);
});
