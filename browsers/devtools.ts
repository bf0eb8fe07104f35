import { readFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { WebSocket } from 'ws';

const ANSWER_LIMIT_MS = 2000;
const CLOSE_LIMIT_MS = 3000;

/** Whether a browser can be controlled through this port of the computer. */
export async function answersOn(port: number): Promise<boolean> {
  return readVersion(port).then(
    () => true,
    () => false,
  );
}

/** Returns the address for controlling the browser that answers on this port. */
export async function socketOf(port: number): Promise<string> {
  return socketAt(port, await readVersion(port));
}

function socketAt(port: number, { webSocketDebuggerUrl }: BrowserVersion): string {
  // Takes only the path: whatever listens there must not redirect us to another computer.
  return `ws://127.0.0.1:${port}${new URL(webSocketDebuggerUrl).pathname}`;
}

/**
 * Asks a browser to quit, and waits until it has. Fails for the one in which the user works, which
 * only has a port because they allowed it there.
 */
export async function closeBrowser(port: number): Promise<void> {
  const socket = new WebSocket(socketAt(port, await askVersion(port)));
  let limit: NodeJS.Timeout | undefined;
  try {
    await new Promise<void>((resolve, reject) => {
      limit = setTimeout(reject, CLOSE_LIMIT_MS, new Error('It did not close in time'));
      socket.on('open', () => socket.send(JSON.stringify({ id: 1, method: 'Browser.close' })));
      socket.on('close', () => resolve());
      socket.on('error', reject);
    });
  } finally {
    clearTimeout(limit);
    socket.terminate();
  }
}

/** Whether it is the browser in which the user works. Quelix can't close that one. */
export async function isUsersOwn(port: number): Promise<boolean> {
  return askVersion(port).then(
    () => false,
    async (error) => error instanceof NoAnswer && (await findSocket(port)) !== null,
  );
}

/** The answer to `/json/version`, of which only the socket's address is used here. */
export interface BrowserVersion {
  webSocketDebuggerUrl: string;
}

export async function readVersion(port: number): Promise<BrowserVersion> {
  return askVersion(port).catch(async (error) => {
    const path = error instanceof NoAnswer ? await findSocket(port) : null;
    if (path) return { webSocketDebuggerUrl: `ws://127.0.0.1:${port}${path}` };
    throw error;
  });
}

/** Something listens on the port, but doesn't say what it is. */
class NoAnswer extends Error {}

async function askVersion(port: number): Promise<BrowserVersion> {
  const response = await fetch(`http://127.0.0.1:${port}/json/version`, {
    signal: AbortSignal.timeout(ANSWER_LIMIT_MS),
  });
  if (!response.ok) throw new NoAnswer(`It answered with status ${response.status}`);
  return response.json();
}

/**
 * A browser whose user has switched on remote debugging in it says only in its data folder how to
 * control it: in a file with the port and the socket's path.
 */
async function findSocket(port: number): Promise<string | null> {
  for (const folder of usualDataFolders(process)) {
    const text = await readFile(join(folder, 'DevToolsActivePort'), 'utf8').catch(() => '');
    const [number, path] = text.split('\n');
    if (Number(number) === port && path?.startsWith('/')) return path;
  }
  return null;
}

/** Where Chrome, Edge and Chromium keep their users' data. */
function usualDataFolders({ platform, env }: Pick<NodeJS.Process, 'platform' | 'env'>): string[] {
  const home = homedir();
  if (platform === 'win32') {
    const local = env.LOCALAPPDATA ?? join(home, 'AppData/Local');
    return ['Google/Chrome', 'Microsoft/Edge', 'Chromium'].map((name) =>
      join(local, name, 'User Data'),
    );
  }
  if (platform === 'darwin') {
    return ['Google/Chrome', 'Microsoft Edge', 'Chromium'].map((name) =>
      join(home, 'Library/Application Support', name),
    );
  }
  const settings = env.XDG_CONFIG_HOME || join(home, '.config');
  return [
    ...['google-chrome', 'microsoft-edge', 'chromium'].map((name) => join(settings, name)),
    join(home, 'snap/chromium/common/chromium'),
  ];
}
