import { execFileSync, spawnSync } from 'node:child_process';
import {
  chmod,
  chown,
  link,
  mkdir,
  mkdtemp,
  readFile,
  realpath,
  rename,
  rm,
  stat,
  symlink,
  writeFile,
} from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { pack, RELATIONS, relations } from '#documents/testing.ts';
import { findPrograms } from '../../approvals/files-run-by-connectors.ts';
import { Conversation } from '../../conversation.ts';
import { messageOf } from '../../model/model.ts';
import { SavedFiles } from '../agents-own-files.ts';
import { readDocument } from '../documents/read-document.ts';
import { isWindows, renewUserVariables } from '../terminal-environment.ts';
import type { Approval, Tool } from '../tool.ts';
import { fileTools } from './file-tools.ts';

/** As the application stores what the user pastes. */
const PASTED = '20260304-121500-6a5b87b4-8a32-4322-abd3-393c81cdeefb-Tee_f_r_M_rz.txt';

let root: string;
let folder: string;
let tools: Record<string, Tool>;
let progress: Conversation;

beforeEach(async () => {
  root = await realpath(await mkdtemp(join(tmpdir(), 'quelix-files-')));
  folder = join(root, 'work');
  await mkdir(folder);
  tools = fileTools({
    ...{ folder, attached: [join(root, 'attached.txt'), join(root, PASTED)], readable: [] },
    ...{ results: join(root, 'results'), readDocument, progress: () => progress },
  });
  progress = new Conversation(() => {});
});
afterEach(() => {
  vi.unstubAllEnvs();
  vi.unstubAllGlobals();
  return rm(root, { recursive: true });
});

const how = { signal: new AbortController().signal, print() {}, wrote() {} };
const callBeforeOthers = (name: string, input: object) => (tools[name] as Tool).use(input, how);
/** The next call is in the model's next answer. */
const use = (name: string, input: object) =>
  callBeforeOthers(name, input).finally(() => {
    progress.answers += 1;
  });
const approval = (name: string, input: object) => tools[name]?.approval?.(input);
const put = (path: string, content: string | Buffer) => writeFile(join(folder, path), content);
const get = (path: string) => readFile(join(folder, path), 'utf8');

test('the user reads which file is meant, and not where the folder is', () => {
  const shown = (name: string, path?: string) => tools[name]?.label?.({ path })?.input;
  for (const name of ['read_file', 'write_file', 'edit_file', 'list_files']) {
    expect(shown(name, join(folder, 'tea', 'green.txt'))).toBe('tea/green.txt');
    expect(shown(name, join(root, 'other.txt'))).toBe(join(root, 'other.txt'));
  }
  expect(shown('list_files')).toBe('.');
});

test('a file at the top of the disk that cannot be there is meant to be in the folder', async () => {
  await mkdir(join(folder, 'tea'));
  await use('write_file', { path: '/quelix-list.txt', content: 'milk' });
  await use('write_file', { path: '/tea/quelix.txt', content: 'green' });
  expect(await get('quelix-list.txt')).toBe('milk');
  for (const path of [
    ...['/sandbox/tea/quelix.txt', '/mnt/data/tea/quelix.txt', ' "tea/quelix.txt"'],
    ...['@tea/quelix.txt', '[quelix.txt](tea/quelix.txt)'],
  ]) {
    expect(await use('read_file', { path })).toBe('1\tgreen');
  }
  await mkdir(join(folder, '@tea'));
  await expect(use('read_file', { path: '@tea/quelix.txt' })).rejects.toThrow('no file @tea');
  await put('"tea"', 'a name with quotes');
  expect(await use('read_file', { path: '"tea"' })).toBe('1\ta name with quotes');
  const elsewhere = join(root, 'quelix-list.txt');
  await expect(use('read_file', { path: elsewhere })).rejects.toThrow(`no file ${elsewhere}`);
  await expect(use('read_file', { path: '/quelix-disk/a.txt' })).rejects.toThrow('/quelix-disk');
});

test('what the user sent can be read by its name, unless another file could be meant', async () => {
  await writeFile(join(root, 'attached.txt'), 'green tea');
  expect(await approval('read_file', { path: 'attached.txt' })).toBeNull();
  expect(await use('read_file', { path: 'attached.txt' })).toBe('1\tgreen tea');
  expect(await use('read_file', { path: '@attached.txt' })).toBe('1\tgreen tea');
  expect(await use('search_files', { pattern: 'tea', path: 'attached.txt' })).toMatch('green tea');
  await put('attached.txt', 'black tea');
  await expect(use('read_file', { path: 'attached.txt' })).rejects.toThrow(
    `\n./attached.txt\n${join(root, 'attached.txt')}`,
  );
  expect(await use('read_file', { path: './attached.txt' })).toBe('1\tblack tea');

  await writeFile(join(root, PASTED), 'mint tea');
  expect(await use('read_file', { path: 'Tee für März.txt' })).toBe('1\tmint tea');
  expect(await use('read_file', { path: 'Tee_f_r_M_rz.txt' })).toBe('1\tmint tea');
});

test('the agent learns which letters are damaged, and which documents a search leaves out', async () => {
  const line = (encoding: BufferEncoding) => Buffer.from('München\n', encoding);
  await put('guests.csv', Buffer.concat([line('utf8'), line('latin1'), line('utf8')]));
  await put('guests.docx', 'no text');
  expect(await use('read_file', { path: 'guests.csv' })).toMatch(
    /^Damaged letters are shown as \uFFFD.*line 2\.\n1\tMünchen\n2\tM\uFFFDnchen\n3\tMünchen$/,
  );
  expect(await use('search_files', { pattern: 'Ann' })).toMatch(
    /^Nothing found\..*\n.*guests\.docx$/,
  );
  expect(await use('search_files', { pattern: 'Ann', glob: '*.csv' })).toMatch(/^Nothing found.*$/);
});

test('a text about damaged letters is not damaged, and can be edited', async () => {
  await put('notes.txt', 'Shown as \uFFFD\n');
  expect(await use('read_file', { path: 'notes.txt' })).toBe('1\tShown as \uFFFD');
  await use('edit_file', { path: 'notes.txt', old_text: 'Shown', new_text: 'Printed' });
  expect(await use('read_file', { path: 'notes.txt' })).toBe('1\tPrinted as \uFFFD');
});

