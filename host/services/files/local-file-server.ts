import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import { localFilePath } from '#bridge/local-file-address.ts';
import { readRange } from '#disk/byte-range.ts';
import type { Log } from '#host/log.ts';
import { listenOnLoopback } from '#loopback/listen.ts';
import { type AcceptedFile, type AcceptedPaths, RefusedPath } from './accepted-paths.ts';
import { mediaType } from './media-type.ts';

interface LocalFileServerOptions {
  accepted: AcceptedPaths;
  pageOrigin: string;
  log: Log;
}

/**
 * Streams accepted files over loopback to the window, which requests them for the page. Only window
 * and host know the secret in the address, not the page or any other program.
 */
export function createLocalFileServer({ accepted, pageOrigin, log }: LocalFileServerOptions) {
  const secret = randomBytes(32).toString('base64url');
  let starting: Promise<{ server: Server; port: number }> | null = null;

  async function start() {
    const server = createServer((request, response) => {
      answer(request, response).catch((error: Error) => {
        log.error(`[PROTOCOL] Local file failed: ${error.message}`);
        refuse(response, 500, 'Internal Server Error');
      });
    });
    const port = await listenOnLoopback(server);
    // The server alone must not keep the host alive.
    server.unref();
    return { server, port };
  }

  async function answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { host, origin } = request.headers;
    const url = new URL(request.url ?? '/', 'http://127.0.0.1');
    // A foreign domain name may point here, which shows in Host. Requests made by other pages show
    // in Origin.
    const isOwn =
      host === `127.0.0.1:${request.socket.localPort}` &&
      (origin === undefined || origin === pageOrigin);
    if (!isOwn || url.pathname !== `/${secret}`) return refuse(response, 403, 'Forbidden');
    if (request.method !== 'GET' && request.method !== 'HEAD') {
      return refuse(response, 405, 'Method Not Allowed');
    }
    const path = url.searchParams.get('path') ?? '';
    try {
      // The requested name decides the type, so that a link can't turn a PDF file into a web page.
      await stream(await accepted.open(path), mediaType(path), request, response);
    } catch (error) {
      if (!(error instanceof RefusedPath)) throw error;
      if (error.reason === 'no-file') return refuse(response, 404, 'Not Found');
      const safePath = path.replace(/\p{Cc}/gu, ' ');
      log.warn(`[PROTOCOL] Security: Blocked local file (${error.reason}): ${safePath}`);
      if (error.reason === 'missing') refuse(response, 404, 'File Not Found');
      else refuse(response, 403, 'Forbidden');
    }
  }

  return {
    /**
     * Returns the address that serves a `localfile:` address or its twin, or null for any other
     * address.
     */
    async find(address: string): Promise<string | null> {
      const path = localFilePath(address);
      if (path === null) return null;
      starting ??= start().catch((error) => {
        starting = null;
        throw error;
      });
      const { port } = await starting;
      return `http://127.0.0.1:${port}/${secret}?path=${encodeURIComponent(path)}`;
    },

    async stop(): Promise<void> {
      const { server } = (await starting) ?? {};
      server?.close();
      server?.closeAllConnections();
    },
  };
}

async function stream(
  { handle, size }: AcceptedFile,
  type: string,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  // The client has gone, for example a player that was seeking in a video.
  if (response.destroyed) return handle.close();
  const range = readRange(request.headers.range, size);
  response.setHeader('Accept-Ranges', 'bytes');
  // Files change, and copies of them don't belong in the browser's profile.
  response.setHeader('Cache-Control', 'no-store');
  if (range === 'unsatisfiable') {
    await handle.close();
    response.setHeader('Content-Range', `bytes */${size}`);
    return refuse(response, 416, 'Range Not Satisfiable');
  }

  const { start, end } = range ?? { start: 0, end: size - 1 };
  const length = end - start + 1;
  response.statusCode = range ? 206 : 200;
  if (range) response.setHeader('Content-Range', `bytes ${start}-${end}/${size}`);
  response.setHeader('Content-Type', type);
  response.setHeader('Content-Length', length);
  if (request.method === 'HEAD' || length === 0) {
    await handle.close();
    response.end();
    return;
  }

  const content = handle.createReadStream({ start, end });
  response.once('close', () => content.destroy());
  content.pipe(response, { end: false });
  await once(content, 'close');
  // The file became shorter in the meantime. Only a dropped connection tells the client that
  // something is missing.
  if (content.bytesRead < length) response.destroy();
  else response.end();
}

function refuse(response: ServerResponse, status: number, text: string): void {
  if (response.headersSent) {
    response.destroy();
    return;
  }
  response.statusCode = status;
  response.setHeader('Content-Type', 'text/plain');
  response.setHeader('Content-Length', Buffer.byteLength(text));
  response.end(text);
}
