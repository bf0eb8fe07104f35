import { spawn } from 'node:child_process';
import { existsSync } from 'node:fs';
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build } from 'esbuild';
import {
  afterAll,
  afterEach,
  beforeAll,
  beforeEach,
  expect,
  onTestFinished,
  test,
  vi,
} from 'vitest';
import { writeWholeFile } from '#disk/whole-file.ts';
import { findFolders } from '#host/folders.ts';
import { lockFolder } from '#loopback/folder-lock.ts';
import { identify } from './process-tree.ts';
import { createBackend } from './supervisor.ts';

const root = fileURLToPath(new URL('../../..', import.meta.url));
// Within the repository, so that the bundle finds its packages.
const bundle = join(root, 'node_modules', '.cache', `agent-backend-${process.pid}.mjs`);

let home: string;
let log: string[];
const notify = vi.fn();

beforeAll(() =>
  build({
    absWorkingDir: root,
    entryPoints: ['standalone/agent-backend/main.ts'],
    outfile: bundle,
    bundle: true,
    platform: 'node',
    format: 'esm',
    packages: 'external',
  }),
);
afterAll(() => rm(bundle, { force: true }));

beforeEach(async () => {
  home = await mkdtemp(join(tmpdir(), 'quelix-backend-'));
  log = [];
  notify.mockClear();
});
afterEach(() => rm(home, { recursive: true, force: true, maxRetries: 10 }));

function findTestFolders() {
  return findFolders({ platform: 'linux', env: {}, home });
}

/** Runs the real backend, or `script` in its place. */
async function supervise(script?: string, times = {}) {
  const file = join(home, 'backend.mjs');
  if (script) await writeFile(file, script);
  const write = (text: string) => void log.push(text);
  const backend = createBackend(
    { folders: findTestFolders(), log: { info: write, warn: write, error: write }, notify },
    {
      program: {
        command: process.execPath,
        parameters: [script ? file : bundle],
        isOwn: !script,
      },
      surroundings: () => ({
        pageOrigin: 'https://page.test',
        broker: { url: 'http://127.0.0.1:1', capability: 'broker-secret' },
        proxy: 'http://me:password@proxy.test:80',
      }),
      times: { firstLookMs: 30, endLimitMs: 300, ...times },
    },
  );
  onTestFinished(() => backend.stop());
  return backend;
}

const outcomes = () => notify.mock.calls.map(([, result]) => result);
const pidOnDisk = async () =>
  JSON.parse(await readFile(findTestFolders().backendPort, 'utf8')).pid as number;

const HEALTHY = `
  import { createServer } from 'node:http';
  import { appendFileSync } from 'node:fs';
  const server = createServer((request, response) => {
    response.end('{}');
    if (request.url === '/die') { console.error('Out of memory'); process.exit(3); }
  }).listen(Number(process.env.QUELIX_BACKEND_PORT), '127.0.0.1', () =>
    appendFileSync(new URL('starts', import.meta.url), process.pid + '\\n'),
  );
  // Another test may have taken the port.
  server.on('error', ({ message }) => { console.error(message); process.exit(1); });
`;
const starts = async () =>
  (await readFile(join(home, 'starts'), 'utf8')).trim().split('\n').map(Number);

test('the real backend starts once for simultaneous callers, answers page and host, and ends', async () => {
  const backend = await supervise();
  const { operations } = backend;
  const [first, second] = await Promise.all([backend.start(), backend.start()]);
  expect(first).toEqual({ success: true, port: expect.any(Number) });
  expect(second).toBe(first);
  expect(notify.mock.calls).toEqual([['backend-ready', first]]);

  const port = await operations['get-backend-port']?.();
  const capability = await operations['get-local-control-capability']?.();
  const runs = `http://localhost:${port}/runs`;
  const headers = { 'X-Quelix-Local-Capability': String(capability) };
  expect((await fetch(runs, { headers })).status).toBe(200);
  expect((await fetch(runs)).status).toBe(401);
  expect(await backend.hasUnfinishedRuns()).toBe(false);

  const pid = await vi.waitFor(pidOnDisk);
  if (process.platform === 'linux') {
    // The agents' commands can read it.
    const environment = await readFile(`/proc/${pid}/environ`, 'utf8');
    expect(environment).toContain(`QUELIX_BACKEND_PORT=${port}`);
    expect(environment).not.toContain(capability);
    expect(environment).not.toContain('broker-secret');
  }
  await backend.stop();
  expect(await identify(pid)).toBeNull();
  expect(existsSync(findTestFolders().backendPort)).toBe(false);
  expect(await operations['get-backend-port']?.()).toBe(0);
  expect(log.join()).not.toContain(capability);
});

test('two applications with the same data get in each other’s way only until one has ended', async () => {
  const backend = await supervise();
  const unlock = await lockFolder(join(findTestFolders().settings, 'backend'));
  expect(await backend.start()).toEqual({
    success: false,
    error: 'Another Quelix is using this data. Close it, then try again.',
  });
  unlock();
  expect(await backend.start()).toMatchObject({ success: true });
});

