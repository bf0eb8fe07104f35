/*
 * Runs a real server on loopback over a temporary folder and checks how it answers ranges, HEAD
 * requests, refused paths, foreign headers and a client that leaves early. Most requests go
 * through one helper, which turns a file name into a local file address, has the server translate
 * that into an HTTP address and sends the request. The folder, the server and the collected
 * warnings are shared, so they are set up once before the tests and removed after them.
 */
import { once } from 'node:events';
import { mkdtemp, realpath, rm, truncate, writeFile } from 'node:fs/promises';
import { get, type IncomingMessage, type RequestOptions, request } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { setTimeout } from 'node:timers/promises';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { toLocalFileTwin, toLocalFileUrl } from '#bridge/local-file-address.ts';
import { type AcceptedFile, createAcceptedPaths } from './accepted-paths.ts';
import { createLocalFileServer } from './local-file-server.ts';

const pageOrigin = 'https://page.test';
let folder: string;
let server: ReturnType<typeof createLocalFileServer>;
const warnings: string[] = [];

beforeAll(async () => {
  folder = await realpath(await mkdtemp(join(tmpdir(), 'server-')));
  await writeFile(join(folder, 'ten.txt'), '0123456789');
  await writeFile(join(folder, 'empty.png'), '');
  await writeFile(join(folder, 'large.mp4'), '');
  // Extends the empty file with zeros to 5 GiB, usually without filling the disk. The size is
  // beyond 32 bits, so offsets that were cut to 32 bits would show.
  await truncate(join(folder, 'large.mp4'), 5 * 1024 ** 3);
  const accepted = createAcceptedPaths({ appFolder: join(folder, 'app') });
  await accepted.declareRoots([folder]);
  const log = { info() {}, warn: (line: string) => warnings.push(line), error() {} };
  server = createLocalFileServer({ accepted, pageOrigin, log });
});
afterAll(async () => {
  await server.stop();
  await rm(folder, { recursive: true });
});

/**
 * Resolves once the headers have arrived and leaves the body for the test to read. If the server
 * finds no address, the empty string is no valid URL and the request throws, which fails the test.
 */
async function ask(path: string, options: RequestOptions = {}): Promise<IncomingMessage> {
  const address = await server.find(toLocalFileUrl(join(folder, path)));
  const [response] = await once(request(address ?? '', options).end(), 'response');
  return response;
}

// The file has ten bytes, so the last valid position is 9: an end of 99 is cut to 9, and the last
// three bytes start at 10 - 3 = 7. Several ranges in one header are answered with the whole file,
// hence 200 and no Content-Range.
test.each([
  [undefined, 200, '0123456789', undefined],
  ['bytes=2-4', 206, '234', 'bytes 2-4/10'],
  ['bytes=7-', 206, '789', 'bytes 7-9/10'],
  ['bytes=7-99', 206, '789', 'bytes 7-9/10'],
  ['bytes=-3', 206, '789', 'bytes 7-9/10'],
  ['bytes=-99', 206, '0123456789', 'bytes 0-9/10'],
  ['bytes=10-', 416, 'Range Not Satisfiable', 'bytes */10'],
  ['bytes=4-2', 416, 'Range Not Satisfiable', 'bytes */10'],
  ['bytes=-0', 416, 'Range Not Satisfiable', 'bytes */10'],
  ['bytes=0-1,3-4', 200, '0123456789', undefined],
])('the range %s is answered with %i', async (range, status, body, contentRange) => {
  const response = await ask('ten.txt', { headers: range ? { range } : {} });
  expect(response.statusCode).toBe(status);
  expect(response.headers).toMatchObject({
    'accept-ranges': 'bytes',
    'content-type': 'text/plain',
    'content-length': String(body.length),
  });
  expect(response.headers['content-range']).toBe(contentRange);
  expect(await text(response)).toBe(body);
});

test('the end of a video is sent without its beginning', async () => {
  const response = await ask('large.mp4', { headers: { range: 'bytes=-4' } });
  // The size is 5 * 1024 ** 3 = 5368709120, so the last four bytes start at 5368709116.
  expect(response.headers['content-range']).toBe('bytes 5368709116-5368709119/5368709120');
  expect(await text(response)).toBe('\0\0\0\0');
});

test.each([
  ['ten.txt', '10'],
  ['empty.png', '0'],
])('a HEAD request for %s returns its size only', async (path, size) => {
  const response = await ask(path, { method: 'HEAD' });
  expect([response.statusCode, response.headers['content-length']]).toEqual([200, size]);
  expect(await text(response)).toBe('');
});

// Surplus "../" at the root are dropped, so the second path ends up outside the folder. The empty
// name is the folder itself: it exists but is no file, which gives another text than a missing
// one.
test.each([
  ['none.txt', 404, 'File Not Found'],
  [`${'../'.repeat(20)}etc/passwd`, 403, 'Forbidden'],
  ['', 404, 'Not Found'],
])('"%s" is refused with %i', async (path, status, body) => {
  const response = await ask(path);
  expect([response.statusCode, await text(response)]).toEqual([status, body]);
});

// The line break in the name would otherwise start a second log line that looks like a genuine
// entry.
test('a blocked file is logged in one line', async () => {
  await ask('a\n[info]b');
  expect(warnings.at(-1)).toBe(
    `[PROTOCOL] Security: Blocked local file (missing): ${folder}/a [info]b`,
  );
});

// Browsers send the word "null" as the origin of pages without one of their own, such as sandboxed
// frames, so it must not count as a missing header.
test.each([
  [{ host: 'evil.test' }, 403],
  [{ origin: 'https://evil.test' }, 403],
  [{ origin: 'null' }, 403],
  [{ origin: pageOrigin }, 200],
])('a request with %j is answered with %i', async (headers, status) => {
  expect((await ask('ten.txt', { headers })).statusCode).toBe(status);
});

test('a file is closed if the client disconnected before it was open', async () => {
  const accepted = createAcceptedPaths({ appFolder: folder });
  let leave = () => {};
  const opened = new Promise<AcceptedFile>((resolve) => {
    // Opens the file through a second instance, because this method now replaces the original one.
    // The client then leaves, and the pause gives the server time to notice before it gets the
    // file.
    accepted.open = async (path) => {
      const file = await createAcceptedPaths({ appFolder: folder }).open(path);
      leave();
      await setTimeout(100);
      resolve(file);
      return file;
    };
  });
  const log = { info() {}, warn() {}, error() {} };
  const other = createLocalFileServer({ accepted, pageOrigin, log });
  const asking = get((await other.find(toLocalFileUrl(join(folder, 'large.mp4')))) ?? '');
  // Destroying a request that has no response yet emits an error, which would be thrown without a
  // listener.
  asking.on('error', () => {});
  leave = () => asking.destroy();
  const { handle } = await opened;
  // Node sets the descriptor of a closed handle to -1.
  await expect.poll(() => handle.fd).toBe(-1);
  await other.stop();
});

test("files can't be read without the secret", async () => {
  const address = new URL((await server.find(toLocalFileTwin(join(folder, 'ten.txt')))) ?? '');
  // Host and the path parameter stay correct, so only the wrong secret can cause the 403.
  address.pathname = '/guessed';
  const [response] = await once(get(address), 'response');
  expect(response.statusCode).toBe(403);
});

test("other addresses don't refer to local files", async () => {
  expect(await server.find('https://example.test/?path=/etc/passwd')).toBeNull();
});
