/*
 * Tests the folder lock with real notes, sockets and temporary folders. Programs race for a
 * folder, hand-written notes stand for other holders, and a raw socket plays a stranger. Each test
 * gets a new folder, as notes left by another would count as holders.
 */
import { mkdir, mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { connect, createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { findHolder, lockFolder } from './folder-lock.ts';
import { listenOnLoopback } from './listen.ts';

let folder: string;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quelix-lock-'));
});
afterEach(() => rm(folder, { recursive: true }));

test('one of several programs gets the folder, the others its address, and the next one its place', async () => {
  const programs = ['http://a.test', 'http://b.test', 'http://c.test'];
  const starts = await Promise.allSettled(programs.map((address) => lockFolder(folder, address)));
  const winner = starts.findIndex(({ status }) => status === 'fulfilled');
  const others = starts.filter(({ status }) => status === 'rejected');
  expect(others).toHaveLength(2);
  for (const { reason } of others as PromiseRejectedResult[]) {
    expect(reason.message).toContain(programs[winner]);
  }
  // Unlocking closes the server but leaves the note, so the next call must find that nobody
  // listens on its port.
  (starts[winner] as PromiseFulfilledResult<() => void>).value();
  (await lockFolder(folder))();
});

// An empty holder means in use by a program that can't be named. Those two cases last more than
// five seconds, because `findHolder` asks again until its patience ends. Process 2 ** 30 doesn't
// exist, so signalling it throws, which counts as no holder.
test.each([
  ['a killed program has left', { processId: 2 ** 30 }, undefined, null],
  ['an earlier version has written', {}, '{"key":"a","address":"http://evil.test"}', ''],
  ['a program has written that is busy', { address: 'http://a.test' }, undefined, ''],
  ['somebody else answers for', { address: 'http://a.test' }, 'a'.repeat(64), null],
])('whether a folder is in use by the note that %s', async (_, more, answer, holder) => {
  const other = createServer((socket) => {
    if (answer) socket.end(answer);
  });
  const port = await listenOnLoopback(other);
  const note = JSON.stringify({ port, key: 'a', processId: process.pid, ...more });
  await mkdir(join(folder, 'in-use'));
  await writeFile(join(folder, 'in-use', '7'), note);
  expect(await findHolder(folder)).toBe(holder);
  other.close();
});

test('whoever connects learns neither the key nor the address', async () => {
  const unlock = await lockFolder(folder, 'http://a.test');
  const [name = ''] = await readdir(join(folder, 'in-use'));
  const { port } = JSON.parse(await readFile(join(folder, 'in-use', name), 'utf8'));
  const socket = connect(port, '127.0.0.1');
  // The server answers only after 32 bytes; a shorter text would get no proof.
  socket.write('x'.repeat(32));
  expect(await text(socket)).toMatch(/^[\da-f]{64}$/);
  unlock();
});
