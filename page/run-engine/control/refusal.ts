import { reasonOf } from '#page/foundation/requests/service-response.ts';

/** Something that the user asked for didn't happen. The message tells them why. */
export class Refusal extends Error {
  constructor(cause: unknown, otherwise: string) {
    super(reasonOf(cause, otherwise), { cause });
  }
}

/** The message was neither sent nor queued, so the composer must keep its text. */
export class Unsent extends Refusal {}
