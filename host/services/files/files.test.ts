/*
 * Tests the operations that the page can call, on real files in a temporary home folder, with the
 * system's shell functions and the dialogs replaced. Before each test a new service starts and the
 * folder "work" is declared as a preview root. Files put into "work" are therefore accepted, while
 * files right in the home folder are outside until the user hands them over. Most tests write
 * files with one helper, call operations by name with another, and compare the answers or what is
 * left on disk.
 */
import {
  chmod,
  mkdir,
  mkdtemp,
  readdir,
  readFile,
  realpath,
  rm,
  symlink,
  truncate,
  writeFile,
} from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, dirname, join } from 'node:path';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { findFolders } from '#host/folders.ts';
import { createFiles } from './index.ts';

/**
 * Calls of vi.mock are moved above the imports, so the object that its factory returns has to be
 * created there as well.
 */
const shell = vi.hoisted(() => ({
  openAddress: vi.fn(async () => {}),
  openPath: vi.fn(async () => {}),
  showInFolder: vi.fn(async () => {}),
  // A plain function, since no test looks at its calls. The conversion of documents asks for the
  // locale before it starts a worker.
  systemLocale: () => 'en-US',
}));
vi.mock('#host/platform/index.ts', () => shell);

/**
 * The part before the @ names this user's folders, which is why paths below contain "ann".
 */
const user = 'ann@example.test';
/**
 * By default the user picks nothing: null stands for a cancelled dialog, and 2 is neither the
 * folder button (0) nor the archive button (1).
 */
const dialogs = {
  ask: vi.fn(async () => 2),
  chooseFiles: vi.fn(async (): Promise<string[] | null> => null),
  chooseFolder: vi.fn(async (): Promise<string | null> => null),
};

let home: string;
let work: string;
let files: ReturnType<typeof createFiles>;

beforeEach(async () => {
  // This clears the recorded calls but keeps answers set by mockResolvedValue. A test that needs a
  // default answer has to run before those that change it, or set it itself.
  vi.clearAllMocks();
  // The temporary folder may itself lie behind a link, as on macOS. The tests compare whole paths,
  // so they start from the real one.
  home = await realpath(await mkdtemp(join(tmpdir(), 'files-')));
  onTestFinished(() => rm(home, { recursive: true }));
  // The service must exist before "ask" can use it, and "work" must exist before it is declared,
  // since roots have to be directories.
  start();
  work = join(home, 'work');
  await mkdir(work);
  await ask('declare-preview-roots', [work]);
});

/**
 * Calling this again within a test acts as a restart: what the service held in memory is gone,
 * while the files in the home folder stay.
 */
function start() {
  const folders = findFolders({ platform: 'linux', env: {}, home });
  const log = { info() {}, warn() {}, error() {} };
  files = createFiles(
    { folders, log, notify() {} },
    {
      appFolder: join(home, 'app'),
      pageOrigin: 'https://page.test',
      documentScript: new URL('data:text/javascript,throw new Error("damaged")'),
      // Shows up in the folder name "account-7" for pasted files.
      account: () => '7',
      window: () => dialogs,
    },
  );
}

type Operations = Required<ReturnType<typeof createFiles>['operations']>;

/**
 * Being async, this turns an error that an operation throws at once into a rejection, so tests can
 * handle both kinds alike.
 */
async function ask<Name extends keyof Operations>(
  name: Name,
  ...parameters: Parameters<Operations[Name]>
): Promise<Awaited<ReturnType<Operations[Name]>>> {
  // The compiler can't match the parameters with an operation picked by a generic name. The
  // signature above still checks each call.
  const operation = files.operations[name] as (...parameters: unknown[]) => never;
  return operation(...parameters);
}

/**
 * The default content is 4 bytes long, and tests that compare sizes count on it. Missing parent
 * folders are made, so names may contain slashes.
 */
async function put(name: string, content: string | Uint8Array = 'text', folder = work) {
  const path = join(folder, name);
  await mkdir(dirname(path), { recursive: true });
  await writeFile(path, content);
  return path;
}