test('a change is shown readably, and is only made to what the agent knows', async () => {
  await put('tea.txt', 'green\r\nblack\r\nwhite\r\n');
  const edit = { path: 'tea.txt', old_text: 'green\nblack', new_text: 'green\nred' };
  expect(await approval('edit_file', edit)).toMatchObject({
    question: 'Change tea.txt?',
    details: 'Line 1:\n green\n-black\n+red\n white',
    kind: 'write',
  });
  await use('read_file', { path: 'tea.txt' });
  // The user edits the file before answering.
  await put('tea.txt', 'green\r\nblack\r\nwhite\r\nblue\r\n');
  await use('edit_file', edit);
  expect(await get('tea.txt')).toBe('green\r\nred\r\nwhite\r\nblue\r\n');
  await expect(use('edit_file', edit)).rejects.toThrow("isn't in tea.txt");
  // Replacing the whole file would lose the line that only the user has seen.
  const whole = { path: 'tea.txt', content: 'red' };
  await expect(use('write_file', whole)).rejects.toThrow('has changed since');
});

test('a file is only replaced by whoever knows all of its lines', async () => {
  const lines = Array.from({ length: 9 }, (_, index) => `tea ${index + 1}`);
  await put('teas.txt', lines.join('\r\n'));
  const read = (offset: number, limit?: number) =>
    use('read_file', { path: 'teas.txt', offset, limit });
  const write = (content: string) => use('write_file', { path: 'teas.txt', content });
  await read(1, 3);
  await expect(approval('write_file', { path: 'teas.txt', content: 'tea 1' })).rejects.toThrow(
    /lines would be lost: 4–9\. .*edit_file/,
  );
  await read(7, 2);
  // What the agent writes itself it knows. What comes after that has moved.
  await use('edit_file', { path: 'teas.txt', old_text: 'tea 5', new_text: 'mint\nrose' });
  await expect(write('tea 1')).rejects.toThrow('lost: 4, 7, 10.');
  await read(4);
  await write('mint');
  await write('rose');
  await put('teas.txt', lines.join('\n'));
  await read(1, 5);
  await read(6);
  progress.summaries += 1;
  await expect(write('mint')).rejects.toThrow('lost: 1–9.');
  await read(1);
  await read(2, 1);
  progress.summaries += 1;
  await write('mint');
  expect(await get('teas.txt')).toBe('mint');
});

test('what a file says counts from the next answer on', async () => {
  const path = 'teas.txt';
  const write = (content: string) => use('write_file', { path, content });
  await put(path, 'tea\n'.repeat(9));
  await callBeforeOthers('read_file', { path });
  const edit = { path, old_text: 'tea', new_text: 'mint', replace_all: true };
  await callBeforeOthers('edit_file', edit);
  await expect(write('All about tea')).rejects.toThrow('not seen');
  expect(await get(path)).toBe('mint\n'.repeat(9));
  // What was known before stays known.
  await callBeforeOthers('read_file', { path });
  expect(await write('mint\n')).toMatch('9 lines became 1.');
});

test.each([
  ['list.txt', '- tea', '- milk\\n- bread', true],
  ['list.txt', '- tea', '- milk\\n- bread\n- eggs', false],
  ['main.js', 'tea', 'milk\\nbread', false],
  ['letter.js', 'tea', 'milk\\nbread', false],
  ['app.properties', 'tea', 'milk\\nbread', false],
])('in %s, %j in place of %j is refused: %s', async (path, old_text, new_text, isRefused) => {
  await put('list.txt', '- tea\n- cups\n');
  await put('main.js', 'print("tea");\n');
  await put('letter.js', 'print(`Dear Ann,\ntea\n`);\n');
  await put('app.properties', 'a=one\\ntwo\nb=tea\n');
  const edit = use('edit_file', { path, old_text, new_text });
  if (isRefused) await expect(edit).rejects.toThrow('line breaks');
  else await edit;
});

/** Carries out the calls of an answer, and returns the last result. */
async function answer(...calls: [name: string, input: object][]): Promise<string> {
  const all = calls.map(([name, input], index) => ({ id: `${index}`, name, input }));
  progress.add({ said: messageOf('', all), calls: all });
  let result = '';
  for (const call of all) {
    result = await Promise.resolve(approval(call.name, call.input))
      .then(() => callBeforeOthers(call.name, call.input))
      .then(String, (error) => `Error: ${error.message}`);
    progress.add({ result, call });
  }
  return result;
}

test('whoever writes a new file learns which others it had not seen by then', async () => {
  await put('teas.txt', 'Green');
  await put('cups.txt', 'China');
  const read = (path: string): [string, object] => ['read_file', { path }];
  const write = (path: string): [string, object] => ['write_file', { path, content: 'Tea' }];
  expect(await answer(read('teas.txt'), write('a.md'))).toBe(
    'a.md written. You had not seen teas.txt yet when you wrote this.',
  );
  expect(await answer(read('./teas.txt'), write('b.md'))).toBe('b.md written.');
  expect(await answer(write('c.md'), read('c.md'), write('d.md'))).toBe('d.md written.');
  expect(await answer(read('cups.txt'))).toContain('China');
  expect(await answer(write('e.md'))).toBe('e.md written.');
});

test('a file loses most of its lines only after a warning, once in a task', async () => {
  await put('notes.txt', 'tea\n'.repeat(60));
  const write = (content: string): [string, object] => [
    'write_file',
    { path: 'notes.txt', content },
  ];
  const warning =
    'Error: notes.txt: 60 lines would become 1. Change a part with edit_file. If the rest should go, write the same again.';
  await answer(['read_file', { path: 'notes.txt' }]);
  // Who writes it twice at once hasn't read the warning.
  expect(await answer(write('buy flowers'), write('buy flowers'))).toBe(warning);
  expect(await answer(write('Buy flowers!'))).toBe('notes.txt written. 60 lines became 1.');
  await answer(write('tea\n'.repeat(60)));
  expect(await answer(write('tea'))).toContain('written');
  await answer(write('tea\n'.repeat(60)));
  progress.add({ told: 'Add flowers', task: 'next' });
  expect(await answer(write('buy flowers'))).toBe(warning);
});

