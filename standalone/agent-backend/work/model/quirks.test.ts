import { expect, test } from 'vitest';
import { limitIn } from './quirks.ts';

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