test('a picked file can be read at once, but not the files next to it', async () => {
  // Put beside "work", so that nothing but the user's choice can make it readable.
  const picked = await put('a.txt', 'picked', home);
  dialogs.chooseFiles.mockResolvedValue([picked]);
  const answer = await ask('select-file', { filters: [{ name: 'Text', extensions: ['txt'] }] });
  expect(answer).toEqual({
    success: true,
    files: [{ filePath: picked, fileName: 'a.txt' }],
    fileCount: 1,
  });
  expect(dialogs.chooseFiles).toHaveBeenCalledWith(
    expect.objectContaining({ extensions: ['txt'], multiple: true }),
  );
  expect(await ask('read-file', picked)).toMatchObject({ success: true, size: 6 });
  // Same folder, but never chosen: a choice covers the file and not its surroundings.
  expect(await ask('read-file', await put('b.txt', 'not picked', home))).toEqual({
    success: false,
    error: 'Preview file is outside the active workspace',
  });
});

test('a cancelled folder dialog is reported as cancelled', async () => {
  const answer = await ask('select-file', { properties: ['openDirectory'] });
  expect(answer).toEqual({ success: false, canceled: true });
  expect(dialogs.chooseFolder).toHaveBeenCalledOnce();
});

// The page can claim any path. What counts is the earlier call of fileDropped, and a page load
// makes that void.
test('only files that were dropped on the current page are accepted', async () => {
  const path = await put('a.txt', 'dropped', home);
  const drop = () => ask('process-dropped-files', [{ name: 'a.txt', path }]);
  const refused = { success: false, error: 'No valid file paths found' };
  expect(await drop()).toEqual(refused);
  files.fileDropped(path);
  expect(await drop()).toMatchObject({ success: true, files: [{ filePath: path }] });
  files.pageLoaded();
  expect(await drop()).toEqual(refused);
});

test("a pasted file can be read after a restart, too, and its name can't lead out of the folder", async () => {
  const saved = await ask('save-pasted-file', '../../ä b.png', new Uint8Array([1, 2]));
  if (!saved.success) throw new Error(saved.error);
  // Each run of characters that aren't kept becomes one underscore: the first slash gives one, and
  // the second slash, the "ä" and the space together give another.
  expect(saved.fileName).toBe('.._.._b.png');
  // The stored name starts with date, time and a UUID, so two pasted files of the same name don't
  // collide.
  expect(basename(saved.filePath)).toMatch(/^\d{8}-\d{6}-[\da-f-]{36}-\.\._\.\._b\.png$/);
  expect(dirname(saved.filePath)).toBe(join(home, '.quelix/backend/uploads/account-7'));
  expect(await ask('read-file-as-data-url', saved.filePath)).toBe('data:image/png;base64,AQI=');
  // The new service has to accept the file again from what is on disk, because the old one's
  // memory is gone.
  start();
  expect(await ask('read-file-as-data-url', saved.filePath)).toBe('data:image/png;base64,AQI=');
});

// Each draft gets a file of its own, under the same visible name but at another path.
test('a pasted file that the user also gives to another draft is copied', async () => {
  const pasted = await ask('save-pasted-file', 'tea.txt', new TextEncoder().encode('Tea'));
  if (!pasted.success) throw new Error(pasted.error);
  dialogs.chooseFiles.mockResolvedValue([pasted.filePath]);
  // Without this, the drop below would be refused before any copy is made.
  files.fileDropped(pasted.filePath);
  const drop = [{ name: 'tea.txt', path: pasted.filePath }];
  for (const answer of [await ask('select-file'), await ask('process-dropped-files', drop)]) {
    // A failed answer leaves this undefined, so the test fails at the next line instead of on a
    // type error.
    const [given] = answer.success ? answer.files : [];
    expect(given?.fileName).toBe('tea.txt');
    expect(given?.filePath).not.toBe(pasted.filePath);
    expect(await ask('read-file', given?.filePath ?? '')).toMatchObject({ success: true, size: 3 });
  }
});

// The first value is the button pressed in the question dialog. The capital letters of
// "plugin.ZIP" show that the case of the extension doesn't matter.
test.each([
  [0, 'plugin', { source_kind: 'directory', display_name: 'plugin' }],
  [1, 'plugin.ZIP', { source_kind: 'archive', display_name: 'plugin.ZIP' }],
])('an agent plugin is chosen as a folder or an archive', async (button, name, expected) => {
  const path = join(home, name);
  if (button === 0) await mkdir(path);
  else await put(name, 'zip', home);
  dialogs.ask.mockResolvedValue(button);
  dialogs.chooseFolder.mockResolvedValue(path);
  // Both dialogs would give the same path, so the source kind in the answer has to follow from the
  // button.
  dialogs.chooseFiles.mockResolvedValue([path]);
  const answer = await ask('select-agent-plugin-source');
  expect(answer).toEqual({ canceled: false, source_path: path, ...expected });
});

