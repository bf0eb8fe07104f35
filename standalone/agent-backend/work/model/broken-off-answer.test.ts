/*
 * Checks how the provider, the end that the library reports and the service's own word together
 * decide whether an answer with calls is whole or broken off.
 */
import type { FinishReason, LanguageModel } from 'ai';
import { expect, test } from 'vitest';
import { endOfAnswer } from './broken-off-answer.ts';

test.each<[string, FinishReason, string | undefined, string]>([
  ['openai.responses', 'tool-calls', undefined, 'tool-calls'],
  ['openai.responses', 'other', undefined, 'broken off'],
  // It calls this the end of a call, whatever the service said.
  ['openrouter', 'tool-calls', undefined, 'broken off'],
  ['openrouter', 'tool-calls', 'error', 'broken off'],
  ['openrouter', 'tool-calls', 'tool_calls', 'tool-calls'],
])('an answer with calls that %s ends with %s (%s) is %s', (provider, end, said, expected) => {
  // The call is wrapped in a function because toThrow must run it itself to catch the error.
  const find = () => endOfAnswer({ provider } as LanguageModel, { end, said, hasCalls: true });
  if (expected === 'broken off') expect(find).toThrow();
  else expect(find()).toBe(expected);
});
