/*
 * Runs createCloud with Node child processes, loopback sockets and a temporary home folder. The
 * child scripts note each start in a file called `starts`, so the tests can count the starts, kill
 * a process or make the first ones fail. Connections go to the host's own server, which hands them
 * to the child as messages. Within a test, every cloud uses the same `home`, so a later one finds
 * the port files of an earlier one.
 */
import { existsSync } from 'node:fs';
import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { connect, createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { findFolders } from '#host/folders.ts';
import { listenOnLoopback } from '#loopback/listen.ts';
import { createCloud } from './cloud.ts';

let home: string;
beforeEach(async () => {
  home = await mkdtemp(join(tmpdir(), 'quelix-cloud-'));
});
// start() doesn't wait for the port files to be written, so one may appear during the removal. The
// retries cover the ENOTEMPTY that this can cause.
afterEach(() => rm(home, { recursive: true, maxRetries: 10 }));

const findTestFolders = () => findFolders({ platform: 'linux', env: {}, home });

/** Runs a stand-in for the real program, which records its start and answers every request. */
async function openCloud(port: number | null = null) {
  // The space after each process id separates the starts: two of them give "41 42 ".
  const script = `require('node:fs').appendFileSync(${JSON.stringify(join(home, 'starts'))}, process.pid + ' ');
    process.on('message', (_, connection) => connection.end('the cloud'));`;
  const cloud = await createCloud(
    { folders: findTestFolders(), log: { info() {}, warn() {}, error() {} }, notify() {} },
    {
      program: { command: process.execPath, parameters: ['--eval', script] },
      port,
      pageOrigin: 'https://page.test',
    },
  );
  onTestFinished(cloud.stop);
  return cloud;
}

const askAt = (address: string) => text(connect(Number(new URL(address).port), '127.0.0.1'));

test('the service restarts after a crash, however soon it came, and ends with the application', async () => {
  // A missing file counts as no start. Splitting '' gives [''], which the filter turns into an
  // empty list.
  const pids = async () =>
    (await readFile(join(home, 'starts'), 'utf8').catch(() => ''))
      .trim()
      .split(' ')
      .filter(Boolean)
      .map(Number);
  const waitForStart = async (count: number) => {
    await expect.poll(pids).toHaveLength(count);
    return (await pids()).at(-1) ?? Number.NaN;
  };

  const cloud = await openCloud();
  cloud.start();
  // No recovery has happened yet, so the pause is max(0, -Infinity) = 0 and the restart follows at
  // once.
  process.kill(await waitForStart(1), 'SIGKILL');
  const second = await waitForStart(2);
  expect(await askAt(cloud.address)).toBe('the cloud');
  await cloud.stop();
  // Signal 0 only checks that the process exists. ESRCH proves that stop() waited for its end.
  expect(() => process.kill(second, 0)).toThrow('ESRCH');
});

test('a service that fails again after its restart is reported until it answers', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
  onTestFinished(() => void vi.useRealTimers());
  // The starts leave one, two and three dots, so the first two throw and the third stays. It
  // answers in HTTP because recovery is noticed through a fetch.
  const script = `const { appendFileSync, readFileSync } = require('node:fs');
    appendFileSync(${JSON.stringify(join(home, 'starts'))}, '.');
    if (readFileSync(${JSON.stringify(join(home, 'starts'))}).length < 3) throw 'No room';
    process.on('message', (_, connection) => connection.end('HTTP/1.1 200 OK\\r\\n\\r\\n'));`;
  const onFailure = vi.fn();
  const cloud = await createCloud(
    { folders: findTestFolders(), log: { info() {}, warn() {}, error() {} }, notify() {} },
    {
      program: { command: process.execPath, parameters: ['--eval', script] },
      port: null,
      pageOrigin: 'https://page.test',
      onFailure,
    },
  );
  onTestFinished(cloud.stop);
  cloud.start();
  // With fake timers, waitFor advances the clock itself, which fires the first restart. The second
  // failure then falls within 60 seconds of it and is reported.
  await vi.waitFor(() => expect(onFailure).toHaveBeenCalledOnce());
  const recovered: AbortSignal = onFailure.mock.calls[0]?.[1];
  expect(recovered.aborted).toBe(false);
  vi.advanceTimersByTime(60_000);
  await vi.waitFor(() => expect(recovered.aborted).toBe(true));
});

test('an installation always uses the port that it first had', async () => {
  const first = await openCloud();
  first.start();
  const { cloudPort, cloudPortCopy } = findTestFolders();
  // The copy is written second, so once it exists the first file has been dealt with too.
  await expect.poll(() => existsSync(cloudPortCopy)).toBe(true);
  await first.stop();
  const second = await openCloud();
  expect(second.address).toBe(first.address);
  await second.stop();
  // A power cut has damaged it.
  await writeFile(cloudPort, '\0'.repeat(5));
  // Five NULs fail the five-digit check, so the port comes from the copy.
  expect((await openCloud()).address).toBe(first.address);
});

test('an older installation keeps using the former fixed port', async () => {
  // A cloud folder without port files is what marks an older installation.
  await mkdir(findTestFolders().cloud, { recursive: true });
  const port = 46_517 + ((process.getuid?.() ?? 0) % 1000);
  expect((await openCloud()).address).toBe(`http://127.0.0.1:${port}`);
});

test("the page's requests reach the cloud, even before it runs, and never another program on its port", async () => {
  const stranger = createServer();
  onTestFinished(() => void stranger.close());
  const port = await listenOnLoopback(stranger);

  const cloud = await openCloud(port);
  expect(cloud.address).toBe(`http://127.0.0.1:${port}`);
  expect(cloud.detours).toEqual({ [`127.0.0.1:${port}`]: new URL(cloud.actualAddress).host });
  // start() follows in the same turn, so the connection reaches the host when `running` is set but
  // the child is still loading.
  const answer = askAt(cloud.actualAddress);
  cloud.start();
  expect(await answer).toBe('the cloud');
});
