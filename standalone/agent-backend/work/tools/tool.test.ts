import { expect, test } from 'vitest';
import type { ToolName } from './definitions.ts';
import { type Approval, createTool, inOne } from './tool.ts';

const read = (name: ToolName, input: object) =>
  createTool(name, { use: async () => '' }).read(input);

test.each<[ToolName, object, string]>([
  ['run_command', { command: 'rm *', cwd: 'test' }, 'There is no cwd. There are: command, '],
  ['run_command', { command: 'ls', timeout_seconds: '1e3' }, 'timeout_seconds'],
  ['run_command', { command: 'ls', timeout_seconds: 'soon' }, 'timeout_seconds'],
  ['read_file', { path: '' }, 'path'],
  ['write_file', { path: 'a', content: 'b', append: true }, 'There is no append'],
  ['write_file', { path: 'a', content: 'b', mode: 'a' }, 'There is no mode'],
  ['run_command', { cmd: 'rm *', dry_run: true }, 'There is no cmd, dry_run'],
  ['write_file', { file: 'a', filename: 'b', content: 'c' }, 'There is no file, filename'],
  ['read_file', { path: ['a', 'b'] }, 'path'],
  ['run_command', { command: ['rm', 'a b'] }, 'command'],
  ['list_files', { query: 'tea' }, 'There is no query'],
  ['lark_list_chats', { all: true }, 'There is no all. There are: none'],
  [
    'make_plan',
    { title: 'Tea', tasks: [{ id: 2, content: 'Pour', agent: 'a', depends: [1] }] },
    'There is no depends. There are: id, content, agent, depends_on',
  ],
])('%s with %j is refused: %s', (name, input, reason) => {
  expect(() => read(name, input)).toThrow(reason);
});

test.each<[string, ToolName, object, object]>([
  [
    'numbers as text, and null',
    'read_file',
    { path: '1', offset: '20', limit: null, lines: null },
    { path: '1', offset: 20 },
  ],
  [
    'something for what is left out',
    'read_file',
    { path: 'a', offset: 0, page: '', column: 'None', limit: '0' },
    { path: 'a' },
  ],
  [
    'a list as text, with slips of its own',
    'make_plan',
    { title: '[Tea]', tasks: "[{'id': 1, 'content': 'Pour', 'agent': 'a', 'depends_on': '[]'}]" },
    { title: '[Tea]', tasks: [{ id: '1', content: 'Pour', agent: 'a', depends_on: [] }] },
  ],
  [
    'truth as text, and an empty text that counts',
    'edit_file',
    { path: 'a', old_text: 'None', new_text: '', replace_all: 'True' },
    { path: 'a', old_text: 'None', new_text: '', replace_all: true },
  ],
  ['other names', 'write_file', { filePath: 'a', text: 'b' }, { path: 'a', content: 'b' }],
  [
    'all arguments into one',
    'edit_file',
    { name: 'edit_file', arguments: '{"file": "a", "search": "b", "replace": "c"}' },
    { path: 'a', old_text: 'b', new_text: 'c' },
  ],
  [
    'what happens anyway, and lines',
    'write_file',
    { path: ['a'], content: ['b', 'c'], append: false, mode: 'w', reason: 'You asked' },
    { path: 'a', content: 'b\nc' },
  ],
  [
    'data for a JSON file',
    'write_file',
    { path: 'a.json', content: { b: [1] } },
    { path: 'a.json', content: '{\n  "b": [\n    1\n  ]\n}' },
  ],
  [
    'a command as a list',
    'run_command',
    { command: ['bash', '-lc', 'ls | sort'] },
    { command: 'ls | sort', purpose: '' },
  ],
  [
    'why they do it',
    'run_command',
    { cmd: 'ls', description: 'Looks' },
    { command: 'ls', purpose: 'Looks' },
  ],
])('models may write %s', (_, name, input, meant) => {
  expect(read(name, input)).toEqual(meant);
});

test('an approval of several actions leaves out none of their parts', () => {
  const part = (key: string, ...also: Approval[]) => ({ kind: 'tell', key, also }) as Approval;
  const all = inOne([null, part('use', part('read')), part('open', part('pass on'))]);
  expect([all, ...(all?.also ?? [])].map((one) => one?.key)).toEqual([
    'use',
    'read',
    'open',
    'pass on',
  ]);
});
