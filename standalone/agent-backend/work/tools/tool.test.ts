import { expect, test } from 'vitest';
import type { ToolName } from './definitions.ts';
import { createTool } from './tool.ts';

const read = (name: ToolName, input: object) =>
  createTool(name, { use: async () => '' }).read(input);

test.each<[ToolName, object, string]>([
  ['run_command', { command: 'rm *', cwd: 'test' }, 'There is no cwd. There are: command, '],
  ['run_command', { command: 'ls', timeout_seconds: '1e3' }, 'timeout_seconds'],
  ['run_command', { command: 'ls', timeout_seconds: '' }, 'timeout_seconds'],
  ['lark_list_chats', { all: true }, 'There is no all. There are: none'],
  [
    'make_plan',
    { title: 'Tea', tasks: [{ id: 2, content: 'Pour', agent: 'a', depends: [1] }] },
    'There is no depends. There are: id, content, agent, depends_on',
  ],
])('%s with %j is refused: %s', (name, input, reason) => {
  expect(() => read(name, input)).toThrow(reason);
});

test('numbers may be written as text, and what is left out as null', () => {
  const input = { path: '1', offset: '20', limit: null, lines: null };
  expect(read('read_file', input)).toEqual({ path: '1', offset: 20 });
});
