import { once } from 'node:events';
import { mkdir, mkdtemp, readdir, readFile, rm, symlink, writeFile } from 'node:fs/promises';
import { createServer, type IncomingHttpHeaders } from 'node:http';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { buffer, text } from 'node:stream/consumers';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { fromBuffer } from 'yauzl';
import { findFolders } from '#host/folders.ts';
import { listenOnLoopback } from '#loopback/listen.ts';
import { createLogs } from './logs.ts';

const EMAIL = 'ada@example.com';

let home: string;
let folders: ReturnType<typeof findFolders>;
let savedPath: string;
const log = { info: vi.fn(), warn: vi.fn(), error: vi.fn() };
const chooseSavePath = vi.fn(async (): Promise<string | null> => savedPath);

beforeEach(async () => {
  home = await mkdtemp(join(tmpdir(), 'quelix-logs-'));
  folders = findFolders({ platform: 'linux', env: {}, home });
  savedPath = join(home, 'saved');
});
afterEach(async () => {
  vi.clearAllMocks();
  await rm(home, { recursive: true });
});

function open() {
  const service = createLogs(
    { folders, log },
    { version: '1.2.3', account: () => '7', window: () => ({ chooseSavePath }) },
  );
  const operations = service.operations;
  return {
    exportLog: operations['export-log'] ?? expect.fail(),
    exportDiagnostics: operations['export-diagnostics'] ?? expect.fail(),
    uploadLog: operations['upload-log'] ?? expect.fail(),
  };
}

async function write(path: string, content: string): Promise<void> {
  await mkdir(dirname(path), { recursive: true });
  await writeFile(path, content);
}

async function unzip(archive: Buffer): Promise<Record<string, string>> {
  const zip = await new Promise<import('yauzl').ZipFile>((resolve, reject) =>
    fromBuffer(archive, { lazyEntries: true }, (error, opened) =>
      error ? reject(error) : resolve(opened),
    ),
  );
  const files: Record<string, string> = {};
  zip.on('entry', (entry) =>
    zip.openReadStream(entry, async (_, stream) => {
      files[entry.fileName] = await text(stream);
      zip.readEntry();
    }),
  );
  zip.readEntry();
  await once(zip, 'end');
  return files;
}

/** Writes a task's log, and links to files that must not leave the computer. */
async function writeTaskLog(): Promise<string> {
  const folder = folders.taskLog(EMAIL, 'one');
  await write(join(folder, 'zarno_logs', 'agent.log'), 'thinking');
  await write(join(home, 'private', 'key'), 'hunter2');
  await symlink(join(home, 'private', 'key'), join(folder, 'key'));
  await symlink(join(home, 'private'), join(folder, 'private'));
  return folder;
}

test('the log is saved where the user chooses, with the older file first', async () => {
  await write(folders.log, '[info]new\n[info]token=hunter2\n');
  await write(`${folders.log}.1`, '[info]old\n');
  expect(await open().exportLog()).toEqual({ success: true, savedPath });
  expect(await readFile(savedPath, 'utf8')).toBe('[info]old\n[info]new\n[info]token=***\n');
});

test('an export with nothing to save, or that is cancelled, writes nothing', async () => {
  const { exportLog, exportDiagnostics } = open();
  expect(await exportLog()).toEqual({ success: false, error: 'no log file' });
  expect(await exportLog('zarno', EMAIL)).toEqual({ success: false, error: 'no log file' });
  expect(chooseSavePath).not.toHaveBeenCalled();

  chooseSavePath.mockResolvedValueOnce(null);
  expect(await exportDiagnostics({ description: 'Broken', steps: '' })).toEqual({
    success: false,
    canceled: true,
    error: 'Export cancelled',
  });
  expect(await readdir(home)).toEqual([]);
});

test("one user's task logs are saved, without following links", async () => {
  await writeTaskLog();
  await write(join(folders.taskLog('bob@example.com', 'two'), 'agent.log'), 'of somebody else');
  expect(await open().exportLog('zarno', EMAIL)).toMatchObject({ success: true });
  expect(await unzip(await readFile(savedPath))).toEqual({
    'task_one/zarno_logs/agent.log': 'thinking',
  });
});

