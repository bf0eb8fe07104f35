/*
 * Drives one page of a browser on this computer through the Chrome DevTools Protocol. The page is
 * looked up in the list that the browser serves on its local port, and one WebSocket to it then
 * carries all commands. Each command has a number, and the answer with the same number settles its
 * promise.
 */
import { WebSocket } from 'ws';
import type { ChatRunRequest } from '#api/backend.ts';

const ANSWER_LIMIT_MS = 10_000;

interface Target {
  type: string;
  url: string;
  webSocketDebuggerUrl: string;
}

/** A page of the browser that the application shows to the user. */
export interface BrowserView {
  open(address: string): Promise<{ title: string }>;
  close(): void;
}

/** Null when the request offers none, or it is gone. */
export async function takeBrowserView(request: ChatRunRequest): Promise<BrowserView | null> {
  const offered = request.cdp_browsers?.find((browser) => browser.managedBy === 'desktop');
  if (!offered) return null;
  const target = await findTarget(offered.port, offered.targetUrl).catch(() => null);
  return target && connect(target.webSocketDebuggerUrl).catch(() => null);
}

async function findTarget(port: number, address = ''): Promise<Target | null> {
  const response = await fetch(`http://127.0.0.1:${port}/json/list`, {
    signal: AbortSignal.timeout(ANSWER_LIMIT_MS),
  });
  const targets = (await response.json()) as Target[];
  // The address must match exactly, so a page that has moved on since the request isn't found.
  return targets.find(({ type, url }) => type === 'page' && url === address) ?? null;
}

async function connect(address: string): Promise<BrowserView> {
  const socket = new WebSocket(address);
  await new Promise((resolve, reject) => socket.once('open', resolve).once('error', reject));
  const waiting = new Map<number, (result: Record<string, unknown>) => void>();
  let count = 0;
  // Events of the browser have no id, so they match no entry and are dropped.
  socket.on('message', (data) => {
    const { id, result = {} } = JSON.parse(data.toString());
    waiting.get(id)?.(result);
    waiting.delete(id);
  });
  socket.on('error', () => socket.terminate());

  function send(method: string, params: object): Promise<Record<string, unknown>> {
    count += 1;
    // A first open that succeeds sends 1 and 2, the next one 3 and 4.
    const id = count;
    return new Promise((resolve, reject) => {
      // An answer after the limit changes nothing, as the promise is already rejected.
      const timer = setTimeout(
        () => reject(new Error('The browser did not answer')),
        ANSWER_LIMIT_MS,
      );
      waiting.set(id, (result) => {
        clearTimeout(timer);
        resolve(result);
      });
      socket.send(JSON.stringify({ id, method, params }));
    });
  }

  return {
    async open(url) {
      const { errorText } = await send('Page.navigate', { url });
      if (errorText) throw new Error(`The page could not be opened: ${errorText}`);
      // The browser answers only once the page has loaded, so a page that takes over 10 seconds
      // makes this fail, though the navigation has begun.
      const { result } = await send('Runtime.evaluate', {
        expression: `new Promise((done) => {
          const tell = () => done(document.title);
          if (document.readyState === 'complete') tell();
          else addEventListener('load', tell);
        })`,
        awaitPromise: true,
        returnByValue: true,
      });
      return { title: String((result as { value?: unknown } | undefined)?.value ?? '') };
    },
    close: () => socket.close(),
  };
}
