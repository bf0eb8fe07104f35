import { readFile } from 'node:fs/promises';
import type { Socket } from 'node:net';

/**
 * Whether the program at the other end of a loopback connection runs for the same user as this one.
 * Only Linux tells; elsewhere everybody on the computer passes.
 */
export async function isOwnProgram({ remotePort, localPort }: Socket): Promise<boolean> {
  if (process.platform !== 'linux') return true;
  if (!remotePort || !localPort) return false;
  // A program that speaks both kinds of addresses has its end in the second table.
  const tables = await Promise.all(
    ['/proc/net/tcp', '/proc/net/tcp6'].map((file) => readFile(file, 'utf8').catch(() => '')),
  );
  const owner = findOwner(tables.join('\n'), remotePort, localPort);
  // Root may do anything, and passes connections on from outside a container or virtual machine.
  return owner === 0 || owner === process.getuid?.();
}

/** The user id of the program that has the loopback connection from one port to the other open. */
export function findOwner(tables: string, from: number, to: number): number | null {
  const end = (port: number) => `0100007F:${port.toString(16).toUpperCase().padStart(4, '0')}`;
  for (const line of tables.split('\n')) {
    // Number, both ends, state, queues, timer, retransmissions, user, timeout, inode.
    const [, local = '', remote = '', , , , , user, , inode] = line.trim().split(/\s+/);
    // Whoever sends something and leaves at once is listed as root, without an inode.
    if (inode === '0') continue;
    if (local.endsWith(end(from)) && remote.endsWith(end(to))) return Number(user);
  }
  return null;
}
