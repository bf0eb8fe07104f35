import { createHash } from 'node:crypto';
import { access, mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { buffer } from 'node:stream/consumers';
import { fileURLToPath } from 'node:url';
import { create } from 'tar';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { pack } from '#documents/testing.ts';
import { findFolders } from '#host/folders.ts';
import { identify } from '#host/services/backend/index.ts';
import { listenOnLoopback } from '#loopback/listen.ts';
import { findRelease } from '../../../resources/scripts/releases.mjs';
import { createRuntimes } from './runtimes.ts';

const scripts = fileURLToPath(new URL('../../../resources/scripts', import.meta.url));

/** Behaves like the real uv, and records its arguments. */
const UV = `#!/bin/sh
echo "$*" >> "$HOME/asked"
echo "Working on $1" >&2
if [ -e "$HOME/offline" ]; then echo "No connection" >&2; exit 2; fi
if [ -e "$HOME/slow" ]; then sleep 60; fi
case "$1" in
  python) mkdir -p "$UV_PYTHON_INSTALL_DIR/cpython" ;;
  sync) mkdir -p "$UV_PROJECT_ENVIRONMENT/bin" && touch "$UV_PROJECT_ENVIRONMENT/bin/python" ;;
esac
`;

let home: string;
let folders: ReturnType<typeof findFolders>;
const notify = vi.fn();
const onInstalled = vi.fn();

beforeEach(async () => {
  home = await mkdtemp(join(tmpdir(), 'quelix-runtimes-'));
  folders = findFolders({ platform: 'linux', env: {}, home });
  vi.stubEnv('HOME', home);
  vi.clearAllMocks();
});
afterEach(async () => {
  vi.unstubAllEnvs();
  await rm(home, { recursive: true, force: true, maxRetries: 10 });
});

/** Serves small programs like the publishers' sites. Archives can be `spoilt` on the way. */
async function publish() {
  const source = join(home, 'source', 'uv-any');
  await mkdir(source, { recursive: true });
  for (const name of ['uv', 'uvx']) await writeFile(join(source, name), UV, { mode: 0o755 });
  const uv = await buffer(create({ gzip: true, cwd: join(home, 'source') }, ['uv-any']));
  const bun = await pack({ 'bun-any/bun': '#!/bin/sh\n' });

  const site = { address: '', spoilt: false, downloads: [] as string[] };
  const bunFile = basename(findRelease('bun', 'http://any').archive);
  const server = createServer((request, response) => {
    const path = request.url ?? '';
    const digest = (bytes: Buffer) => createHash('sha256').update(bytes).digest('hex');
    if (path.endsWith('.sha256')) {
      return response.end(`${digest(uv)} *${basename(path, '.sha256')}\n`);
    }
    if (path.endsWith('SHASUMS256.txt')) {
      return response.end(`${'0'.repeat(64)}  other.zip\n${digest(bun)}  ${bunFile}\n`);
    }
    site.downloads.push(basename(path).split('-')[0] ?? '');
    if (path.endsWith('.zip')) return response.end(bun);
    return response.end(site.spoilt ? Buffer.concat([uv, Buffer.from('x')]) : uv);
  });
  const port = await listenOnLoopback(server);
  onTestFinished(() => void server.close());
  site.address = `http://127.0.0.1:${port}`;
  return site;
}

async function prepare({ version = '1.0.0', outside = true } = {}) {
  const site = await publish();
  const outsideBackend = outside ? join(home, 'backend') : null;
  if (outsideBackend) {
    await mkdir(outsideBackend, { recursive: true });
    await writeFile(join(outsideBackend, 'uv.lock'), 'version = 1');
  }
  const log = { info() {}, warn() {}, error() {} };
  const open = (version: string) =>
    createRuntimes(
      { folders, log, notify },
      { version, outsideBackend, scripts, onInstalled, site: site.address },
    );
  return { site, open, runtimes: open(version) };
}

const notices = (name: string) =>
  notify.mock.calls.filter(([given]) => given === name).map(([, payload]) => payload);
const asked = async () => (await readFile(join(home, 'asked'), 'utf8')).trim().split('\n');

test('the built-in backend needs no installation, and none is shown', async () => {
  const { runtimes } = await prepare({ outside: false });
  expect(await runtimes.needsInstallation()).toBe(false);
  expect(await runtimes.provide()).toEqual({ success: true });
  expect(notify).not.toHaveBeenCalled();
  expect(await readFile(folders.installedVersion, 'utf8')).toBe('1.0.0');
  await vi.waitFor(() => expect(onInstalled).toHaveBeenCalledTimes(1));
});

test("an outside backend's requirements are installed once, and later only the new ones", async () => {
  const { site, runtimes, open } = await prepare();
  expect(await runtimes.needsInstallation()).toBe(true);
  const [first, second] = await Promise.all([runtimes.provide(), runtimes.provide()]);
  expect([first, second]).toEqual([{ success: true }, { success: true }]);
  expect(site.downloads).toEqual(['uv', 'bun']);
  expect(await asked()).toEqual(['python install', 'sync --frozen --no-dev']);
  await Promise.all(['uv', 'uvx', 'bun'].map((name) => access(join(folders.programs, name))));
  expect(notify.mock.calls[0]).toEqual([
    'update-notification',
    {
      type: 'version-update',
      currentVersion: '1.0.0',
      previousVersion: 'none',
      reason: 'version file not exist',
    },
  ]);
  expect(notify.mock.calls[1]).toEqual(['install-dependencies-start']);
  expect(notices('install-dependencies-log')).toContainEqual({
    type: 'stderr',
    data: 'Working on sync',
  });
  expect(notify.mock.lastCall).toEqual(['install-dependencies-complete', { success: true }]);
  expect(await runtimes.needsInstallation()).toBe(false);

  notify.mockClear();
  await runtimes.provide();
  expect(notify).not.toHaveBeenCalled();

  await writeFile(join(home, 'backend', 'uv.lock'), 'version = 2');
  await open('2.0.0').provide();
  expect(notices('update-notification')).toMatchObject([
    { previousVersion: '1.0.0', reason: 'version not match' },
  ]);
  expect(await asked()).toHaveLength(3);
  expect(site.downloads).toHaveLength(2);
});

test('a download with a wrong checksum is never installed', async () => {
  const { site, runtimes } = await prepare();
  site.spoilt = true;
  const result = await runtimes.provide();
  expect(result).toEqual({ success: false, error: expect.stringContaining('checksum') });
  expect(notify.mock.lastCall).toEqual(['install-dependencies-complete', result]);
  await expect(access(join(folders.programs, 'uv'))).rejects.toThrow();
  expect(onInstalled).not.toHaveBeenCalled();

  site.spoilt = false;
  expect(await runtimes.provide()).toEqual({ success: true });
});

test('a failed installation reports its last error line, and continues from there', async () => {
  const { site, runtimes } = await prepare();
  await writeFile(join(home, 'offline'), '');
  expect(await runtimes.provide()).toEqual({ success: false, error: 'No connection' });
  expect(await runtimes.needsInstallation()).toBe(true);
  await rm(join(home, 'offline'));
  expect(await runtimes.provide()).toEqual({ success: true });
  expect(site.downloads).toEqual(['uv', 'bun']);
});

test('an aborted installation can be repeated, but only one can run at a time', async () => {
  const { runtimes, open } = await prepare();
  const status = () => runtimes.operations['get-installation-status']?.();
  await writeFile(join(home, 'slow'), '');
  const result = runtimes.provide();
  await vi.waitFor(asked);
  expect(await status()).toMatchObject({ isInstalling: true, hasLockFile: true });
  const other = open('1.0.0');
  expect(await other.provide()).toEqual({
    success: false,
    error: 'Another installation is running',
  });
  await runtimes.stop();
  expect(await result).toMatchObject({ success: false });

  // As a crash would leave it.
  const gone = { ...(await identify(process.pid)), startedAt: 'long ago' };
  await writeFile(join(folders.runtimes, 'installing'), JSON.stringify(gone));
  expect(await status()).toMatchObject({ isInstalling: false, hasLockFile: false });
  await rm(join(home, 'slow'));
  expect(await other.provide()).toEqual({ success: true });
});