test('a restart replaces the process', async () => {
  const backend = await supervise(HEALTHY);
  await backend.start();
  expect(await backend.operations['restart-backend']?.()).toMatchObject({ success: true });
  const [before = 0, after = 0] = await starts();
  expect(await identify(before)).toBeNull();
  expect(await identify(after)).not.toBeNull();
  expect(log).toContain('[BACKEND] Backend restart completed successfully');
});

test('a backend that crashes is restarted once, and then given up', async () => {
  const backend = await supervise(HEALTHY);
  const die = async () =>
    fetch(`http://127.0.0.1:${await backend.operations['get-backend-port']?.()}/die`);
  await backend.start();
  await die();
  await vi.waitFor(() => expect(outcomes()).toHaveLength(2));
  expect(outcomes()[1]).toMatchObject({ success: true });

  await die();
  await vi.waitFor(() => expect(outcomes()).toHaveLength(3));
  expect(outcomes()[2]).toEqual({
    success: false,
    error: 'The agent backend ended unexpectedly: Out of memory',
  });
  expect(await starts()).toHaveLength(2);
  // The user can still restart it.
  expect(await backend.start()).toMatchObject({ success: true });
});

test('a backend that fails to start reports the reason, without its secrets', async () => {
  const backend = await supervise(`
    const { QUELIX_LOCAL_CAPABILITY, QUELIX_BROKER_CAPABILITY, HTTPS_PROXY } = process.env;
    console.error('First line');
    console.error('No module', QUELIX_LOCAL_CAPABILITY, QUELIX_BROKER_CAPABILITY, HTTPS_PROXY);
    process.exit(1);
  `);
  const result = await backend.start();
  const hidden = 'No module *** *** http://***@proxy.test:80';
  expect(result).toEqual({
    success: false,
    error: `The agent backend could not start: ${hidden}`,
  });
  // Node 22 has warnings of its own about the proxy.
  const told = log.filter((line) => /^BACKEND: (?!\(node:|\(Use `node)/.test(line));
  expect(told).toEqual([
    ...['BACKEND: First line', `BACKEND: ${hidden}`],
    ...['BACKEND: First line', `BACKEND: ${hidden}`],
  ]);
});

test('a backend that never answers and ignores requests to quit is killed, with its children', async () => {
  const backend = await supervise(`
    import { spawn } from 'node:child_process';
    import { writeFileSync } from 'node:fs';
    process.on('SIGTERM', () => {});
    const start = (options) => spawn(process.execPath, ['-e', 'setInterval(() => {}, 1000)'], options).pid;
    const started = [process.pid, start({}), start({ detached: true })];
    writeFileSync(new URL('starts', import.meta.url), started.join('\\n'));
  `);
  const starting = backend.start();
  await vi.waitFor(async () => expect(await starts()).toHaveLength(3));
  const now = Date.now() + 5 * 60_000;
  vi.useFakeTimers({ toFake: ['Date'], now, shouldAdvanceTime: true });
  onTestFinished(() => void vi.useRealTimers());
  expect(await starting).toEqual({
    success: false,
    error: 'The agent backend does not answer',
  });
  for (const pid of await starts()) {
    await vi.waitFor(async () => expect(await identify(pid)).toBeNull());
  }
});

test('only the exact process left by an earlier run is ended', async () => {
  const sleepers = [1, 2].map(() =>
    spawn(process.execPath, ['-e', 'setInterval(() => {}, 1000)'], { detached: true }),
  );
  onTestFinished(() => {
    for (const sleeper of sleepers) sleeper.kill('SIGKILL');
  });
  const [leftOver, stranger] = await Promise.all(
    sleepers.map(async ({ pid = 0 }) => await identify(pid)),
  );
  const record = findTestFolders().backendPort;
  const backend = await supervise(HEALTHY);

  await writeWholeFile(record, JSON.stringify({ port: 5001, ...stranger, startedAt: 'once' }));
  await backend.start();
  expect(await identify(stranger?.pid ?? 0)).not.toBeNull();

  await vi.waitFor(async () => expect(await pidOnDisk()).not.toBe(stranger?.pid));
  await writeWholeFile(record, JSON.stringify({ port: 5001, ...leftOver }));
  await backend.operations['restart-backend']?.();
  expect(await identify(leftOver?.pid ?? 0)).toBeNull();
});

test('stopping during a start leaves nothing behind', async () => {
  const backend = await supervise(HEALTHY, { firstLookMs: 60_000 });
  const starting = backend.start();
  const [pid = 0] = await vi.waitFor(starts);
  await backend.stop();
  expect(await starting).toMatchObject({ success: false });
  expect(await identify(pid)).toBeNull();
  expect(notify).not.toHaveBeenCalled();
});
