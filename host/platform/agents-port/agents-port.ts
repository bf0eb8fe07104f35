import { randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { createServer as createHttpServer, type IncomingMessage } from 'node:http';
import { type AddressInfo, createServer, type Server, type Socket } from 'node:net';
import type { CDPSession } from 'puppeteer-core';
import { type WebSocket, WebSocketServer } from 'ws';
import { isLoopbackHost } from '#api/loopback.ts';
import { isOwnProgram } from '#disk/connection-owner.ts';

import type { SharedPipe } from './shared-pipe.ts';

interface DrivenBrowser {
  control: CDPSession;
  pipe: SharedPipe;
}

export interface AgentsPort {
  port: number;
  close(): void;
}

/**
 * A debugging port as Chromium has it, on the first free port from `firstPort` on, which lets in
 * nobody but the user's own programs. Each of them could read all files of the user through it.
 */
export async function openAgentsPort(
  firstPort: number,
  /** Asked for each request: the browser needs to run only when somebody comes. */
  getBrowser: () => Promise<DrivenBrowser>,
): Promise<AgentsPort> {
  const browserPath = `/devtools/browser/${randomUUID()}`;
  const sockets = new WebSocketServer({ noServer: true });

  const http = createHttpServer(async (request, response) => {
    if (!isFromProgram(request)) return response.writeHead(403).end();
    try {
      const { control } = await getBrowser();
      const answer = await answerRequest(control, request, browserPath);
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
  // Nothing is read before it is known who sends it.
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

/** Any web page can send requests here; browsers say so, and under which name they were sent. */
function isFromProgram({ headers }: IncomingMessage): boolean {
  return headers.origin === undefined && isLoopbackHost(headers.host ?? '');
}

async function connect(
  client: WebSocket,
  pipe: SharedPipe,
  targetId: string | null,
): Promise<void> {
  client.on('error', () => {});
  // What it sends while it is being let in.
  const early: string[] = [];
  let take = (text: string): void => void early.push(text);
  client.on('message', (data) => {
    try {
      take(String(data));
    } catch {
      // Not the protocol.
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
  control: CDPSession,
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
      // A web page can have a plain request sent without saying who it is.
      if (method !== 'PUT') throw new UnknownRequest('Use PUT to open a page');
      const page = decodeURIComponent(search.slice(1)) || 'about:blank';
      const opened = await control.send('Target.createTarget', { url: page, newWindow: true });
      return (await list()).find(({ id }) => id === opened.targetId);
    }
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
      // Taken, or kept back by the system.
      if (port < 65_535) continue;
      throw error;
    }
    // Such as too many open files: the next connection may get through.
    server.on('error', () => {});
    return (server.address() as AddressInfo).port;
  }
}
