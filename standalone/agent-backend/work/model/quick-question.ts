import { unlessAborted } from '#api/unless-aborted.ts';
import type { Model } from './model.ts';
import { inTurn } from './questions-at-once.ts';

export interface Asking {
  signal: AbortSignal;
  /** Receives the tokens that the answer has cost. */
  used(tokens: number): void;
  /** Whether it comes before all that waits for the model's service already. */
  isUrgent?: boolean;
}

/** Asks a model for a short decision, which is no part of an agent's conversation. */
export async function askQuickly(
  model: Model,
  { instructions, content }: { instructions: string; content: string },
  { signal, used, isUrgent }: Asking,
): Promise<string> {
  const question = {
    instructions,
    messages: [{ role: 'user' as const, content }],
    tools: {},
    isQuick: true,
    signal,
  };
  const answer = inTurn(model, () => model.ask(question), { isUrgent });
  // Its turn may be long in coming.
  const { text, tokens } = await unlessAborted(signal, answer);
  used(tokens);
  return text;
}