test('an agent plugin of another type is refused', async () => {
  dialogs.ask.mockResolvedValue(1);
  dialogs.chooseFiles.mockResolvedValue([await put('plugin.tar')]);
  await expect(ask('select-agent-plugin-source')).rejects.toThrow(
    'Selected Agent Plugin source has an invalid type',
  );
});

test('a large file is only read as far as its preview needs it', async () => {
  // The header and 600 rows take 4 + 600 × 4 = 2404 bytes, which is more than the 500 rows that a
  // preview returns.
  const path = await put('large.csv', `a,b\n${'1,2\n'.repeat(600)}`);
  // Extends the file to 3 GiB of zero bytes without writing them. Reading it whole would be slow
  // or fail, so the byte counts below show where reading stops.
  await truncate(path, 3 * 1024 ** 3);
  // The CSV preview stops at 2 MiB, and the text preview below at 1 MiB unless it is asked for
  // less.
  expect(await ask('read-csv-preview', path)).toMatchObject({
    columns: ['a', 'b'],
    rows: { length: 500 },
    truncated: true,
    bytesRead: 2_097_152,
    totalBytes: 3 * 1024 ** 3,
  });
  expect(await ask('read-text-preview', path, 3)).toMatchObject({ content: 'a,b', bytesRead: 3 });
  expect(await ask('read-text-preview', path)).toMatchObject({ bytesRead: 1_048_576 });
  expect(await ask('read-file', path)).toMatchObject({ success: false });
  // The message carries the file's size and the limit, here 3 GiB and 25 MiB in bytes.
  await expect(ask('read-file-as-data-url', path)).rejects.toThrow(
    'Failed to read file: FILE_PREVIEW_TOO_LARGE:3221225472:26214400',
  );
});

// The sizes probe the limits: 1,048,577 is one byte over 1 MiB and 20,971,521 one byte over 20
// MiB. A CSV file is sent to its own reader even at 10 bytes.
test.each([
  ['md', 10, 'x'.repeat(10)],
  ['md', 1_048_577, 'FILE_PREVIEW_REQUIRES_BOUNDED_READER:bounded-text'],
  ['csv', 10, 'FILE_PREVIEW_REQUIRES_BOUNDED_READER:bounded-csv'],
  ['docx', 20_971_521, 'FILE_PREVIEW_BLOCKED:too-large:20971521:20971520'],
  ['xls', 10, 'x'.repeat(10)],
])(
  'a file of type %s with %i bytes is opened according to the policy',
  async (type, size, expected) => {
    const path = await put(`a.${type}`, 'x'.repeat(size));
    // Turns a refusal into its message, so one comparison serves both the rows with content and
    // those with an error.
    const answer = await ask('open-preview-file', type, path).catch((error) => error.message);
    expect(answer).toBe(expected);
  },
);

test('an office document that cannot be converted is not shown as raw bytes', async () => {
  // The content doesn't decide the outcome: the worker script given in "start" throws as soon as
  // it runs.
  const path = await put('a.docx', 'PK\0\0');
  await expect(ask('open-preview-file', 'docx', path)).rejects.toThrow(
    'Document preview conversion failed',
  );
});

test.each([
  ['https://example.test/a.txt', 'Preview metadata requires a local file'],
  ['.', 'Preview target is not a file'],
  ['/etc/hostname', 'Preview file is outside the active workspace'],
])('%s has no metadata', async (path, message) => {
  await expect(ask('get-preview-metadata', path)).rejects.toThrow(message);
});

