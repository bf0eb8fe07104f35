/*
 * Checks how subtasks with output turn into named streams, and which part of a stream's lines a
 * terminal still has to write.
 */
import { expect, test } from 'vitest';
import { collectAgentTerminalStreams } from './agent-streams.ts';
import { unwrittenText } from './stream-writing.ts';

test('each subtask with output is a stream, under the name that its agent goes by', () => {
  const terminal = ['ls\n'];
  const taskAssigning = [
    { type: 'developer_agent', name: 'Ada', tasks: [{ id: '1', content: ' Build ', terminal }] },
    { type: 'browser_agent', tasks: [{ id: '2', status: 'running', terminal }, { id: '3' }] },
    { type: 'single_agent', tasks: [{ id: '4', terminal }] },
    {
      type: 'Tea taster',
      tasks: [
        { id: '5', terminal },
        { id: '6', terminal: [] },
      ],
    },
  ];
  const streams = collectAgentTerminalStreams({ t: { taskAssigning } } as never);
  // Subtask 3 has no output and subtask 6 has an empty list, so neither becomes a stream. A
  // missing status counts as idle, and " Build " loses its spaces.
  expect(
    streams.map(({ id, agentName, taskLabel, status }) => [id, agentName, taskLabel, status]),
  ).toEqual([
    ['t:1', 'Ada', 'Build', 'idle'],
    ['t:2', 'Browser Agent', '', 'running'],
    ['t:4', 'Zarno Agent', '', 'idle'],
    ['t:5', 'Tea taster', '', 'idle'],
  ]);
});

test.each([
  ['new lines', ['a'], ['a', 'b\n', 'c\r\n'], true, 'b\r\nc\r\n'],
  ['nothing new', ['a'], ['a'], true, ''],
  ['a task read anew', ['a', 'b'], ['a'], false, 'a\r\n'],
  ['other output of the same length', ['a'], ['x'], false, 'x\r\n'],
])('a terminal writes %s', (_what, written, lines, isContinuation, text) => {
  // With "a" written and three lines given, the last written line matches lines[0], so only "b"
  // and "c" are returned. When "a" and "b" were written and only "a" is given, lines[1] is
  // undefined and everything is written again.
  expect(unwrittenText(written, lines)).toEqual({ text, isContinuation });
});
