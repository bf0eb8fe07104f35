import { open, readlink } from 'node:fs/promises';
import { connect } from 'node:net';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';

const PATIENCE_MS = 10_000;
const LOOK_AGAIN_MS = 50;

/**
 * After the application was killed, its browsers take a moment to end. Until then, a new one would leave its
 * window to the earlier one, where nobody controls it.
 */
export async function untilUnused(profileFolder: string): Promise<void> {
  const deadline = Date.now() + PATIENCE_MS;
  while ((await isInUse(profileFolder)) && Date.now() < deadline) await delay(LOOK_AGAIN_MS);
}

async function isInUse(profileFolder: string): Promise<boolean> {
  if (process.platform === 'win32') {
    // The browser lets nobody else open this file, and deletes it at its end.
    return open(join(profileFolder, 'lockfile')).then(
      (file) => file.close().then(() => false),
      ({ code }) => code !== 'ENOENT',
    );
  }
  // Where the browser takes the windows of later ones.
  const address = await readlink(join(profileFolder, 'SingletonSocket')).catch(() => null);
  if (address === null) return false;
  return new Promise((resolve) => {
    const socket = connect(address, () => {
      socket.destroy();
      resolve(true);
    });
    socket.on('error', () => resolve(false));
  });
}