test.each<[string, string, string | null]>([
  ['list.txt', 'milk\\nbread\\neggs', 'line breaks'],
  ['list.txt', 'Milk\\nBread', 'line breaks'],
  ['main.py', 'print(\\"a\\")\\nprint(\\"b\\")\\n', 'line breaks'],
  ['main.py', 'for tea in teas:\\n    print(tea)', 'line breaks'],
  ['main.py', "file.write(f'{tea}\\n')", null],
  ['list.txt', "Prendi un po' di tè\\nPrendi un po' di pane", 'line breaks'],
  ['data.json', '{"text": "milk\\nbread\\neggs"}', null],
  ['data.json', '{"text": "\\\\\\"tea\\\\\\"\\n", "next": "a\\nb"}', null],
  ['advice.txt', 'Put \\n between them, and \\r\\n on Windows.', null],
  ['list.txt', 'milk\\nbread\neggs', null],
  ['path.txt', 'C:\\new\\notes', null],
  ['copy.bat', 'copy new\\names.txt %APPDATA%\\npm', null],
  ['split.js', 'text.split(/\\r?\\n/)', null],
  ['formula.tex', '$\\nu + \\nabla \\neq 0$', null],
  ['main.py', '```python\nprint(1)\n```\n', 'fence'],
  ['main.py', 'print(1)\n```', 'fence'],
  ['main.md', '```python\nprint(1)\n```\n', null],
  ['notes.txt', '```\na\n```\nor\n```\nb\n```', null],
  ['poem.txt', '1\tRoses are blue\n2\tTea is hot', 'line numbers'],
  ['ids.tsv', '1\tAnn\n2\tBen', null],
  ['ages.csv', '1\tAnn\n2\tBen', null],
])('%s with %j is refused: %s', async (path, content, reason) => {
  await put('poem.txt', 'Roses are red\nTea is green');
  await put('ages.csv', '1,Ann\n2,Ben');
  await use('read_file', { path: 'poem.txt' });
  await use('read_file', { path: 'ages.csv' });
  const write = use('write_file', { path, content });
  if (reason) await expect(write).rejects.toThrow(reason);
  else await write;
});

const POEM = ['Roses are red', 'Violets are blue', 'Tea is green', 'So are you'].join('\n');

test.each([
  [' \n', 'is empty'],
  [POEM.replace(/^/gm, () => '1\t'), 'line numbers'],
  ['Roses are green\n... (rest unchanged)', 'lose old lines'],
  ['Roses are red\n// ... existing lines ...\nSo are you', 'lose old lines'],
  ['Roses are red\n[Remaining lines stay the same]', 'lose old lines'],
  ['Roses are red\n# Rest of the poem unchanged', 'lose old lines'],
  ['Rosen sind rot\n… (Rest unverändert)', 'lose old lines'],
  ['玫瑰是红的\n……（其余不变）', 'lose old lines'],
])('a poem is not replaced by %j', async (content, reason) => {
  await put('poem.txt', `\uFEFF${POEM.replaceAll('\n', '\r\n')}`);
  await use('read_file', { path: 'poem.txt' });
  const write = use('write_file', { path: 'poem.txt', content });
  await expect(write).rejects.toThrow(reason);
  await expect(write).rejects.toThrow('use a command');
  await use('write_file', { path: 'new.txt', content });
});

test.each([
  ['Violets are blue\nTea is green', '...', null],
  ['Violets are blue\nTea is green', '... (rest unchanged)', 'lose old lines'],
  ['Tea is green', '3\tTea is green', 'line numbers'],
  ['Violets are blue\nTea is green', '  ...rest,', null],
  ['Tea is green', 'The rest remains unchanged.', null],
  ['Violets', '... and the other violets', null],
  ['Violets are blue\n', '', null],
])('replacing %j by %j is refused: %s', async (old_text, new_text, reason) => {
  await put('poem.txt', POEM);
  const edit = use('edit_file', { path: 'poem.txt', old_text, new_text });
  if (reason) await expect(edit).rejects.toThrow(reason);
  else await edit;
});

test('agents that change one file at the same time lose nothing', async () => {
  const agents = Array.from({ length: 8 }, () =>
    fileTools({ folder, readable: [], results: root, readDocument, progress: () => progress }),
  );
  const names = agents.map((_, index) => `line ${index};`);
  await put('list.txt', names.join('\n'));
  await Promise.all(
    agents.map(({ edit_file }, index) =>
      edit_file?.use({ path: 'list.txt', old_text: names[index], new_text: `done ${index};` }, how),
    ),
  );
  expect(await get('list.txt')).toBe(names.map((_, index) => `done ${index};`).join('\n'));

  const created = await Promise.allSettled(
    agents.map((tools, index) =>
      tools.write_file?.use({ path: 'new.txt', content: `${index}` }, how),
    ),
  );
  expect(created.filter(({ status }) => status === 'fulfilled')).toHaveLength(1);
});

test('a file counts as made by the task as long as nobody else replaces it', async () => {
  const ownFile = async (path: string) =>
    ((await approval('write_file', { path, content: 'x' })) as Approval).ownFile;
  await put('letter.md', 'Dear Ann');
  await use('read_file', { path: 'letter.md' });
  await mkdir(join(folder, '.git'));
  await symlink('.git', join(folder, 'docs'));
  await symlink(root, join(folder, 'up'));
  for (const path of ['letter.md', '.env', 'docs/config', 'up/new.md', '../new.md']) {
    expect(await ownFile(path)).toBeUndefined();
  }
  expect(await ownFile('tea/green.md')).toBe('new');
  await use('write_file', { path: 'tea/green.md', content: 'green' });
  expect(await ownFile('tea/../tea/green.md')).toBe('made');
  await use('edit_file', { path: 'tea/green.md', old_text: 'green', new_text: 'mint' });
  expect(await ownFile('tea/green.md')).toBe('made');

  await rename(join(folder, 'letter.md'), join(folder, 'tea/green.md'));
  await use('read_file', { path: 'tea/green.md' });
  expect(await ownFile('tea/green.md')).toBeUndefined();
  await use('write_file', { path: 'tea/green.md', content: 'Dear Bob' });
  expect(await ownFile('tea/green.md')).toBeUndefined();
});

