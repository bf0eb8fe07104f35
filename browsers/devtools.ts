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

/** Asks a browser to quit, and waits until it has. */
export async function closeBrowser(port: number): Promise<void> {
  const { webSocketDebuggerUrl } = await readVersion(port);
  // Takes only the path: whatever listens there must not redirect us to another computer.
  const { pathname } = new URL(webSocketDebuggerUrl);
  const socket = new WebSocket(`ws://127.0.0.1:${port}${pathname}`);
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

/** The answer to `/json/version`, of which only the socket's address is used here. */
export interface BrowserVersion {
  webSocketDebuggerUrl: string;
}

export async function readVersion(port: number): Promise<BrowserVersion> {
  const response = await fetch(`http://127.0.0.1:${port}/json/version`, {
    signal: AbortSignal.timeout(ANSWER_LIMIT_MS),
  });
  const version = await response.json();
  if (!response.ok) throw new Error(`It answered with status ${response.status}`);
  return version;
}
