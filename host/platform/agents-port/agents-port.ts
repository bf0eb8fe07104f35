import { randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { createServer as createHttpServer, type IncomingMessage } from 'node:http';
import { type AddressInfo, createServer, type Server, type Socket } from 'node:net';
import type { CDPSession } from 'puppeteer-core';
import { type WebSocket, WebSocketServer } from 'ws';
import { isLoopbackHost } from '#api/loopback.ts';
import { isOwnProgram } from '#loopback/connection-owner.ts';
import { createPage } from '../windowless-browser.ts';
import type { FindDownload } from './agents-downloads.ts';
import type { SharedPipe } from './shared-pipe.ts';

interface DrivenBrowser {
  control: CDPSession;
  pipe: SharedPipe;
  /** Returns the id of an empty page that the user can watch, if any. */
  giveView?(kept: string): Promise<string | null>;
  findDownload?: FindDownload;
}

export interface AgentsPort {
  port: number;
  close(): void;
}

/**
 * Opens a debugging port like Chromium's own, on the first free port from `firstPort`. Only the
 * user's own programs can connect, because the browser can read all of the user's files.
 */
export async function openAgentsPort(
  firstPort: number,
  /** Called for each request, so that the browser only runs when it is needed. */
  getBrowser: () => Promise<DrivenBrowser>,
): Promise<AgentsPort> {
  const browserPath = `/devtools/browser/${randomUUID()}`;
  const sockets = new WebSocketServer({ noServer: true });

  const http = createHttpServer(async (request, response) => {
    if (!isFromProgram(request)) return response.writeHead(403).end();
    try {
      const answer = await answerRequest(await getBrowser(), request, browserPath);
      const isText = typeof answer === 'string';
      response.setHeader('Content-Type', isText ? 'text/plain' : 'application/json; charset=UTF-8');
      response.end(isText ? answer : JSON.stringify(answer, null, 3));
    } catch (error) {
      const status = error instanceof UnknownRequest ? 404 : 500;
      response.writeHead(status).end((error as Error).message);
    }
  });
  http.on('upgrade', async (request, socket, head) => {
    socket.on('error', () => {});
    const path = request.url ?? '';
    const [, targetId = null] = /^\/devtools\/page\/(\w+)$/.exec(path) ?? [];
    if (!isFromProgram(request)) return socket.end('HTTP/1.1 403 Forbidden\r\n\r\n');
    if (!targetId && path !== browserPath) return socket.end('HTTP/1.1 404 Not Found\r\n\r\n');
    try {
      const { pipe } = await getBrowser();
      sockets.handleUpgrade(request, socket, head, (client) => connect(client, pipe, targetId));
    } catch {
      socket.end('HTTP/1.1 500 Internal Server Error\r\n\r\n');
    }
  });

  const connections = new Set<Socket>();
  // The socket is paused until it is known whose program is sending.
  const server = createServer({ pauseOnConnect: true }, async (socket) => {
    connections.add(socket);
    socket.on('error', () => {});
    socket.on('close', () => connections.delete(socket));
    if (!(await isOwnProgram(socket))) return socket.destroy();
    http.emit('connection', socket);
    socket.resume();
  });
  return {
    port: await listenFrom(server, firstPort),
    close() {
      server.close();
      for (const connection of connections) connection.destroy();
    },
  };
}

/** Web pages can send requests here, too. Their browsers reveal them through Origin and Host. */
function isFromProgram({ headers }: IncomingMessage): boolean {
  return headers.origin === undefined && isLoopbackHost(headers.host ?? '');
}

async function connect(
  client: WebSocket,
  pipe: SharedPipe,
  targetId: string | null,
): Promise<void> {
  client.on('error', () => {});
  // Messages that arrive before the browser is ready.
  const early: string[] = [];
  let take = (text: string): void => void early.push(text);
  client.on('message', (data) => {
    try {
      take(String(data));
    } catch {
      // The message wasn't JSON.
      client.close();
    }
  });
  try {
    const joined = await pipe.join(targetId, {
      onMessage: (text) => client.send(text),
      onEnd: () => client.close(),
    });
    client.on('close', joined.leave);
    if (client.readyState !== client.OPEN) return joined.leave();
    take = joined.send;
    for (const text of early) take(text);
  } catch {
    client.close();
  }
}

class UnknownRequest extends Error {}

async function answerRequest(
  { control, pipe, giveView, findDownload }: DrivenBrowser,
  { url = '', method, headers }: IncomingMessage,
  browserPath: string,
): Promise<unknown> {
  const { pathname, search } = new URL(url, 'http://localhost');
  const [, folder, request = 'list', targetId = ''] = pathname.split('/');
  const address = (path: string) => `ws://${headers.host}${path}`;
  const list = async () => {
    const { targetInfos } = await control.send('Target.getTargets');
    return targetInfos
      .filter(({ type }) => type !== 'browser' && type !== 'tab')
      .map(({ targetId: id, type, title, url }) => ({
        description: '',
        id,
        title,
        type,
        url,
        webSocketDebuggerUrl: address(`/devtools/page/${id}`),
      }));
  };

  if (folder !== 'json') throw new UnknownRequest(`Unknown command: ${pathname}`);
  switch (request) {
    case '':
    case 'list':
      return list();
    case 'version': {
      const version = await control.send('Browser.getVersion');
      return {
        Browser: version.product,
        'Protocol-Version': version.protocolVersion,
        'User-Agent': version.userAgent,
        'V8-Version': version.jsVersion,
        'WebKit-Version': version.revision,
        webSocketDebuggerUrl: address(browserPath),
      };
    }
    case 'new': {
      // Web pages can send GET requests without an Origin.
      if (method !== 'PUT') throw new UnknownRequest('Use PUT to open a page');
      const page = decodeURIComponent(search.slice(1)) || 'about:blank';
      const targetId = await createPage(control, page);
      return (await list()).find(({ id }) => id === targetId);
    }
    // Only Quelix's own agents know these three.
    case 'view':
      if (method !== 'PUT' || !giveView) throw new UnknownRequest('There are no views');
      return { id: await giveView(targetId) };
    case 'left':
      if (method !== 'PUT') throw new UnknownRequest('Use PUT to leave a page');
      pipe.endWork(targetId);
      return {};
    case 'download':
      return { path: (await findDownload?.(targetId)) ?? null };
    case 'activate':
      await control.send('Target.activateTarget', { targetId });
      return 'Target activated';
    case 'close':
      await control.send('Target.closeTarget', { targetId });
      return 'Target is closing';
    default:
      throw new UnknownRequest(`Unknown command: ${request}`);
  }
}

async function listenFrom(server: Server, firstPort: number): Promise<number> {
  for (let port = firstPort; ; port++) {
    server.listen(port, '127.0.0.1');
    try {
      await once(server, 'listening');
    } catch (error) {
      // Another program or the system uses this port.
      if (port < 65_535) continue;
      throw error;
    }
    // For example too many open files. The next connection may succeed.
    server.on('error', () => {});
    return (server.address() as AddressInfo).port;
  }
}
