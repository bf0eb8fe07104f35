const TRIES = 4;
const FIRST_WAIT_MS = 500;

/**
 * Asks again when the connection was lost before the answer came. Only for requests that carry an id, and
 * count once however often they arrive. `isRepeated` tells that an earlier one may have arrived.
 */
export async function untilAnswered<Answer>(
  ask: () => Promise<Answer>,
): Promise<{ answer: Answer; isRepeated: boolean }> {
  for (let count = 1; ; count += 1) {
    try {
      return { answer: await ask(), isRepeated: count > 1 };
    } catch (error) {
      if (!isLostConnection(error) || count === TRIES) throw error;
    }
    const wait = FIRST_WAIT_MS * 2 ** (count - 1);
    await new Promise((resolve) => setTimeout(resolve, wait));
  }
}

/** The browser has no other sign for it. */
export function isLostConnection(error: unknown): boolean {
  return error instanceof TypeError;
}