test('an ambiguous edit is refused, and a changed file keeps its permissions', async () => {
  await writeFile(join(folder, 'run.sh'), 'a\na\n', { mode: 0o755 });
  await use('read_file', { path: 'run.sh' });
  const edit = { path: 'run.sh', old_text: 'a', new_text: 'b' };
  await expect(use('edit_file', edit)).rejects.toThrow('2 times');
  const all = { ...edit, replace_all: true };
  await expect(use('edit_file', { ...all, new_text: 'a' })).rejects.toThrow('are the same');
  expect(await use('edit_file', all)).toBe('run.sh changed in 2 places.');
  expect(await get('run.sh')).toBe('b\nb\n');
  expect((await stat(join(folder, 'run.sh'))).mode & 0o777).toBe(0o755);
});

test.skipIf(process.platform === 'win32')(
  'a changed file keeps its group and its other names, and a protected one its text',
  async () => {
    const path = join(folder, 'shared.txt');
    const edit = { path: 'shared.txt', old_text: 'old', new_text: 'new' };
    await put('shared.txt', 'old');
    // Only root knows another group for sure.
    const group = process.getuid?.() === 0 ? 12_345 : (process.getgroups?.()[0] ?? -1);
    await chown(path, -1, group);
    await chmod(path, 0o664);
    await use('edit_file', edit);
    expect(await get('shared.txt')).toBe('new');
    expect(await stat(path)).toMatchObject({ gid: group, mode: 0o100664 });

    await put('shared.txt', 'old');
    await link(path, join(folder, 'other.txt'));
    await use('edit_file', edit);
    expect(await get('other.txt')).toBe('new');

    await put('shared.txt', 'old');
    await chmod(path, 0o444);
    await expect(approval('edit_file', edit)).rejects.toThrow('write-protected');
    await expect(use('edit_file', edit)).rejects.toThrow('write-protected');
    expect(await get('shared.txt')).toBe('old');
  },
);

test('a changed file keeps its tags', async ({ skip }) => {
  const python = (code: string) =>
    spawnSync('python3', ['-c', `import os; ${code}`], { cwd: folder, encoding: 'utf8' });
  await put('tea.txt', 'green');
  const tagging = python("os.setxattr('tea.txt', 'user.xdg.tags', b'drinks')");
  skip(tagging.status !== 0, 'This system or disk has no tags, or there is no Python');
  await use('edit_file', { path: 'tea.txt', old_text: 'green', new_text: 'red' });
  expect(await get('tea.txt')).toBe('red');
  expect(python("print(os.getxattr('tea.txt', 'user.xdg.tags'))").stdout).toBe("b'drinks'\n");
});

test.skipIf(process.platform === 'win32')(
  'a new file is made where a link leads, and nobody waits for a pipe',
  async () => {
    await symlink('../shared/tea.txt', join(folder, 'tea.txt'));
    const file = { path: 'tea.txt', content: 'green' };
    const target = join(root, 'shared', 'tea.txt');
    expect(await approval('write_file', file)).toMatchObject({ target, kind: 'act' });
    await use('write_file', file);
    expect(await readFile(target, 'utf8')).toBe('green');
    expect(await get('tea.txt')).toBe('green');

    execFileSync('mkfifo', [join(folder, 'pipe')]);
    const edit = { path: 'pipe', old_text: 'old', new_text: 'new', content: '' };
    for (const name of ['read_file', 'edit_file', 'write_file']) {
      await expect(use(name, edit)).rejects.toThrow('is a pipe');
    }
  },
);

test.each([
  ['2\t  if (milk) {', 'it has line numbers'],
  ['if (milk)  {', 'line 2 is "  if (milk) {", not "if (milk)  {"'],
  ['if (milk) {\n    pour();', 'line 3 is "\\tpour();", not "    pour();"'],
  ['Stir(“hot”)', 'line 5 is "  stir(\\"hot\\");"'],
  ['  }\n  stir("hot");\n}\n}', 'ends with line 6'],
  ['drink();', "isn't in tea.js."],
])('an edit of %j says why it fails: %s', async (old_text, reason) => {
  await put('tea.js', 'function brew() {\n  if (milk) {\n\tpour();\n  }\n  stir("hot");\n}');
  const edit = { path: 'tea.js', old_text, new_text: '' };
  await expect(use('edit_file', edit)).rejects.toThrow(reason);
});

test('access outside the folder needs approval, even through a link', async () => {
  await writeFile(join(root, 'secret.txt'), 'x');
  await writeFile(join(root, 'attached.txt'), 'x');
  await symlink(root, join(folder, 'up'));
  for (const path of ['../secret.txt', join(root, 'secret.txt'), 'up/secret.txt']) {
    expect(await approval('read_file', { path })).toMatchObject({ kind: 'tell' });
    expect(await approval('list_files', { path })).toMatchObject({ kind: 'tell' });
  }
  expect(await approval('read_file', { path: join(root, 'attached.txt') })).toBeNull();
  const content = 'x';
  await mkdir(join(folder, '.git'));
  await symlink('.git', join(folder, 'docs'));
  for (const path of ['up/new.txt', '.git/config', 'docs/config', '../new.txt']) {
    expect(await approval('write_file', { path, content })).toMatchObject({ kind: 'act' });
  }
});

test('what was saved for the task may be read, but nothing else that is there', async () => {
  const place = join(root, 'saved');
  await mkdir(join(place, 'album'), { recursive: true });
  for (const name of ['old.png', 'changed.png']) await writeFile(join(place, name), 'x');
  await writeFile(join(root, 'bill.pdf'), 'x');
  // File systems may round the times of files.
  await setTimeout(50);
  const savedFiles = new SavedFiles(Date.now());
  await setTimeout(50);
  await savedFiles.addFrom(place);
  await savedFiles.add(join(root, 'bill.pdf'));
  tools = fileTools({
    folder,
    readable: [],
    results: root,
    readDocument,
    progress: () => progress,
    savedFiles,
  });
  await mkdir(join(place, 'new'));
  for (const name of ['new/a.png', 'changed.png']) await writeFile(join(place, name), 'y');
  await symlink(join(place, 'old.png'), join(place, 'link.png'));
  await writeFile(join(place, 'album/b.png'), 'y');
  const isFree = async (path: string) =>
    (await approval('read_file', { path: join(root, path) })) === null;
  for (const path of ['bill.pdf', 'saved/changed.png', 'saved/new/a.png', 'saved/album/b.png']) {
    expect(await isFree(path), path).toBe(true);
  }
  for (const path of ['saved/old.png', 'saved/link.png', 'saved/album', 'saved', 'other.pdf']) {
    expect(await isFree(path), path).toBe(false);
  }
  const file = { path: join(place, 'new/a.png.txt'), content: 'x' };
  expect(await approval('write_file', file)).toMatchObject({ kind: 'act' });
});

