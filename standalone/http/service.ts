import type { Server } from 'node:http';
import { type HttpBindings, serve } from '@hono/node-server';
import { Hono } from 'hono';
import { cors } from 'hono/cors';
import { isLoopbackHost } from '#api/loopback.ts';
import { type Control, watchAndDisturb } from './control.ts';
import { Refused } from './routes.ts';

/** What the page may read beyond what every browser allows. */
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
  /** Those of the pages that may use the service. */
  origins: string[];
  /** For tests. */
  control: Control | null;
}

/**
 * A service for this computer alone. Any web page can send requests to the loopback address, so the
 * names under which the service is called, and the page that calls, are checked each time.
 */
export function createService({ origins, control }: ServiceOptions): Hono {
  const app = new Hono<{ Bindings: HttpBindings }>();
  app.onError((error, context) => {
    if (error instanceof Refused) {
      return Response.json({ detail: error.detail }, { status: error.status });
    }
    console.error(`${context.req.method} ${context.req.path}:`, error);
    return context.json({ detail: 'The service failed to answer this request' }, 500);
  });
  app.notFound((context) => context.json({ detail: 'Not found' }, 404));
  app.use(async (context, next) => {
    if (!isLoopbackHost(context.req.header('host') ?? '')) {
      throw new Refused(403, 'This service answers this computer only');
    }
    const origin = context.req.header('origin');
    if (origin && !origins.includes(origin)) {
      throw new Refused(403, 'This page may not use the service');
    }
    await next();
  });
  app.use(
    cors({
      origin: origins,
      // Without a list the page may send any header; only pages of ours get this far.
      exposeHeaders: ANSWER_HEADERS,
      // Else every request of the page would be two.
      maxAge: 7200,
    }),
  );
  if (control) watchAndDisturb(app, control);
  return app as unknown as Hono;
}

/** Listens on the loopback address; resolves when requests are answered. */
export function listen(app: Hono, port: number): Promise<{ port: number; server: Server }> {
  return new Promise((resolve, reject) => {
    const server = serve({ fetch: app.fetch, hostname: '127.0.0.1', port }, (address) => {
      server.off('error', reject);
      // Such as too many open files: the next request may get through.
      server.on('error', (error: Error) => console.error(error.message));
      resolve({ port: address.port, server: server as Server });
    });
    server.once('error', reject);
  });
}

const PARENT_CHECK_MS = 1000;

/** The process that started this one. It tells its id, since it may be gone before it is looked for. */
function findParent(): number {
  return Number(process.argv[2]) || process.ppid;
}

/** Ends the program when it is asked to, or its parent is gone, with every open answer. */
export function endOnSignal(
  server: Server,
  close: () => void | Promise<void>,
  parent = findParent(),
): void {
  async function end(): Promise<void> {
    server.close();
    server.closeAllConnections();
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

/** Windows goes on naming a parent that is gone. */
function isRunning(processId: number): boolean {
  try {
    return process.kill(processId, 0);
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'EPERM';
  }
}