test("a workspace's files are found by their relative paths, except links and special files", async () => {
  await put('b/B.TXT');
  await put('a.txt');
  await put('secret.txt', 'secret', home);
  await symlink(join(home, 'secret.txt'), join(work, 'link.txt'));
  // "a.txt" is asked for in three forms but may appear once. The link, the folder "b" and the path
  // that leads out of the workspace are left out without an error.
  const asked = [
    'b/B.TXT',
    './a.txt',
    'a.txt',
    '../secret.txt',
    'link.txt',
    'b',
    join(work, 'a.txt'),
  ];
  const found = await ask('get-workspace-file-list', work, asked);
  // The answer is in order of path, not in the order asked: "b/B.TXT" came first in the request.
  expect(found.map((file) => [file.relativePath, file.type, file.size])).toEqual([
    ['a.txt', 'txt', 4],
    ['b/B.TXT', 'txt', 4],
  ]);
  // The home folder holds a file of this name, but it was never declared as a root.
  await expect(ask('get-workspace-file-list', home, ['a.txt'])).rejects.toThrow('outside');
  // A list that is too long is refused as a whole, not cut short.
  await expect(ask('get-workspace-file-list', work, Array(501).fill('a'))).rejects.toThrow(
    'Invalid workspace file resolver request',
  );
});

test('the output of a project is listed with its tasks, and may be read', async () => {
  // Asking for the path doesn't require any files there; "put" makes the folders that are missing.
  const folder = await ask('get-project-folder-path', user, 'p1');
  await put('task_7/result.md', 'done', folder);
  // One case each for a hidden file, a tool's folder and a hidden folder further down.
  for (const name of ['.hidden', 'node_modules/x.js', 'task_7/.git/config']) {
    await put(name, 'no', folder);
  }
  // If the listing followed links, the files of this folder would appear in the result.
  await symlink('/etc', join(folder, 'link'));
  const found = await ask('get-project-file-list', user, 'p1');
  // The task's id is taken from the folder name "task_7".
  expect(found).toMatchObject([
    { relativePath: 'task_7/result.md', task_id: '7', project_id: 'p1', type: 'md' },
  ]);
  expect(await ask('read-file', found[0]?.path ?? '')).toMatchObject({ success: true });
  // A project without output is an empty list, while an id that would lead to another folder is an
  // error.
  expect(await ask('get-project-file-list', user, 'p2')).toEqual([]);
  await expect(ask('get-project-file-list', user, '..')).rejects.toThrow();
});

test("a Space's own folder is made again when it was tidied away, but never one that the user chose", async () => {
  // Nothing has made this folder yet, so success means that declaring it did.
  const own = join(home, 'quelix', 'ann', 'space_s1');
  await expect(ask('declare-preview-roots', [own])).resolves.toEqual({ success: true, roots: 1 });
  // The call of join resolves the "..", so this is "disk" right in the home folder. It is missing
  // as well, but lies outside "quelix" and is not made.
  const chosen = join(home, 'quelix', '..', 'disk');
  await expect(ask('declare-preview-roots', [chosen])).rejects.toThrow('must be directories');
});

test("a task's files and logs are deleted, and nothing else", async () => {
  const folder = await ask('get-project-folder-path', user, 'p1');
  await put('task_7/deep/a.txt', 'a', folder);
  // A neighbour in the same project, which has to survive the deletion.
  await put('task_8/a.txt', 'a', folder);
  const log = await put('ann/task_7/zarno_logs/run.log', 'log', join(home, '.quelix'));
  expect(await ask('get-zarno-log-file-list', user, '7')).toMatchObject([{ path: log }]);
  // The answer names both folders, whether or not there was something to delete.
  const path = { dirPath: join(folder, 'task_7'), logPath: join(home, '.quelix/ann/task_7') };
  expect(await ask('delete-task-files', user, '7', 'p1')).toEqual({ success: true, path });
  expect(await readdir(folder)).toEqual(['task_8']);
  // The task's whole log folder is gone, not just the file in it.
  expect(await readdir(join(home, '.quelix/ann'))).toEqual([]);
  // Deleting again is no exception but an unsuccessful answer with the same paths.
  expect(await ask('delete-task-files', user, '7', 'p1')).toEqual({ success: false, path });
  await expect(ask('delete-task-files', user, '..', 'p1')).rejects.toThrow();
});

