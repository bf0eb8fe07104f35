/*
 * Drives the update operations against a real server on the loopback interface that offers a feed
 * and one package. `publish` starts the server and returns the operations that `open` has bound to
 * its feed; the tests then check, download and install. Results are judged by what the operations
 * return, what `notify` was told and which file `restartInto` was given. Both mocks are shared by
 * the tests and cleared before each, while the home folder is always a new one.
 */
import { createHash } from 'node:crypto';
import { mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { findFolders } from '#host/folders.ts';
import { listenOnLoopback } from '#loopback/listen.ts';
import { createUpdates } from './updates.ts';

const bytes = Buffer.alloc(3_000_000, 'new version');
const sha256 = createHash('sha256').update(bytes).digest('hex');
/**
 * The key under which a feed lists the package for this computer, such as `linux-x64`.
 */
const here = `${process.platform}-${process.arch}`;

let home: string;
const notify = vi.fn();
const restartInto = vi.fn();

beforeEach(async () => {
  home = await mkdtemp(join(tmpdir(), 'quelix-updates-'));
  vi.clearAllMocks();
});
afterEach(() => rm(home, { recursive: true, force: true }));

function open(feed: string | null) {
  // A fixed platform and an empty environment keep the folders independent of the computer that
  // runs the test.
  const folders = findFolders({ platform: 'linux', env: {}, home });
  const log = { info() {}, warn() {}, error() {} };
  const options = { version: '0.9.9', feed, restartInto };
  const { operations } = createUpdates({ folders, log, notify }, options);
  return {
    // The `async` wrappers turn an error that is thrown at once into a rejection, so tests can
    // treat both alike.
    check: async () => operations['request-update-check']?.(),
    download: async () => operations['begin-update-download']?.(),
    install: async () => operations['install-update-and-quit']?.(),
    // Rejects if the folder doesn't exist, so an empty list means that it was created and holds
    // nothing.
    packages: () => readdir(join(folders.userData, 'updates')),
  };
}

async function publish(feed: unknown) {
  const server = createServer((request, response) => {
    if (request.url === '/feed.json') return response.end(JSON.stringify(feed));
    if (request.url !== '/quelix.tar.gz') return response.writeHead(404).end();
    response.writeHead(200, { 'Content-Length': bytes.length });
    return response.end(bytes);
  });
  const port = await listenOnLoopback(server);
  // Registers with the running test, so `publish` can only be called within one. Open connections
  // are ended first because `close` may otherwise wait for them.
  onTestFinished(() => {
    server.closeAllConnections();
    server.close();
  });
  return open(`http://127.0.0.1:${port}/feed.json`);
}

/**
 * The relative address is resolved against that of the feed. `more` comes last, so it can replace
 * the address or the checksum.
 */
const release = (version: string, more = {}) => ({
  version,
  packages: { [here]: { url: 'quelix.tar.gz', sha256, ...more } },
});

const none = { update: false, version: '0.9.9' };
// Versions are compared by number, not as text, where `0.10.0` would come before `0.9.9`. A valid
// feed without an update gives `none` and tells the page so; an unusable one gives null and no
// notice.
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
  expect(await open(null).check()).toBeNull();
  // Unlike after an unusable feed, the page does get an answer here, though the result is null as
  // well.
  expect(notify.mock.calls).toEqual([['update-available', none]]);
});

test('a feed that could be tampered with is not requested', async () => {
  const fetched = vi.spyOn(globalThis, 'fetch');
  onTestFinished(() => fetched.mockRestore());
  expect(await open('http://releases.test/feed.json').check()).toBeNull();
  expect(fetched).not.toHaveBeenCalled();
});

test('an update is downloaded once, with its progress, and handed over complete', async () => {
  const updates = await publish(release('1.0.0'));
  await expect(updates.install()).rejects.toThrow('No update has been downloaded');
  // Two downloads at the same time must lead to one `update-downloaded`. Neither needs a check
  // before it.
  await Promise.all([updates.download(), updates.download()]);
  const percents = notify.mock.calls
    .filter(([name]) => name === 'update-progress')
    .map(([, { percent }]) => percent);
  expect(percents.length).toBeGreaterThan(0);
  expect(percents.every((percent) => percent > 0 && percent <= 100)).toBe(true);
  expect(notify.mock.calls.filter(([name]) => name === 'update-downloaded')).toHaveLength(1);

  await updates.install();
  const file = restartInto.mock.lastCall?.[0];
  expect(bytes.equals(await readFile(file))).toBe(true);

  // The file is examined again at each install, so a change after the download is noticed and
  // `restartInto` isn't called a second time.
  await writeFile(file, 'something else');
  await expect(updates.install()).rejects.toThrow('changed');
  expect(restartInto).toHaveBeenCalledTimes(1);
});

// The false checksum has the 64 digits of a real one, so the feed is accepted and the failure
// comes with the download. The server answers 404 for any other path than its two.
test.each([
  ['a package that is not the announced one', { sha256: '0'.repeat(64) }, /checksum/],
  ['a package that is gone', { url: 'gone.tar.gz' }, /404/],
])('%s is reported and not kept', async (_what, more, message) => {
  const updates = await publish(release('1.0.0', more));
  await updates.check();
  await expect(updates.download()).rejects.toThrow(message);
  expect(notify.mock.lastCall).toEqual([
    'update-error',
    { message: expect.stringMatching(message), error: expect.stringMatching(message) },
  ]);
  expect(await updates.packages()).toEqual([]);
  await expect(updates.install()).rejects.toThrow('No update has been downloaded');
});
