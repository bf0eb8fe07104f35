import type { IncomingMessage, Server } from 'node:http';
import type { Duplex } from 'node:stream';
import { type WebSocket, WebSocketServer } from 'ws';
import { isLoopbackHost } from '#api/loopback.ts';
import type { Accounts } from './accounts.ts';

const PATHS = {
  '/api/v1/execution/subscribe': 'execution',
  '/api/v1/remote-control/bridge/subscribe': 'remote-control',
} as const;
export type SocketName = (typeof PATHS)[keyof typeof PATHS];

interface Frame {
  type?: string;
  auth_token?: string;
  session_id?: string;
  execution_id?: string;
}

/** Handles the page's WebSockets. Each has to sign in first. */
export function openSockets(server: Server, origins: string[], accounts: Accounts) {
  const sockets = new WebSocketServer({ noServer: true, maxPayload: 1024 * 1024 });
  const subscribed = new Map<WebSocket, SocketName>();

  server.on('upgrade', (request: IncomingMessage, connection: Duplex, head: Buffer) => {
    const name = PATHS[request.url?.split('?')[0] as keyof typeof PATHS];
    const { host = '', origin = '' } = request.headers;
    if (!name || !isLoopbackHost(host) || (origin && !origins.includes(origin))) {
      connection.end('HTTP/1.1 403 Forbidden\r\n\r\n');
      return;
    }
    sockets.handleUpgrade(request, connection, head, (socket) => {
      socket.on('message', (data) => answer(socket, name, data.toString()));
      socket.on('close', () => subscribed.delete(socket));
      socket.on('error', () => socket.terminate());
    });
  });

  function answer(socket: WebSocket, name: SocketName, text: string): void {
    const reply = (frame: object) => socket.send(JSON.stringify(frame));
    const frame = parse(text);
    if (frame.type === 'subscribe') {
      const token = (frame.auth_token ?? '').replace(/^Bearer /, '');
      if (accounts.findByToken(token)) {
        subscribed.set(socket, name);
        reply({ type: 'connected', session_id: frame.session_id });
      } else {
        socket.close(1008, 'Not signed in');
      }
    } else if (!subscribed.has(socket)) {
      socket.close(1008, 'Not subscribed');
    } else if (frame.type === 'ping') {
      reply({ type: 'pong' });
    } else if (frame.type === 'ack') {
      reply({ type: 'ack_confirmed', execution_id: frame.execution_id });
    }
  }

  return {
    push(name: SocketName, message: unknown): void {
      for (const [socket, its] of subscribed)
        if (its === name) socket.send(JSON.stringify(message));
    },
    close: () => {
      for (const socket of sockets.clients) socket.terminate();
    },
  };
}

function parse(text: string): Frame {
  try {
    return JSON.parse(text) ?? {};
  } catch {
    return {};
  }
}