test('no folder becomes one of Git without a question, which would run what its config names', async () => {
  const isFree = async (path: string) =>
    (await approval('write_file', { path, content: '' }))?.kind === 'write';
  for (const path of ['docs/config', 'docs/head.ts', 'docs/refs/x']) {
    expect(await isFree(path), path).toBe(true);
  }
  for (const path of ['HEAD', 'docs/head', 'GIT~1/config']) {
    expect(await isFree(path), path).toBe(false);
  }
  await mkdir(join(folder, 'docs'));
  await put('docs/HEAD', '');
  expect(await isFree('docs/config')).toBe(false);
});

test('what Git, editors and terminals start by themselves needs a question, but no plain project file', async () => {
  const [programs, scripts] = isWindows ? ['Scripts', 'bin'] : ['bin', 'scripts'];
  await mkdir(join(folder, 'env'));
  await put('env/pyvenv.cfg', '');
  const kindOf = async (path: string) =>
    (await approval('write_file', { path, content: 'x' }))?.kind;
  for (const path of [
    ...['hooks/pre-commit', 'hooks/commit-msg', 'lefthook.yml', 'tea.code-workspace'],
    ...['mise.toml', 'mise/config.toml', `env/${programs}/activate`, 'env/lib/site-packages/a.pth'],
    ...['docs/AGENTS.md', '.env', '.git/.editorconfig'],
  ]) {
    expect(await kindOf(path), path).toBe('act');
  }
  for (const path of [
    'package.json',
    'Makefile',
    'bin/tea',
    'hooks/tea.ts',
    'pre-commit.md',
    'docs/.editorconfig',
    '.env.example',
    `env/${scripts}/a.py`,
  ]) {
    expect(await kindOf(path), path).toBe('write');
  }
});

test('a list of ignored files is plain as long as it only grows and hides nothing that is there', async () => {
  await mkdir(join(folder, 'docs/dist'), { recursive: true });
  await put('docs/dist/tea.pyc', '');
  await put('.gitignore', '*.log\n\n# Tea\npots/\n');
  const kindOf = async (content: string, path = '.gitignore') => {
    const approval_ = await approval('write_file', { path, content });
    return approval_?.kind;
  };
  await use('read_file', { path: '.gitignore' });
  expect(await kindOf('*.log\nbuild/\n\n# Tea\npots/\n*.o\nnode_modules')).toBe('write');
  for (const added of ['dist/', '/docs', '*.py[cod]', 'd*/**', '**/tea.*', '!a.log', '*']) {
    expect(await kindOf(`*.log\n\n# Tea\npots/\n${added}\n`), added).toBe('act');
  }
  expect(await kindOf('*.log\n\n# Tea\n')).toBe('act');
  expect(await kindOf('cups', '.dockerignore')).toBe('write');
  expect(await kindOf('cups', '.git/.gitignore')).toBe('act');
});

test("with the home folder as the agents' folder, what the user's terminal reads and runs needs a question", async () => {
  for (const name of ['HOME', 'USERPROFILE']) vi.stubEnv(name, folder);
  await put('.bashrc', 'for file in ~/shell/*; do . $file; done; . "$HOME/tea.sh"; /a/milk.sh2');
  vi.stubEnv('PATH', `${join(folder, 'tools')}${delimiter}${process.env.PATH}`);
  await renewUserVariables();
  const kindOf = async (path: string) =>
    (await approval('write_file', { path, content: 'x' }))?.kind;
  for (const path of ['shell/a.sh', 'tea.sh', 'profile.d/a.sh', 'tools/tea']) {
    expect(await kindOf(path), path).toBe('act');
  }
  for (const path of ['milk.sh', 'docs/shell/a.sh', 'tools/lib/tea', 'a']) {
    expect(await kindOf(path), path).toBe('write');
  }
});

test.each([
  ['', 'Library/LaunchAgents/a.plist', false],
  ['', 'appdata/Roaming/Startup/a.bat', false],
  ['ann', 'ann/Library/LaunchAgents/a.plist', false],
  ['', 'vimfiles/plugin/a.vim', false],
  ['', 'OneDrive/Dokumente/PowerShell/Microsoft.PowerShell_profile.ps1', false],
  ['', 'docs/Library/a.md', true],
  ['elsewhere', 'Library/a.md', true],
])('with the home folder at "%s", %s is a plain file: %s', async (home, path, isPlain) => {
  for (const name of ['HOME', 'USERPROFILE']) vi.stubEnv(name, join(folder, home));
  expect(await approval('write_file', { path, content: '' })).toMatchObject({
    kind: isPlain ? 'write' : 'act',
  });
});

