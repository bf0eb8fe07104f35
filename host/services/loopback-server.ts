import { once } from 'node:events';
import type { Server } from 'node:http';
import type { AddressInfo } from 'node:net';

/** Listens where only this computer reaches it; gives the port, which is any free one for 0. */
export async function listenOnLoopback(server: Server, port = 0): Promise<number> {
  server.listen(port, '127.0.0.1');
  await once(server, 'listening');
  // Such as too many open files: the next request may get through.
  server.on('error', () => {});
  return (server.address() as AddressInfo).port;
}
