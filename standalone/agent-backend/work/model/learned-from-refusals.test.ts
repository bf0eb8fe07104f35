/*
 * Checks what is learned from the wording of a refusal: the token limit it names, and the form of
 * call ids it asks for. The second test feeds the quirks from findWorkaround straight into inForm.
 */
import { expect, test } from 'vitest';
import { findWorkaround, inForm, limitIn } from './learned-from-refusals.ts';
import { messageOf } from './model.ts';

// With an estimate of 99,000, only numbers between 24,750 and 396,000 count, which drops the
// version 20250929. The smallest of the estimate and the first two left wins, so 131,072 and
// 132,000 still give 99,000.
test.each([
  [
    'maximum is 131072 tokens, you requested 132000 (100000 in messages, 32000 in the answer)',
    99e3,
  ],
  ['tea-20250929 failed: prompt is too long: 210,000 tokens > 98,000 maximum', 98e3],
  ['request (120000 tokens) exceeds the available context size (65536 tokens)', 65_536],
  ['The question is too long', 99e3],
])('%s: the model takes %i tokens', (reason, limit) => {
  expect(limitIn(reason, 99e3)).toBe(limit);
});

test('a service that wants short ids gets them, with each result at its call', () => {
  const reason = 'Tool call IDs should be alphanumeric strings with length 9!';
  const refusal = { reason, parameter: '', messages: [], effort: undefined };
  const quirks = findWorkaround({ ...refusal, longestAnswer: undefined }, {}, {}) ?? {};
  const output = { type: 'text', value: '' } as const;
  const ids = ['call_0f3b', 'call_0f3c', 'abcDEF123'];
  const messages = inForm(
    [
      messageOf(
        '',
        ids.map((id) => ({ id, name: 'read_file', input: {} })),
      ),
      {
        role: 'tool',
        content: ids.map((toolCallId) => ({
          ...{ type: 'tool-result', toolCallId, toolName: 'read_file', output },
        })),
      },
    ],
    quirks,
  );
  const [calls, results] = messages.map(({ content }) =>
    (content as { toolCallId: string }[]).map(({ toolCallId }) => toolCallId),
  );
  // Ids that already have nine letters or digits stay; others become the start of their hash,
  // which is the same for a call and its result.
  expect(calls).toEqual([
    expect.stringMatching(/^\w{9}$/),
    expect.stringMatching(/^\w{9}$/),
    'abcDEF123',
  ]);
  expect(new Set(calls).size).toBe(3);
  expect(results).toEqual(calls);
});