test.each([
  [{ command: 'node', args: ['tool/server.js'], cwd: '$' }, ['tool/lib/a.js', 'b.js'], ['b.md']],
  [
    { command: 'node', args: ['$/tool/server.js'] },
    ['package.json', 'Node_Modules/a/index.js', 'tool/package.json'],
    ['b.js', 'node_modules/a/readme.md', 'other/package.json'],
  ],
  [{ command: 'python3', args: ['$/tool/server.py'] }, ['tool/server.py', 'tool/a.py'], ['b.py']],
  [{ command: 'uv', args: ['run', '--directory=$/tool', 'a'] }, ['tool/a.toml'], ['b.py']],
  [{ command: 'sh', args: ['-c', 'cd "$/tool" && ./run'] }, ['tool/run'], ['b.py']],
  [{ command: 'uvx', args: ['mcp', 'run', '$/tool/server.py:app'] }, ['tool/a.py'], ['b.py']],
  [{ command: 'sh', args: ['-c', 'python ~/tool/server.py'] }, ['tool/server.py'], ['b.py']],
  [{ command: 'go', args: ['run', '$/tool'] }, ['tool/main.go'], ['b.go']],
  [{ command: '$/tool/run' }, ['tool/run', 'tool/lib/a.js'], ['tool/a.txt', 'b.js']],
  [{ command: 'node', args: ['$/circle/server.js'] }, [], ['b.js']],
  [
    { command: 'files', args: ['$/tool', '$/data/notes.db'] },
    [],
    ['tool/a.js', 'data/a.js', 'package.json'],
  ],
  [{ command: 'a', env: { PYTHONPATH: '$/tool', DATA: '$/data' } }, ['tool/a.py'], ['data/a.py']],
  [{ command: 'node', env: { NODE_OPTIONS: '--require=$/tool/a.js' } }, ['tool/a.js'], ['b.js']],
  [{ command: 'node', args: ['--env-file=$/a.conf', '/b.js'], env: null }, ['a.conf'], ['b.js']],
  [{ command: 'python', args: ['$/tool.txt', '$/b.txt'] }, ['tool.txt'], ['b.txt', 'b.py']],
  [{ command: 'java', args: ['-cp', '$/a/*:$/tool', 'A'] }, ['a/b.jar', 'tool/A.class'], ['b.jar']],
  [
    { command: 'uv', args: ['run', '--with', 'mcp', '--directory', '$/tool', 'a', '--root', '$'] },
    ['tool/a.py', 'pyproject.toml'],
    ['b.py', 'package.json'],
  ],
  [{ command: 'npx', args: ['-y', 'files', '--directory', '$'] }, [], ['tool/a.js']],
  [{ command: 'docker', args: ['run', '-v', '$/tool:/app', 'a'] }, ['tool/a.js'], ['b.js']],
  [
    {
      command: 'docker',
      args: ['run', '-v', '$:/work', '-w', '/work/tool', 'node', 'npm', 'start'],
    },
    ['tool/a.js', 'package.json'],
    ['b.js'],
  ],
  [
    { command: 'docker', args: ['run', '--mount', 'type=bind,src=$,dst=/all', 'files', '/all'] },
    [],
    ['tool/a.js'],
  ],
  [
    { command: 'docker', args: ['run', '--mount', 'type=bind,target=/app,source=$/tool', 'a'] },
    ['tool/a.js'],
    ['b.js'],
  ],
  [{ command: ['node', '$/tool/a.js'] }, [], ['tool/a.js']],
])('of the program of %j are %j, but not %j', async (server, parts, others) => {
  folder = join(root, "Ann's tea, milk");
  vi.stubEnv('HOME', folder);
  vi.stubEnv('USERPROFILE', folder);
  await mkdir(join(folder, 'tool'), { recursive: true });
  // Looking there fails.
  await symlink('circle', join(folder, 'circle'));
  const definition = JSON.parse(JSON.stringify(server), (_, value) =>
    typeof value === 'string' ? value.replaceAll('$', folder) : value,
  );
  const programs = await findPrograms({ notes: definition }, folder);
  tools = fileTools({
    folder,
    readable: [],
    results: root,
    readDocument,
    progress: () => progress,
    programs,
  });
  const kindOf = async (path: string) =>
    (await approval('write_file', { path, content: 'x' }))?.kind;
  for (const path of parts) expect(await kindOf(path), path).toBe('act');
  for (const path of others) expect(await kindOf(path), path).toBe('write');
});

test('files and lines are found', async () => {
  await mkdir(join(folder, 'src/node_modules'), { recursive: true });
  await put('.gitignore', 'b.md');
  await put('src/a.ts', '  const tea = 1;\nconst milk = 2;\n');
  await put('src/node_modules/c.ts', 'tea');
  await put('src/.secret.ts', 'tea');
  await put('b.md', 'Tea (green)');
  await put('c.bin', Buffer.of(0, 1, 2));
  expect(await use('list_files', { pattern: '*.{ts,md}' })).toBe('b.md  11\nsrc/a.ts  33');
  expect(await use('list_files', { pattern: 'src/**/*.ts' })).toBe('src/a.ts  33');
  expect(await use('list_files', { path: 'src', pattern: '*.md' })).toBe('No files.');
  await expect(use('list_files', { path: 'lib' })).rejects.toThrow(/There is no .*lib/);
  expect(await use('search_files', { pattern: 'tea' })).toBe(
    'b.md:1:Tea (green)\nsrc/a.ts:1:  const tea = 1;',
  );
  expect(await use('search_files', { pattern: 'coffee' })).toBe(
    'Nothing found. Other hidden files are searched if glob names them.',
  );
  expect(await use('search_files', { pattern: 'tea', glob: 'src/.*' })).toBe(
    'src/.secret.ts:1:tea',
  );
  const attached = join(root, 'attached.txt');
  await writeFile(attached, 'tea');
  expect(await use('search_files', { pattern: 'tea', path: attached })).toBe('1:tea');
});

test('what Git ignores is found last, and never instead of the rest', async () => {
  await mkdir(join(folder, '.git'));
  await mkdir(join(folder, 'coverage'));
  await put('.gitignore', 'coverage/');
  await put('coverage/report.html', 'tea\n'.repeat(300));
  await put('tea.md', 'tea');
  expect(await use('list_files', {})).toBe('tea.md  3\ncoverage/report.html  1200');
  expect(await use('search_files', { pattern: 'tea' })).toMatch(
    /^tea\.md:1:tea\ncoverage\/report\.html:1:tea\n/,
  );
});

test("hidden files of a repository are searched, but after the user's others, and without ignored ones and packages", async () => {
  execFileSync('git', ['init', '--quiet', folder]);
  for (const path of ['.github/workflows', '.cache', '.venv/lib', 'part/.idea'])
    await mkdir(join(folder, path), { recursive: true });
  await put('.gitignore', '.env\n.cache\nout.yml\n');
  await put('.git/description', 'tea');
  const paths = ['out.yml', '.github/workflows/ci.yml', '.env', '.cache/x.yml', 'part/.idea/a.yml'];
  for (const path of [...paths, '.venv/lib/tea.py', 'tea.yml']) await put(path, 'tea');
  const filesWith = async (input: object) =>
    String(await use('search_files', { pattern: 'tea', ...input })).replaceAll(':1:tea', '');
  const found = 'tea.yml\n.github/workflows/ci.yml\npart/.idea/a.yml\nout.yml';
  expect(await filesWith({})).toBe(found);
  expect(await filesWith({ path: 'part' })).toBe('part/.idea/a.yml');
  expect((await filesWith({ glob: '**' })).split('\n').sort()).toEqual(found.split('\n').sort());
  expect(await filesWith({ glob: '.github/**' })).toBe('.github/workflows/ci.yml');
  expect(await filesWith({ glob: './.env*' })).toBe('.env');
  expect(await filesWith({ glob: '.venv/**' })).toBe('.venv/lib/tea.py');
  expect(await filesWith({ glob: '.git/**' })).toMatch('Nothing found.');
  expect(await use('list_files', {})).toBe('tea.yml  3\nout.yml  3');
  expect(await use('list_files', { pattern: '.env' })).toBe('.env  3');
});

