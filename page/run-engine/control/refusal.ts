/** What the user asked for didn't happen. The message says why, in words for the user. */
export class Refusal extends Error {
  constructor(cause: unknown, otherwise: string) {
    super(reasonOf(cause, otherwise), { cause });
  }
}

/** The message stands nowhere: its words are for the composer to keep. */
export class Unsent extends Refusal {}

/** In the service's own words, when it gave any: a lost connection has only the browser's. */
export function reasonOf(error: unknown, otherwise: string): string {
  const hasWords = error instanceof Error && !(error instanceof TypeError);
  return (hasWords && error.message) || otherwise;
}

/** A service may refuse with an ordinary answer. */
export function requireAccepted(answer: { code?: number; text?: string } | null): void {
  if (answer?.code) throw new Error(answer.text);
}
