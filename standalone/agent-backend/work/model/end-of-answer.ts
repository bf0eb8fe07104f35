import type { FinishReason } from 'ai';

/** How services and gateways say the same in words that the library doesn't know. */
const OTHER_WORDS: [RegExp, FinishReason][] = [
  [/^(stop|stop_sequence|eos|eos_token|end_turn|complete)$/i, 'stop'],
  [/^(max_tokens|model_length|model_context_window_exceeded)$/i, 'length'],
  [/^(content_filter|safety|sensitive)/i, 'content-filter'],
];
const FAULTS = /error|insufficient/i;

/** `said` is the service's own word. Throws if the answer was broken off. */
export function endOfAnswer(
  end: FinishReason,
  said: string | undefined,
  hasCalls: boolean,
): FinishReason {
  // Words with which the model itself refuses are an answer.
  if (said === 'stop') return 'stop';
  if (end !== 'other' && end !== 'error') return end;
  if (!said) throw new Error('The answer ended without a finish reason');
  const known = OTHER_WORDS.find(([words]) => words.test(said));
  if (known) return known[1];
  if (!hasCalls || FAULTS.test(said)) throw new Error(said);
  return end;
}