test('names and texts with accents are found however programs wrote them', async () => {
  await put('Küche.md'.normalize('NFD'), 'Tür'.normalize('NFD'));
  await put('Küche.txt', 'Tür'.normalize('NFC'));
  const lines = (found: unknown) => String(found).normalize('NFC').split('\n');
  for (const form of ['NFC', 'NFD']) {
    const pattern = 'Küch?.*'.normalize(form);
    expect(lines(await use('list_files', { pattern }))).toEqual(['Küche.md  5', 'Küche.txt  4']);
    for (const text of ['tür$', '(?<!s)tür'])
      expect(lines(await use('search_files', { pattern: text.normalize(form) }))).toEqual([
        'Küche.md:1:Tür',
        'Küche.txt:1:Tür',
      ]);
  }
});

test.skipIf(process.getuid?.() === 0)(
  'a folder that may not be read is named as such',
  async () => {
    await mkdir(join(folder, 'closed'), { mode: 0 });
    const list = use('list_files', { path: 'closed' });
    await expect(list).rejects.toThrow("The system doesn't let Quelix read");
  },
);

test('files with accents are read and changed however programs wrote them', async () => {
  const there = (path: string) => path.normalize('NFD');
  await mkdir(join(folder, there('Bücher')));
  await put(there('Bücher/Küche.md'), there('Tür und Tor'));
  const path = 'Bücher/Küche.md'.normalize('NFC');
  expect(await use('read_file', { path })).toContain('Tor');
  await use('edit_file', { path, old_text: 'Tür', new_text: 'Müll' });
  expect(await get(there('Bücher/Küche.md'))).toBe(there('Müll und Tor'));
  await use('write_file', { path: 'Bücher/Neu.md', content: 'Tee' });
  expect(await get(there('Bücher/Neu.md'))).toBe('Tee');
});

test.each([
  ['(green', 'Tea (green)'],
  ['^T.a(?! \\(black)', 'Tea (green)'],
  ['thé', 'THÉ glacé'],
  ['1;$', 'price = 1;'],
  ['1;\\r', 'price = 1;'],
  ['1;\\u{0D}', 'price = 1;'],
  ['needle', `${'x'.repeat(250)}needle${'y'.repeat(250)}`],
])('a search for %s finds its line', async (pattern, line) => {
  await put('tea.md', 'Tea (green)\nTea (black)');
  // As Windows programs wrote it.
  await put('menu.csv', Buffer.from('Prix\nTHÉ glacé\n', 'latin1'));
  await put('shop.ini', 'price = 1;\r\ncup = 2;\r\n');
  await put('long.json', `${'x'.repeat(100_000)}needle${'y'.repeat(100_000)}`);
  expect(await use('search_files', { pattern })).toMatch(/^[\w.]+:\d:/);
  expect(await use('search_files', { pattern })).toContain(line);
  expect(String(await use('search_files', { pattern })).split('\n')).toHaveLength(1);
});

test.each([
  [
    'ru-RU',
    'пётр|pdf',
    'c4e0f2e03bc8ecff0a3120ece0ff3bcfb8f2f00a504446',
    ['2:1 мая;Пётр', '3:PDF'],
  ],
  ['ja-JP', '日付', '93fa95743b956996bc0a353b5044468366815b835e0a', ['1:日付;品名']],
])(
  'a search on a system in %s finds words in its older texts',
  async (language, pattern, hex, lines) => {
    vi.stubGlobal('navigator', { language });
    await put('old.csv', Buffer.concat([Buffer.from(hex, 'hex'), Buffer.from('\n')]));
    await put('new.csv', 'Пётр;日付\n');
    const found = String(await use('search_files', { pattern })).split('\n');
    expect(found.sort()).toEqual([
      'new.csv:1:Пётр;日付',
      ...lines.map((line) => `old.csv:${line}`),
    ]);
    // In the older encoding, "и" would end with this letter.
    await put('new.csv', 'или\n');
    expect(await use('search_files', { pattern: 'ё', glob: 'new.csv' })).toMatch('Nothing found.');
  },
);

test('a new text has the byte order mark and the line ends of the old one', async () => {
  const path = 'order.csv';
  await put(path, '\uFEFFDatum;Tee\r\n1.3.;Grün\r\n');
  const shown = await use('read_file', { path });
  expect(shown).toBe(
    'The file begins with a byte order mark, which scripts must skip.\n1\tDatum;Tee\n2\t1.3.;Grün',
  );
  const input = { path, content: 'Datum;Tee\n1.3.;Weiß\n' };
  expect(await approval('write_file', input)).toMatchObject({
    details: 'Line 1:\n \uFEFFDatum;Tee\n-1.3.;Grün\n+1.3.;Weiß',
  });
  expect(await use('write_file', input)).toBe(
    'order.csv written. Its byte order mark and Windows line ends stayed; a command changes that.',
  );
  expect(await get(path)).toBe('\uFEFFDatum;Tee\r\n1.3.;Weiß\r\n');
  await use('write_file', { path, content: 'Datum' });
  expect(await get(path)).toBe('\uFEFFDatum');
});

test('an agent learns the encoding of a file from an old program', async () => {
  await put('menu.csv', Buffer.from('Thé glacé\n', 'latin1'));
  expect(await use('read_file', { path: 'menu.csv' })).toBe(
    "The file's encoding is windows-1252.\n1\tThé glacé",
  );
});

test('a text that is too large to be read whole is read in parts', async () => {
  const read = (part: object) => use('read_file', { path: 'shop.log', ...part });
  await put('shop.log', `${'GET / 200\n'.repeat(2_200_000)}POST /pay 500`);
  expect(await read({ limit: 1 })).toMatch(/^1\tGET \/ 200\n… go on at 2, or .*search_files\.$/);
  expect(await read({ offset: 2_200_000 })).toBe('2200000\tGET / 200\n2200001\tPOST /pay 500');
  expect(await read({ offset: 2_200_002 })).toContain('there are 2200001 lines');

  await put('shop.log', `\n${'é'.repeat(11_000_000)}!\n`);
  const [, column] = /go on at column (\d+)/.exec(String(await read({ offset: 2 }))) ?? [];
  expect(column).toBe('60001');
  expect(await read({ offset: 2, column: 11_000_000 })).toBe('2\té!');
  expect(await read({ offset: 3 })).toContain('there are 2 lines');
});

