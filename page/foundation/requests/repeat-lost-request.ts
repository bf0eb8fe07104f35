import { GrowingPause } from './growing-pause.ts';

const MOST_REPETITIONS = 3;
const FIRST_PAUSE_MS = 500;

/**
 * Repeats a request when the connection is lost before the answer arrives. Only for requests with an id,
 * which take effect once however often they arrive. `isRepeated` means that an earlier attempt may have
 * arrived.
 */
export async function untilAnswered<Answer>(
  ask: () => Promise<Answer>,
): Promise<{ answer: Answer; isRepeated: boolean }> {
  const pause = new GrowingPause(FIRST_PAUSE_MS);
  while (true) {
    try {
      return { answer: await ask(), isRepeated: pause.failures > 0 };
    } catch (error) {
      if (!isLostConnection(error) || pause.failures === MOST_REPETITIONS) throw error;
    }
    await pause.wait();
  }
}

/** Browsers report a lost connection only as a `TypeError`. */
export function isLostConnection(error: unknown): boolean {
  return error instanceof TypeError;
}
