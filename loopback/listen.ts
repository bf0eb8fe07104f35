import { once } from 'node:events';
import type { AddressInfo, Server } from 'node:net';

/** Listens on the loopback address and returns the port. With 0, the system chooses one. */
export async function listenOnLoopback(server: Server, port = 0): Promise<number> {
  server.listen(port, '127.0.0.1');
  await once(server, 'listening');
  // For example too many open files. The next request may succeed.
  server.on('error', () => {});
  return (server.address() as AddressInfo).port;
}
