import type { Server } from 'node:http';
import type { Socket } from 'node:net';
import { createAdaptorServer, type HttpBindings } from '@hono/node-server';
import { Hono } from 'hono';
import { cors } from 'hono/cors';
import { CAPABILITY_HEADER } from '#api/backend-environment.ts';
import { isLoopbackHost } from '#api/loopback.ts';
import { listenOnLoopback } from '#loopback/listen.ts';
import { sayDiskFailure } from '../texts/disk-failures.ts';
import { inLanguageOf, say } from '../texts/index.ts';
import { addTestControl, type Control } from './control.ts';
import { Refused } from './routes.ts';

/** Other services accept no further headers, so the page has to manage with these. */
const REQUEST_HEADERS = [
  'Authorization',
  'Content-Type',
  'If-None-Match',
  'Range',
  'X-Channel',
  'X-Remote-Control-Token',
  'X-Session-ID',
  'X-User-ID',
  CAPABILITY_HEADER,
];

/** Response headers that the page may read in addition to the standard ones. */
const ANSWER_HEADERS = [
  'Accept-Ranges',
  'Content-Disposition',
  'Content-Length',
  'Content-Range',
  'ETag',
  'Last-Modified',
  'X-Session-ID',
];

interface ServiceOptions {
  /** The origins of the pages that may use the service. */
  origins: string[];
  /** Paths below which the service has pages of its own. */
  ownPages?: string[];
  /** Control requests for tests. */
  control: Control | null;
}

/**
 * Creates a service for this computer only. Any web page can send requests to the loopback address,
 * so every request's Host and Origin are checked.
 */
export function createService({ origins, ownPages = [], control }: ServiceOptions): Hono {
  const app = new Hono<{ Bindings: HttpBindings }>();
  app.onError((error, context) => {
    if (error instanceof Refused) {
      return Response.json({ detail: error.detail }, { status: error.status });
    }
    console.error(`${context.req.method} ${context.req.path}:`, error);
    const detail = sayDiskFailure(error) ?? say('The service failed to handle this request');
    return context.json({ detail }, 500);
  });
  app.use(({ req }, next) => inLanguageOf(req.header('accept-language'), next));
  app.notFound((context) => context.json({ detail: 'Not found' }, 404));
  // Browsers would keep the user's keys on disk, even after they are deleted here.
  app.use(async (context, next) => {
    await next();
    const isJson = context.res.headers.get('content-type')?.startsWith('application/json');
    if (isJson) context.header('Cache-Control', 'no-store');
  });
  app.use(async (context, next) => {
    if (!isLoopbackHost(context.req.header('host') ?? '')) {
      throw new Refused(403, 'This service is only available on this computer');
    }
    const origin = context.req.header('origin');
    const isOwnPage =
      ownPages.some((path) => context.req.path.startsWith(path)) &&
      origin === `http://${context.req.header('host')}`;
    if (origin && !isOwnPage && !origins.includes(origin)) {
      throw new Refused(403, 'This page may not use the service');
    }
    await next();
  });
  app.use(
    cors({
      origin: origins,
      allowHeaders: REQUEST_HEADERS,
      exposeHeaders: ANSWER_HEADERS,
      // Otherwise each request of the page would need a preflight.
      maxAge: 7200,
    }),
  );
  if (control) addTestControl(app, control);
  return app as unknown as Hono;
}

/** Listens on the loopback address. Resolves when the service is ready for requests. */
export async function listen(app: Hono, port: number): Promise<{ port: number; server: Server }> {
  const server = createAdaptorServer({ fetch: app.fetch, hostname: '127.0.0.1' }) as Server;
  const openPort = await listenOnLoopback(server, port);
  server.on('error', (error) => console.error(error.message));
  return { port: openPort, server };
}

/** Answers on connections that the process which started this one has accepted. */
export function takeConnections(app: Hono): Server {
  const server = createAdaptorServer({ fetch: app.fetch }) as Server;
  process.on('message', (_message, connection: Socket | undefined) => {
    // The connection was closed while it was being handed over.
    if (!connection) return;
    server.emit('connection', connection);
    connection.resume();
  });
  return server;
}

const PARENT_CHECK_MS = 1000;

/**
 * Returns the id of the process that started this one. It is passed as an argument, because that
 * process may be gone by now.
 */
function findParent(): number {
  return Number(process.argv[2]) || process.ppid;
}

/** Ends the service with every open response. */
export function endServer(server: Server): void {
  server.close();
  server.closeAllConnections();
}

/** Ends the program on a signal, or when its parent is gone. */
export function endOnSignal(close: () => void | Promise<void>, parent = findParent()): void {
  async function end(): Promise<void> {
    await close();
    process.exit(0);
  }
  process.once('SIGTERM', () => void end());
  process.once('SIGINT', () => void end());
  const check = setInterval(() => {
    if (process.ppid === parent && isRunning(parent)) return;
    clearInterval(check);
    void end();
  }, PARENT_CHECK_MS);
  check.unref();
}

/** Windows keeps reporting a parent that is gone. */
function isRunning(processId: number): boolean {
  try {
    return process.kill(processId, 0);
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'EPERM';
  }
}
