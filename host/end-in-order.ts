import { setTimeout as delay } from 'node:timers/promises';
import type { Log } from './log.ts';

/** Longer than any of them takes that still gets anywhere. */
const STEP_LIMIT_MS = 10_000;

/**
 * Carries out the steps of the application's end, one after the other. One that fails, or hangs, is
 * logged and keeps none of the others from being done.
 */
export async function endInOrder(
  steps: Record<string, (() => unknown) | undefined>,
  log: Pick<Log, 'error'>,
  limitMs = STEP_LIMIT_MS,
): Promise<void> {
  for (const [name, end] of Object.entries(steps)) {
    const decided = new AbortController();
    const tooLate = delay(limitMs, null, { signal: decided.signal }).then(() => {
      throw new Error('It took too long');
    });
    try {
      await Promise.race([tooLate, (async () => end?.())()]);
    } catch (error) {
      log.error(`[WINDOW CLOSE] Could not end ${name}: ${error}`);
    } finally {
      decided.abort();
    }
  }
}