test('a match at the end of a large file is found', async () => {
  await put('shop.log', `${'GET / 200\n'.repeat(2_200_000)}POST /pay 500\n`);
  expect(await use('search_files', { pattern: '500$' })).toBe('shop.log:2200001:POST /pay 500');
  expect(await use('search_files', { pattern: 'get' })).toMatch(/:200:GET.*\n… .* fewer files\.$/);
  expect(await use('search_files', { pattern: 'get', path: 'shop.log' })).toMatch(
    /^1:GET[\s\S]*\n200:GET.*\n… .* offset 201, /,
  );
});

test('plain text is not written under the name of a document', async () => {
  const write = (path: string) => approval('write_file', { path, content: 'Dear Ann' });
  for (const name of ['letter.docx', 'prices.xlsm']) {
    await expect(write(name)).rejects.toThrow("aren't plain text");
  }
  expect(await write('letter.md')).toMatchObject({ details: expect.stringContaining('Dear Ann') });
});

test('long texts are read in parts, pictures as pictures, and office documents as text', async () => {
  await put('long.txt', Array.from({ length: 3000 }, (_, index) => `line ${index + 1}\n`).join(''));
  expect(await use('read_file', { path: 'long.txt' })).toMatch(
    /2000\tline 2000\n… 3000 lines in all; go on at 2001, .*search_files\.$/,
  );
  expect(await use('read_file', { path: 'long.txt', offset: 3000 })).toBe('3000\tline 3000');
  expect(await use('read_file', { path: 'long.txt', offset: 3001 })).toContain('are 3000 lines');
  await put('one-line.json', `1${'2'.repeat(60_000)}3`);
  expect(await use('read_file', { path: 'one-line.json' })).toMatch(/2\n….*go on at column 60001/);
  expect(await use('read_file', { path: 'one-line.json', column: 60_001 })).toBe('1\t23');
  await put('dot.png', Buffer.of(0x89));
  expect(await use('read_file', { path: 'dot.png' })).toMatchObject({
    picture: join(folder, 'dot.png'),
  });

  await put(
    'prices.xlsx',
    await pack({
      'xl/workbook.xml': `<workbook ${RELATIONS}><sheets><sheet name="Prices" r:id="b"/>
        <sheet name="Stock" r:id="a"/></sheets></workbook>`,
      'xl/_rels/workbook.xml.rels': relations({
        a: 'worksheets/sheet1.xml',
        b: 'worksheets/sheet2.xml',
      }),
      'xl/sharedStrings.xml':
        '<sst><si><r><t>Green </t></r><r><t>tea &amp; milk</t></r></si></sst>',
      'xl/styles.xml': '<styleSheet><cellXfs><xf/><xf numFmtId="14"/></cellXfs></styleSheet>',
      'xl/worksheets/sheet1.xml': '<worksheet><sheetData/></worksheet>',
      'xl/worksheets/sheet2.xml': `<worksheet><sheetData><row><c r="A1" t="s"><v>0</v></c>
        <c r="C1"><v>12.5</v></c><c r="D1" s="1"><v>45292</v></c></row>
        <row r="3"><c r="C3"><f>C1*2</f><v/></c></row></sheetData></worksheet>`,
    }),
  );
  expect(await use('read_file', { path: 'prices.xlsx' })).toBe(
    '1\t--- Sheet Prices\n2\trow1\tGreen tea & milk\t\t12.5\t2024-01-01\n3\trow3\t\t\t=C1*2\n4\t--- Sheet Stock',
  );
  const text = (words: string) =>
    `<p:txBody><a:p><a:r><a:t>${words}</a:t></a:r><a:r><a:t> time</a:t></a:r></a:p></p:txBody>`;
  await put(
    'talk.pptx',
    await pack({
      'ppt/presentation.xml': `<p:presentation ${RELATIONS}><p:sldIdLst><p:sldId r:id="a"/>
        </p:sldIdLst></p:presentation>`,
      'ppt/_rels/presentation.xml.rels': relations({ a: 'slides/slide4.xml' }),
      'ppt/slides/slide4.xml': `<p:sld><p:spTree><p:sp>${text('Tea')}</p:sp><p:graphicFrame><a:tbl>
        <a:tr><a:tc>${text('Tea')}</a:tc><a:tc>${text('Nap')}</a:tc></a:tr></a:tbl></p:graphicFrame>
        </p:spTree></p:sld>`,
    }),
  );
  expect(await use('read_file', { path: 'talk.pptx' })).toBe(
    '1\t--- Slide 1\n2\tTea time\n3\tTea time\tNap time',
  );
});

test('a saved mail is read as its words, and what came with it can be read, too', async () => {
  const base64 = (text: string) => Buffer.from(text).toString('base64');
  const mail = [
    'From: Ada <ada@tea.test>',
    `Subject: =?utf-8?b?${base64('Grüner Tee')}?=`,
    'X-Id: 7',
    'Content-Type: multipart/mixed; boundary=b',
    '',
    '--b',
    'Content-Type: text/html; charset=utf-8',
    'Content-Transfer-Encoding: base64',
    '',
    base64(
      '<head><style>p {}</style></head><p style="color: red">Bitte ausschließlich grünen!</p>',
    ),
    '--b',
    'Content-Disposition: attachment; filename="Liste für Ann.csv"',
    'Content-Transfer-Encoding: base64',
    '',
    base64('tea;2'),
    '--b--',
  ];
  await put('order.eml', mail.join('\r\n'));
  const read = String(await use('read_file', { path: 'order.eml' }));
  expect(read).toMatch(
    /^1\tFrom: Ada <ada@tea.test>\n2\tSubject: Grüner Tee\n3\t\n4\t<p>Bitte ausschließlich grünen!<\/p>\n/,
  );
  const [, path] = /Liste für Ann\.csv\n.*path (.*\.csv)\)/.exec(read) ?? [];
  expect(await use('read_file', { path })).toBe('1\ttea;2');
  expect(await use('search_files', { pattern: 'grünen' })).toMatch(
    /Nothing found\..*\n.*order\.eml/,
  );
});
