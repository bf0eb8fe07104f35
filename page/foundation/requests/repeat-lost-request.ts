import { GrowingPause } from './growing-pause.ts';

const MOST_REPETITIONS = 3;
const FIRST_PAUSE_MS = 500;

/**
 * Asks again when the connection is lost before the answer arrives. From then on, `isRepeated` says that an
 * earlier attempt may have arrived. Nothing is repeated that isn't wanted any more.
 */
export async function untilAnswered<Answer>(
  ask: (isRepeated: boolean) => Promise<Answer>,
  isStillWanted: () => boolean = () => true,
): Promise<Answer> {
  const pause = new GrowingPause(FIRST_PAUSE_MS);
  while (true) {
    try {
      return await ask(pause.failures > 0);
    } catch (error) {
      if (!isLostConnection(error) || pause.failures === MOST_REPETITIONS) throw error;
      await pause.wait();
      if (!isStillWanted()) throw error;
    }
  }
}

/** Browsers report a lost connection only as a `TypeError`. */
export function isLostConnection(error: unknown): boolean {
  return error instanceof TypeError;
}
