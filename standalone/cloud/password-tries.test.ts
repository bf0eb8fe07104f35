/*
 * Runs PasswordTries against 80 endless guessers, on a faked clock.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { PasswordTries } from './password-tries.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('many guesses at once are slow, and the owner still gets in soon', async () => {
  const tries = new PasswordTries();
  const guess = vi.fn(async () => false);
  // Each guesser tries again as soon as there is an answer.
  const keepGuessing = async () => {
    for (;;) await tries.check(guess);
  };
  for (let guesser = 0; guesser < 80; guesser++) void keepGuessing();
  await vi.advanceTimersByTimeAsync(3000);
  // Each wrong guess costs 2 seconds, so only those at 0 and 2000 ms have run by now.
  expect(guess.mock.calls.length).toBeLessThan(5);
  const owner = tries.check(async () => true);
  // The owner is now the newest in line and gets the turn at 4000 ms.
  await vi.advanceTimersByTimeAsync(3000);
  await expect(Promise.race([owner, 'still waiting'])).resolves.toBe(true);
});
