import { expect, test } from 'vitest';
import { formatCompactNumber, formatElapsed } from '../cards/format-numbers.ts';
import { nextWordChunk, parseTaskTags } from './plan-text.ts';

test.each<[string, string, string[], boolean]>([
  [
    'a growing plan',
    '<task>Collect data</task> <task>Write rep',
    ['Collect data', 'Write rep'],
    true,
  ],
  [
    'a whole plan',
    'Plan: <task> One\nline </task>, <task></task><task>Two</task>.',
    ['One\nline', 'Two'],
    false,
  ],
  ['a tag just opened', '<task>One</task><task> ', ['One'], false],
  ['words without tags', ' Looking at the files ', ['Looking at the files'], true],
  ['nothing', ' ', [], false],
  ['printed records', 'msgs=[BaseMessage(role)]', [], false],
  ['printed fields', 'role_name=a meta_dict=b', [], false],
])('reads %s', (_, text, tasks, isStreaming) => {
  expect(parseTaskTags(text)).toEqual({ tasks, isStreaming });
});

test('types word by word', () => {
  const text = 'Read it. Then  write.\n\n';
  const chunks: string[] = [];
  for (let at = 0; at < text.length; at += chunks.at(-1)?.length ?? 1) {
    chunks.push(nextWordChunk(text, at));
  }
  expect(chunks).toEqual(['Read ', 'it. ', 'Then  ', 'write.\n\n']);
});

test.each([
  [-1, '0s'],
  [Number.NaN, '0s'],
  [59_999, '59s'],
  [65_000, '1m 05s'],
  [3_725_000, '1h 02m 05s'],
])('%s ms are %s', (time, text) => {
  expect(formatElapsed(time)).toBe(text);
});

test.each([
  [999, '999'],
  [1234, '1.2K'],
  [999_999, '1.0M'],
  [2_500_000_000, '2.5B'],
  [Number.POSITIVE_INFINITY, '0'],
])('%s tokens are %s', (count, text) => {
  expect(formatCompactNumber(count)).toBe(text);
});
