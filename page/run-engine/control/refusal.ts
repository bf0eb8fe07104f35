import { reasonOf } from '#page/foundation/requests/service-response.ts';

/** What the user asked for didn't happen. The message says why, in words for the user. */
export class Refusal extends Error {
  constructor(cause: unknown, otherwise: string) {
    super(reasonOf(cause, otherwise), { cause });
  }
}

/** The message stands nowhere: its words are for the composer to keep. */
export class Unsent extends Refusal {}
