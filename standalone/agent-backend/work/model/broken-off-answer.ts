import type { FinishReason, LanguageModel } from 'ai';

/** How services and gateways say the same in words that the library doesn't know. */
const OTHER_WORDS: [RegExp, FinishReason][] = [
  [/^(stop|stop_sequence|eos|eos_token|end_turn|complete)$/i, 'stop'],
  [/^(max_tokens|model_length|model_context_window_exceeded)$/i, 'length'],
  [/^(content_filter|safety|sensitive)/i, 'content-filter'],
];
const FAULTS = /error|insufficient|malformed/i;

/**
 * Throws if the answer was broken off. `end` is what the library makes of it, and `said` the service's
 * own word.
 */
export function endOfAnswer(
  model: LanguageModel,
  { end, said, hasCalls }: { end: FinishReason; said?: string; hasCalls: boolean },
): FinishReason {
  // Words with which the model itself refuses are an answer.
  if (said === 'stop') return 'stop';
  const isKnown = end !== 'other' && end !== 'error';
  if (!said) {
    if (isKnown && saysNothingAtEnd(model)) return end;
    throw new Error('The answer ended without a finish reason');
  }
  if (FAULTS.test(said)) throw new Error(said);
  if (isKnown) return end;
  const known = OTHER_WORDS.find(([words]) => words.test(said))?.[1];
  if (!known && !hasCalls) throw new Error(said);
  return known ?? end;
}

/** This protocol only gives a reason for an answer that isn't whole. */
function saysNothingAtEnd(model: LanguageModel): boolean {
  return typeof model !== 'string' && model.provider.endsWith('.responses');
}
