import { setTimeout as delay } from 'node:timers/promises';
import type { Log } from './log.ts';

/** Longer than a browser may take to save what its pages have stored. */
const STEP_LIMIT_MS = 40_000;

/**
 * Runs the steps of the application's shutdown in order. A step that fails or hangs is logged, and
 * the next ones still run.
 */
export async function endInOrder(
  steps: Record<string, (() => unknown) | undefined>,
  log: Pick<Log, 'error'>,
  limitMs = STEP_LIMIT_MS,
): Promise<void> {
  for (const [name, end] of Object.entries(steps)) {
    const decided = new AbortController();
    const tooLate = delay(limitMs, null, { signal: decided.signal }).then(() => {
      throw new Error('it took too long');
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
