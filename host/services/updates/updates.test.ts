/*
 * Exercises createUpdates with real files and, except where fetch is replaced, a loopback HTTP
 * server. Each test gets a temporary home; publish serves a feed together with the package in
 * `bytes`, and open turns the operations into plain calls. The tests judge the outcome by notify,
 * restartInto and what is left on disk. release takes its checksum from `bytes`, so a test that
 * packs other content has to do so before it calls release.
 */
import { createHash } from 'node:crypto';
import { mkdir, mkdtemp, readdir, readFile, rm, symlink, writeFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { buffer } from 'node:stream/consumers';
import { create } from 'tar';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { findFolders } from '#host/folders.ts';
import { findInstalledVersion, startProgramIn } from '#host/versions.mjs';
import { listenOnLoopback } from '#loopback/listen.ts';
import { createUpdates } from './updates.ts';

const here = `${process.platform}-${process.arch}`;
const program = 'dist/host/main.js';
const good = 'console.log("1.0.0")';

let home: string;
/**
 * Starts out empty because the first test table calls release while the module loads, before
 * beforeEach has packed anything.
 */
let bytes: Buffer = Buffer.alloc(0);
const notify = vi.fn();
const restartInto = vi.fn();

beforeEach(async () => {
  home = await mkdtemp(join(tmpdir(), 'quelix-updates-'));
  // Nothing compresses the archive, so it stays above 3 MB. That leaves something to cut off after
  // 100,000 bytes and lets a download arrive in several chunks.
  bytes = await pack({ [program]: good, page: 'x'.repeat(3_000_000) });
  vi.clearAllMocks();
});
afterEach(() => rm(home, { recursive: true, force: true }));

/** Makes a package. A content that begins with "->" is a link. */
async function pack(files: Record<string, string>, options = {}): Promise<Buffer> {
  const cwd = await mkdtemp(join(home, 'content-'));
  for (const [name, content] of Object.entries(files)) {
    await mkdir(dirname(join(cwd, name)), { recursive: true });
    if (content.startsWith('->')) await symlink(content.slice(2), join(cwd, name));
    else await writeFile(join(cwd, name), content);
  }
  return buffer(create({ cwd, preservePaths: true, ...options }, Object.keys(files)));
}

function open(feed: string | null, { version = '0.9.9', folder = home } = {}) {
  const folders = findFolders({ platform: 'linux', env: {}, home });
  const log = { info() {}, warn() {}, error() {} };
  const options = { running: { version, folder }, feed, restartInto };
  const { operations, ...updates } = createUpdates({ folders, log, notify }, options);
  return {
    check: async () => operations['request-update-check']?.(),
    download: async () => operations['begin-update-download']?.(),
    install: async () => operations['install-update-and-quit']?.(),
    ...updates,
    packages: () => readdir(folders.updates),
    folders,
  };
}

async function publish(feed: unknown) {
  const server = createServer((request, response) => {
    if (request.url === '/feed.json') return response.end(JSON.stringify(feed));
    if (request.url === '/gone.tar.gz') return response.writeHead(404).end();
    // The cut package announces its full length too, so the client can tell that the body ended
    // early.
    response.writeHead(200, { 'Content-Length': bytes.length });
    if (request.url === '/cut.tar.gz') {
      return response.write(bytes.subarray(0, 100_000), () => response.destroy());
    }
    return response.end(bytes);
  });
  const port = await listenOnLoopback(server);
  onTestFinished(() => {
    server.closeAllConnections();
    server.close();
  });
  return open(`http://127.0.0.1:${port}/feed.json`);
}

/**
 * The relative address is resolved against the feed's, giving /quelix.tar.gz on the same server.
 * `more` replaces single fields of the package.
 */
const release = (version: string, more = {}) => {
  const sha256 = createHash('sha256').update(bytes).digest('hex');
  return { version, packages: { [here]: { url: 'quelix.tar.gz', sha256, ...more } } };
};

const none = { update: false, version: '0.9.9' };
// 0.10.0 has to count as newer than 0.9.9, although it sorts before it as text. An expected null
// stands for a feed that readFeed rejects; a feed without a package for this computer is valid.
test.each([
  ['a newer version', release('0.10.0'), { update: true, version: '0.9.9', newVersion: '0.10.0' }],
  ['the running version', release('0.9.9'), none],
  ['an older version', release('0.9.8'), none],
  ['nothing for this computer', { version: '2.0.0', packages: {} }, none],
  ['something that is no feed', { version: 2 }, null],
  ['a package without a checksum', release('2.0.0', { sha256: '' }), null],
])('the feed has %s', async (_what, feed, expected) => {
  const updates = await publish(feed);
  expect(await updates.check()).toEqual(expected);
  expect(notify.mock.calls).toEqual(expected ? [['update-available', expected]] : []);
});

test('without a feed there is no update', async () => {
  // Unlike after a failed check, the page is told that there is no update, although the result is
  // null as well.
  expect(await open(null).check()).toBeNull();
  expect(notify.mock.calls).toEqual([['update-available', none]]);
});

test('a feed that could be tampered with is not requested', async () => {
  const fetched = vi.spyOn(globalThis, 'fetch');
  onTestFinished(() => fetched.mockRestore());
  expect(await open('http://releases.test/feed.json').check()).toBeNull();
  expect(fetched).not.toHaveBeenCalled();
});

test('a feed is followed to other places, but not through one where it could be tampered with', async () => {
  const fetched = vi.spyOn(globalThis, 'fetch');
  onTestFinished(() => fetched.mockRestore());
  const goOnAt = (location: string) => new Response(null, { status: 302, headers: { location } });
  // The first check uses up the redirect and the release. The second is sent on to plain http,
  // which request refuses before it fetches again, so the count below stays at 3.
  fetched
    .mockResolvedValueOnce(goOnAt('/latest.json'))
    .mockResolvedValueOnce(Response.json(release('1.0.0')))
    .mockResolvedValueOnce(goOnAt('http://mirror.test/feed.json'));
  const updates = open('https://releases.test/feed.json');
  expect(await updates.check()).toMatchObject({ newVersion: '1.0.0' });
  expect(await updates.check()).toBeNull();
  const { href } = new URL(String(fetched.mock.calls[1]?.[0]));
  expect(href).toBe('https://releases.test/latest.json');
  expect(fetched).toHaveBeenCalledTimes(3);
});

test('an update is downloaded once, with its progress, and installed', async () => {
  const updates = await publish(release('1.0.0'));
  await expect(updates.install()).rejects.toThrow('No update has been downloaded');
  // No check came first, so the download reads the feed itself. The second call gets the promise
  // of the first, which is why update-downloaded is sent once.
  await Promise.all([updates.download(), updates.download()]);
  const percents = notify.mock.calls
    .filter(([name]) => name === 'update-progress')
    .map(([, { percent }]) => percent);
  // The first chunk is reported at once, since reportedAt starts at 0, and later ones at most
  // every 100 ms. A final report of 100 is therefore not certain.
  expect(percents.length).toBeGreaterThan(0);
  expect(percents.every((percent) => percent > 0 && percent <= 100)).toBe(true);
  expect(notify.mock.calls.filter(([name]) => name === 'update-downloaded')).toHaveLength(1);

  await Promise.all([updates.install(), updates.install()]);
  const installed = startProgramIn(join(updates.folders.versions, '1.0.0'));
  expect(restartInto.mock.calls).toEqual([[{ version: '1.0.0', program: installed }]]);
  expect(await readFile(installed, 'utf8')).toBe(good);
  // Its page hasn't come up yet.
  expect(findInstalledVersion(updates.folders.versions)).toBeNull();

  // install computes the checksum again each time, so a package altered after its download is
  // noticed before it is unpacked.
  await writeFile(join(updates.folders.updates, '1.0.0.tar.gz'), 'something else');
  await expect(updates.install()).rejects.toThrow('changed');
  expect(restartInto).toHaveBeenCalledTimes(1);
});

/**
 * These follow the entry with '..' in the archive, so much is left to unpack when that one is met.
 * None of it may remain in the versions folder.
 */
const manyFiles = Object.fromEntries(Array.from({ length: 500 }, (_, n) => [`page/${n}`, 'x']));
test.each([
  [
    'crashes when it is loaded',
    { [program]: 'throw new TypeError("No such door")' },
    /No such door/,
  ],
  ['contains another version', { [program]: 'console.log("0.9.0")' }, /0\.9\.0/],
  ['contains a link', { [program]: good, page: '->/etc' }, /page/],
  ['leads out of its folder', { '../outside.js': '', ...manyFiles }, /'\.\.'/],
])('an update that %s is not installed', async (_what, files, message) => {
  bytes = await pack(files);
  const updates = await publish(release('1.0.0'));
  // This succeeds because the checksum was taken from the same faulty package. The problem only
  // shows in install.
  await updates.download();
  await expect(updates.install()).rejects.toThrow(message);
  expect(await readdir(updates.folders.versions)).toEqual([]);
  expect(restartInto).not.toHaveBeenCalled();
});

test('a version opens from now on when its page has come up, and replaces older ones', async () => {
  const { versions, updates } = open(null).folders;
  // An `opened` file marks a version whose page has come up. 1.0.0 and 1.1.0 lack it.
  const files = ['0.9.0/opened', '1.0.0/package.json', '1.1.0/package.json', '1.2.0/opened'];
  for (const file of files) {
    await mkdir(dirname(join(versions, file)), { recursive: true });
    await writeFile(join(versions, file), '');
  }
  await mkdir(updates);
  await writeFile(join(updates, '1.0.0.tar.gz'), '');
  const openFrom = async (version: string, folder: string) => {
    const updates = open(null, { version, folder });
    await updates.pageOpened();
    await updates.removeOld();
  };

  // Started by a developer, although a newer version is installed.
  await openFrom('0.9.5', home);
  // 0.9.0 is older than the running version, and 1.0.0 and 1.1.0 have never opened, so just 1.2.0
  // stays.
  expect(await readdir(versions)).toEqual(['1.2.0']);
  // Packages are judged by their version alone: 1.0.0 is newer than 0.9.5 and stays, but goes
  // below once 1.3.0 runs.
  expect(await readdir(updates)).toEqual(['1.0.0.tar.gz']);

  await mkdir(join(versions, '1.3.0'));
  await openFrom('1.3.0', join(versions, '1.3.0'));
  expect(await readdir(versions)).toEqual(['1.3.0']);
  expect(findInstalledVersion(versions)).toBe('1.3.0');
  expect(await readdir(updates)).toEqual([]);

  // The checkout has caught up.
  await openFrom('1.3.0', home);
  // The installed 1.3.0 is no newer than the same version running from elsewhere, so it goes too.
  expect(await readdir(versions)).toEqual([]);
});

test.each([
  ['a package that is not the announced one', { sha256: '0'.repeat(64) }, /checksum/],
  ['a package that is gone', { url: 'gone.tar.gz' }, /404/],
  ['a package that is cut off', { url: 'cut.tar.gz' }, /terminated/],
])('%s is reported and not kept', async (_what, more, message) => {
  const updates = await publish(release('1.0.0', more));
  await updates.check();
  await expect(updates.download()).rejects.toThrow(message);
  expect(notify.mock.lastCall).toEqual([
    'update-error',
    { message: expect.stringMatching(message), error: expect.stringMatching(message) },
  ]);
  // The folder exists by then, and the .part file is deleted however the download fails.
  expect(await updates.packages()).toEqual([]);
  await expect(updates.install()).rejects.toThrow('No update has been downloaded');
});
