import { createServer } from 'node:net';

/**
 * Finds the first free port from `first` on.
 * @param {number} first
 */
export async function findFreePort(first) {
  for (let port = first; port < 65_536; port++) {
    if (await isFree(port)) return port;
  }
  throw new Error('No port is free');
}

/**
 * @param {number} port
 * @returns {Promise<boolean>}
 */
function isFree(port) {
  return new Promise((resolve) => {
    const server = createServer();
    server.once('error', () => resolve(false));
    server.listen(port, '127.0.0.1', () => server.close(() => resolve(true)));
  });
}