test("replacing a project with a link can't redirect deletions or listings", async () => {
  await put('task_7/a.txt');
  await mkdir(join(home, 'quelix/ann'), { recursive: true });
  // The link leads to an accepted root that has a "task_7" of its own, so neither the root check
  // nor a missing folder could explain the refusals below.
  await symlink(work, join(home, 'quelix/ann/project_p1'));
  expect(await ask('get-project-file-list', user, 'p1')).toEqual([]);
  expect(await ask('delete-task-files', user, '7', 'p1')).toMatchObject({ success: false });
  // The answer alone wouldn't prove it, so the file behind the link is read again.
  expect(await readFile(join(work, 'task_7/a.txt'), 'utf8')).toBe('text');
});

test('backups of changed and deleted files are found, oldest first', async () => {
  const changed = await put('a.txt');
  const gone = join(work, 'gone.txt');
  // Newest first on purpose, so that the order found below can't come from the order of writing.
  // The third name lacks the full date and time and doesn't count as a backup.
  const backups = ['a.txt.20250102_000000.bak', 'a.txt.20240102_000000.bak', 'a.txt.2024.bak'];
  for (const name of [...backups, 'gone.txt.20240102_000000.bak']) await put(name, 'old');
  // This file exists and the next one has a backup, yet both are reported as absent: the answer
  // doesn't reveal what lies outside the workspace.
  const outside = await put('a.txt', 'secret', home);
  const goneOutside = join(home, 'gone.txt');
  await put('gone.txt.20240102_000000.bak', 'secret', home);
  const found = await ask('review-list-backups', [changed, gone, outside, goneOutside]);
  expect(
    found.map(({ backups, ...file }) => [file, backups.map(({ path }) => basename(path))]),
  ).toEqual([
    [{ path: changed, exists: true, size: 4 }, [backups[1], backups[0]]],
    [{ path: gone, exists: false, size: null }, ['gone.txt.20240102_000000.bak']],
    [{ path: outside, exists: false, size: null }, []],
    [{ path: goneOutside, exists: false, size: null }, []],
  ]);
});

test('documents and folders are opened, but programs are only shown in their folder', async () => {
  const executable = await put('tool', '#!/bin/sh');
  // Here the execute bit marks the program, as its name has no extension. The two files in the
  // loop below have no such bit and are recognised by name.
  await chmod(executable, 0o755);
  const refused = {
    success: false,
    error: 'Executable files cannot be opened from an agent result',
  };
  expect(await ask('open-local-file', executable)).toEqual(refused);
  for (const name of ['a.desktop', 'a.terminal']) {
    expect(await ask('open-local-file', await put(name))).toEqual(refused);
  }
  expect(await ask('open-local-file', work)).toEqual({
    success: false,
    error: 'Path is not a file',
  });
  expect(shell.openPath).not.toHaveBeenCalled();
  // Once for each of the three programs. The folder was refused without being shown.
  expect(shell.showInFolder).toHaveBeenCalledTimes(3);

  const document = await put('a.pdf');
  expect(await ask('open-local-file', document)).toEqual({ success: true });
  expect(await ask('reveal-local-path', work)).toEqual({ success: true });
  // Revealing a folder opens the folder itself, which is why "work" is among the opened paths.
  expect(shell.openPath.mock.calls).toEqual([[document], [work]]);
});

test.each([
  ['a.txt', 'Invalid local path'],
  ['/none-of-this-name', 'Path does not exist'],
  ['/etc', 'Path is outside the active workspace'],
])('%s is not revealed', async (path, error) => {
  // The three operations check paths in the same way, so they have to give the same messages.
  for (const name of ['reveal-local-path', 'reveal-in-folder', 'open-local-file'] as const) {
    expect(await ask(name, path)).toEqual({ success: false, error });
  }
});

test("an editor's address for a path is correct whatever the name contains", async () => {
  // The name holds characters that would end or split an address if they stayed as they are, such
  // as the question mark that begins a query.
  const path = await put('a "b" & c?.txt');
  expect(await ask('open-in-ide', path, 'vscode')).toEqual({ success: true });
  expect(shell.openAddress).toHaveBeenCalledWith(
    `vscode://file${work}/a%20%22b%22%20%26%20c%3F.txt`,
  );
  // The cast gets a name past the compiler that the page could still send at run time.
  expect(await ask('open-in-ide', path, 'notepad' as 'vscode')).toEqual({
    success: false,
    error: 'Unsupported editor',
  });
});
