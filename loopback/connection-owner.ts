import { readFile } from 'node:fs/promises';
import type { Socket } from 'node:net';

/** A browser that is closing may be gone when its last requests are read. */
const known = new WeakMap<Socket, Promise<boolean>>();

/**
 * Whether the program at the other end of a loopback connection belongs to the user of this one.
 * Only Linux can tell. On other systems, all programs on the computer pass.
 */
export function isOwnProgram(connection: Socket): Promise<boolean> {
  const answer = known.get(connection) ?? findOut(connection);
  known.set(connection, answer);
  return answer;
}

async function findOut({ remoteAddress, remotePort, localPort }: Socket): Promise<boolean> {
  if (process.platform !== 'linux') return true;
  // From 127.0.0.2, another user could take the same port as one of this user's connections.
  if (remoteAddress !== '127.0.0.1' || !remotePort || !localPort) return false;
  // Connections of programs that use both IPv4 and IPv6 are listed in the second table.
  const tables = await Promise.all(
    ['/proc/net/tcp', '/proc/net/tcp6'].map((file) => readFile(file, 'utf8').catch(() => '')),
  );
  const owner = findOwner(tables.join('\n'), remotePort, localPort);
  // Root could do anything anyway. It also forwards connections from outside a container or virtual
  // machine.
  return owner === 0 || owner === process.getuid?.();
}

/** Returns the id of the user whose program opened the loopback connection between these ports. */
export function findOwner(tables: string, from: number, to: number): number | null {
  const end = (port: number) => `0100007F:${port.toString(16).toUpperCase().padStart(4, '0')}`;
  for (const line of tables.split('\n')) {
    // Number, both ends, state, queues, timer, retransmissions, user, timeout, inode.
    const [, local = '', remote = '', , , , , user, , inode] = line.trim().split(/\s+/);
    // When a program has already closed its end, root is listed instead, without an inode.
    if (inode === '0') continue;
    if (local.endsWith(end(from)) && remote.endsWith(end(to))) return Number(user);
  }
  return null;
}
