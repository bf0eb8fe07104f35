/*
 * Tests how a loopback connection is traced to the user who opened it. The first part feeds
 * `findOwner` a fixed text in the layout of Linux's connection tables. The second opens real
 * sockets and asks `isOwnProgram`, which reads the tables of the running system.
 */
import { once } from 'node:events';
import { connect, createServer, type Socket } from 'node:net';
import { expect, onTestFinished, test } from 'vitest';
import { findOwner, isOwnProgram } from './connection-owner.ts';
import { listenOnLoopback } from './listen.ts';

/**
 * Addresses and ports are hexadecimal: 2406 is port 9222. Rows 1 and 2 are the two ends of one
 * connection, and only the row whose local port is `from` names the program that opened it, so
 * 0xa0b1 gives 1001, not 1000.
 */
const TABLES = `
  sl  local_address rem_address   st tx_queue rx_queue tr tm->when retrnsmt   uid  timeout inode
   0: 0100007F:2406 00000000:0000 0A 00000000:00000000 00:00000000 00000000  1000        0 10 1
   1: 0100007F:2406 0100007F:A0B1 01 00000000:00000000 00:00000000 00000000  1000        0 11 1
   2: 0100007F:A0B1 0100007F:2406 01 00000000:00000000 00:00000000 00000000  1001        0 12 1
   3: 0100007F:A0B2 0100007F:2406 05 00000000:00000000 00:00000000 00000000     0        0 0 1
  sl  local_address                         remote_address                        st tx_queue rx_queue
   0: 0000000000000000FFFF00000100007F:0050 0000000000000000FFFF00000100007F:2406 01 0:0 0:0 0 1002 0 13`;

test.each([
  { from: 0xa0b1, owner: 1001 },
  { from: 0x50, owner: 1002 },
  // The program is gone, so its owner is unknown.
  { from: 0xa0b2, owner: null },
  { from: 0x51, owner: null },
])('the connection from port $from belongs to $owner', ({ from, owner }) => {
  expect(findOwner(TABLES, from, 0x2406)).toBe(owner);
});

test.runIf(process.platform === 'linux')(
  'a connection can not pass for one that has the same port at another address',
  async () => {
    const server = createServer();
    const port = await listenOnLoopback(server);
    const open = async (from: { localAddress?: string; localPort?: number }) => {
      // Waiting starts before connecting, so the event can't be missed.
      const accepted = once(server, 'connection') as Promise<[Socket]>;
      const client = connect({ port, host: '127.0.0.1', ...from });
      const [connection] = await accepted;
      onTestFinished(() => void client.destroy());
      return connection;
    };
    onTestFinished(() => void server.close());
    const own = await open({});
    expect(await isOwnProgram(own)).toBe(true);
    // The same port can be bound again because the address differs.
    const other = await open({ localAddress: '127.0.0.2', localPort: own.remotePort });
    expect(await isOwnProgram(other)).toBe(false);
  },
);
