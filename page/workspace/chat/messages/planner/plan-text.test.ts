/*
 * Pins down how a half-written plan is read from its tagged text and how that text is cut into
 * chunks for typing, so the two functions can be changed without breaking what the planner shows.
 */
import { expect, test } from 'vitest';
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
  // Steps on by the length of the last chunk, as the typewriter does: 0, 5, 9, 15 and then 23, the
  // end. Chunks that left a gap or overlapped would show up here.
  for (let at = 0; at < text.length; at += chunks.at(-1)?.length ?? 1) {
    chunks.push(nextWordChunk(text, at));
  }
  expect(chunks).toEqual(['Read ', 'it. ', 'Then  ', 'write.\n\n']);
});
