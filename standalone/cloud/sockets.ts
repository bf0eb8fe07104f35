import type { IncomingMessage, Server } from 'node:http';
import type { Duplex } from 'node:stream';
import { type WebSocket, WebSocketServer } from 'ws';
import { isLoopbackHost } from '#api/loopback.ts';
import { isOwnProgram } from '#loopback/connection-owner.ts';
import { isForEverybody } from './access.ts';

export interface Frame {
  type?: string;
  [field: string]: unknown;
}

/** The service's end of a page's socket. */
export interface PageSocket {
  send(frame: object): void;
  close(code: number, reason: string): void;
}

export interface Subscription {
  /** Receives every frame after the first one, except pings, which are answered automatically. */
  receive?(frame: Frame): void;
  /** The page has closed the socket (1000, 1001) or lost the connection (1006). */
  closed?(code: number): void;
}

/** What pages can subscribe to at one path. */
export interface SocketService {
  /** For example "/api/v1/sessions/{sessionId}/events". */
  path: string;
  /** Handles a page's first frame, which identifies its user. Null refuses the page for good. */
  subscribe(
    frame: Frame,
    socket: PageSocket,
    parameters: Record<string, string>,
  ): Subscription | null;
}

const REFUSED = 1008;
const FAILED = 1011;

/** Handles the pages' WebSockets. Tests can push messages to them by name. */
export function openSockets<Name extends string>(
  server: Server,
  origins: string[],
  services: Record<Name, SocketService>,
) {
  const sockets = new WebSocketServer({ noServer: true, maxPayload: 1024 * 1024 });
  const subscribed = new Map<PageSocket, string>();
  const places = Object.entries<SocketService>(services).map(([name, service]) => ({
    name,
    service,
    pattern: new RegExp(`^${service.path.replace(/\{(\w+)\}/g, '(?<$1>[^/]+)')}$`),
  }));

  function findService(url = '') {
    const [path = ''] = url.split('?');
    for (const { name, service, pattern } of places) {
      const match = pattern.exec(path);
      if (match) return { name, service, parameters: { ...match.groups } };
    }
    return undefined;
  }

  server.on('upgrade', async (request: IncomingMessage, connection: Duplex, head: Buffer) => {
    // The client may disconnect before it gets an answer.
    connection.on('error', () => {});
    const found = findService(request.url);
    const { host = '', origin = '' } = request.headers;
    // Devices that follow a link get their page from this service.
    const isOwnPage = origin === `http://${host}`;
    const isKnown = !origin || isOwnPage || origins.includes(origin);
    const isAllowed =
      isForEverybody(found?.service.path ?? '') || (await isOwnProgram(request.socket));
    if (!found || !isLoopbackHost(host) || !isKnown || !isAllowed) {
      connection.end('HTTP/1.1 403 Forbidden\r\n\r\n');
      return;
    }
    sockets.handleUpgrade(request, connection, head, (socket) => serve(socket, found));
  });

  function serve(
    socket: WebSocket,
    { name, service, parameters }: NonNullable<ReturnType<typeof findService>>,
  ): void {
    const page: PageSocket = {
      send: (frame) => socket.send(JSON.stringify(frame)),
      close: (code, reason) => socket.close(code, reason),
    };
    let subscription: Subscription | null = null;

    function receive(frame: Frame): void {
      if (subscription) {
        if (frame.type === 'ping') page.send({ type: 'pong' });
        subscription.receive?.(frame);
        return;
      }
      subscription = frame.type === 'subscribe' ? service.subscribe(frame, page, parameters) : null;
      if (subscription) subscribed.set(page, name);
      else socket.close(REFUSED, 'Not authorized');
    }

    socket.on('message', (data) => {
      try {
        receive(parse(data.toString()));
      } catch (error) {
        // An error caused by one page must not end the service for everyone.
        console.error(`${service.path}:`, error);
        socket.close(FAILED, 'The service failed to handle this frame');
      }
    });
    socket.on('close', (code) => {
      subscribed.delete(page);
      subscription?.closed?.(code);
    });
    socket.on('error', () => socket.terminate());
  }

  return {
    push(name: Name, message: object): void {
      for (const [page, its] of subscribed) if (its === name) page.send(message);
    },
    close: () => {
      for (const socket of sockets.clients) socket.terminate();
    },
  };
}

function parse(text: string): Frame {
  try {
    const frame = JSON.parse(text);
    return typeof frame === 'object' && frame !== null ? frame : {};
  } catch {
    return {};
  }
}
