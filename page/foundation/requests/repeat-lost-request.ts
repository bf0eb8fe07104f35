const TRIES = 4;
const FIRST_WAIT_MS = 500;

/**
 * Repeats a request when the connection is lost before the answer arrives. Only for requests with an id,
 * which take effect once however often they arrive. `isRepeated` means that an earlier attempt may have
 * arrived.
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

/** Browsers report a lost connection only as a `TypeError`. */
export function isLostConnection(error: unknown): boolean {
  return error instanceof TypeError;
}