test("the journals of an account's runs are saved and uploaded, without secrets", async () => {
  const cloud = await startCloud(200);
  const { exportLog, uploadLog } = open();
  await write(join(folders.journals, 'account-7/one.jsonl'), '{"output":"password=hunter2 ok"}\n');
  await write(join(folders.journals, 'account-8/two.jsonl'), '{"output":"of somebody else"}\n');
  const journal = { 'task_one/journal.jsonl': '{"output":"password=*** ok"}\n' };

  expect(await exportLog('zarno', EMAIL)).toMatchObject({ success: true });
  expect(await unzip(await readFile(savedPath))).toEqual(journal);
  const upload = (taskId: string) => uploadLog(EMAIL, taskId, cloud.url, 'hunter2');
  expect(await upload('one')).toMatchObject({ success: true });
  expect(await upload('two')).toMatchObject({ error: 'Log folder not found' });
  cloud.close();
  const file = cloud.received[0]?.form.get('file') as File;
  expect(await unzip(Buffer.from(await file.arrayBuffer()))).toEqual(journal);
});

test('diagnostics contain the report and the log, without secrets', async () => {
  await write(folders.log, '[error]BACKEND: Authorization: Bearer hunter2\n');
  await write(folders.globalEnv, 'KEY=hunter2');
  await open().exportDiagnostics({ description: 'It broke', steps: 'Click' });
  const files = await unzip(await readFile(savedPath));
  expect(Object.keys(files)).toEqual(['bug_report.txt', 'quelix.log']);
  for (const part of ['It broke', 'Click', '1.2.3', process.arch]) {
    expect(files['bug_report.txt']).toContain(part);
  }
  expect(files['quelix.log']).toContain('[error]BACKEND: ');
  expect(files['quelix.log']).not.toContain('hunter2');
});

test('a place that can’t be written to is reported, and nothing is left behind', async () => {
  await write(folders.log, '[info]new\n');
  await mkdir(savedPath);
  expect(await open().exportLog()).toMatchObject({ success: false });
  expect((await readdir(home)).sort()).toEqual(['.config', 'saved']);
});

async function startCloud(status: number) {
  const received: { url?: string; headers: IncomingHttpHeaders; form: FormData }[] = [];
  const server = createServer(async (request, response) => {
    const { url, headers } = request;
    const body = new Uint8Array(await buffer(request));
    const type = { 'content-type': headers['content-type'] ?? '' };
    received.push({ url, headers, form: await new Response(body, { headers: type }).formData() });
    response.writeHead(status).end('{"id":7}');
  });
  const port = await listenOnLoopback(server);
  const url = `http://127.0.0.1:${port}`;
  return { url, received, close: () => server.close() };
}

test("a task's log is uploaded to the cloud each time it is requested", async () => {
  const folder = await writeTaskLog();
  const cloud = await startCloud(200);
  const { uploadLog } = open();
  const answers = await Promise.all(
    [1, 2].map(() => uploadLog(EMAIL, '../one', `${cloud.url}/`, 'hunter2')),
  );
  cloud.close();
  expect(answers).toEqual(Array(2).fill({ success: true, data: { id: 7 } }));

  const [sent] = cloud.received;
  expect(sent?.url).toBe('/api/chat/logs');
  expect(sent?.headers.authorization).toBe('Bearer hunter2');
  expect(sent?.form.get('task_id')).toBe('one');
  const file = sent?.form.get('file') as File;
  expect(file.name).toBe('task_one.zip');
  expect(await unzip(Buffer.from(await file.arrayBuffer()))).toEqual({
    'task_one/zarno_logs/agent.log': 'thinking',
  });
  expect(await readdir(dirname(folder))).toEqual(['task_one']);
});

test('a failed upload reports the reason without the token, and leaves no archive behind', async () => {
  const folder = await writeTaskLog();
  const cloud = await startCloud(201);
  const { uploadLog } = open();
  const cases: [Parameters<typeof uploadLog>, string][] = [
    [[EMAIL, 'one', cloud.url, ''], 'Missing required parameters'],
    [[EMAIL, '../', cloud.url, 'hunter2'], 'Invalid task ID'],
    [[EMAIL, 'two', cloud.url, 'hunter2'], 'Log folder not found'],
    [[EMAIL, 'one', cloud.url, 'hunter2'], 'The server answered 201'],
    [[EMAIL, 'one', cloud.url, 'hunter2\nX: y'], '***'],
  ];
  for (const [parameters, error] of cases) {
    expect(await uploadLog(...parameters)).toEqual({
      success: false,
      error: expect.stringContaining(error),
    });
  }
  // That there are no logs is no news to anybody.
  const logged = cases.filter(([, error]) => error !== 'Log folder not found');
  expect(log.error.mock.calls.map(([line]) => line)).toEqual(
    logged.map(([, error]) => expect.stringContaining(error)),
  );
  cloud.close();
  expect(JSON.stringify(log.error.mock.calls)).not.toContain('hunter2');
  expect(await readdir(dirname(folder))).toEqual(['task_one']);
});
