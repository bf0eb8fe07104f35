import { createReadStream } from 'node:fs';
import { stat } from 'node:fs/promises';
import { createServer } from 'node:http';
import { extname, join, sep } from 'node:path';
import { fileURLToPath } from 'node:url';
import { parseArgs } from 'node:util';
import { provideBuild } from './current-build.mjs';
import { endWithNpm } from './npm-shell.mjs';
import { setUp } from './setup.mjs';

const pageFolder = fileURLToPath(new URL('../dist/page/', import.meta.url));

/** @type {Record<string, string>} */
const types = {
  '.css': 'text/css; charset=utf-8',
  '.html': 'text/html; charset=utf-8',
  '.ico': 'image/x-icon',
  '.jpg': 'image/jpeg',
  '.js': 'text/javascript; charset=utf-8',
  '.json': 'application/json; charset=utf-8',
  '.map': 'application/json; charset=utf-8',
  '.mjs': 'text/javascript; charset=utf-8',
  '.mp3': 'audio/mpeg',
  '.mp4': 'video/mp4',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.ttf': 'font/ttf',
  '.txt': 'text/plain; charset=utf-8',
  '.wasm': 'application/wasm',
  '.webm': 'video/webm',
  '.webp': 'image/webp',
  '.woff': 'font/woff',
  '.woff2': 'font/woff2',
};

/** Addresses of services: what they don't know must fail, not look like a page. */
const serviceAddress = /^\/(api|health|__control)(\/|$)/;

let port = readPort();
endWithNpm();
await setUp('packages');
await provideBuild();

const server = createServer(async (request, response) => {
  /** @param {number} status */
  const refuse = (status) => response.writeHead(status, { 'Content-Length': 0 }).end();

  // A foreign site whose name is made to lead here must not read the page's answers.
  if (![`127.0.0.1:${port}`, `localhost:${port}`].includes(request.headers.host ?? '')) {
    return refuse(403);
  }
  if (request.method !== 'GET' && request.method !== 'HEAD') return refuse(405);

  const path = readPath(request.url ?? '/');
  if (path === null) return refuse(400);
  const found = await findFile(path);
  const wantsPage = request.headers.accept?.includes('text/html') && !serviceAddress.test(path);
  const file = found ?? (wantsPage ? await findFile('/index.html') : null);
  if (!file) return refuse(404);

  response.writeHead(200, {
    'Content-Type': types[extname(file.place)] ?? 'application/octet-stream',
    'Content-Length': file.size,
    // The names under assets/ change with their content.
    'Cache-Control': path.startsWith('/assets/') ? 'max-age=31536000, immutable' : 'no-cache',
    'X-Content-Type-Options': 'nosniff',
  });
  if (request.method === 'HEAD') return response.end();
  createReadStream(file.place)
    .on('error', () => response.destroy())
    .pipe(response);
});

server.on('error', (error) => {
  const taken = /** @type {NodeJS.ErrnoException} */ (error).code === 'EADDRINUSE';
  console.error(taken ? `Port ${port} is in use: choose another with --port.` : error.message);
  process.exit(1);
});
server.listen(port, '127.0.0.1', () => {
  const address = server.address();
  if (address && typeof address === 'object') port = address.port;
  console.log(JSON.stringify({ page: `http://127.0.0.1:${port}` }));
});
for (const signal of ['SIGINT', 'SIGTERM']) {
  process.on(signal, () => {
    server.close();
    server.closeAllConnections();
  });
}

/** 0 takes any free port. */
function readPort() {
  try {
    const { values } = parseArgs({
      // The services keep their state in the data folder; the page alone needs none.
      options: { port: { type: 'string', default: '4300' }, data: { type: 'string' } },
    });
    const number = Number(values.port);
    if (Number.isInteger(number) && number >= 0 && number < 65_536) return number;
    console.error(`Not a port: ${values.port}`);
  } catch (error) {
    console.error(error instanceof Error ? error.message : error);
  }
  process.exit(1);
}

/**
 * The decoded path, or null when it names no file that could be served.
 * @param {string} address
 */
function readPath(address) {
  try {
    const path = decodeURIComponent(new URL(address, 'http://page').pathname);
    return path.includes('\0') ? null : path;
  } catch {
    return null;
  }
}

/** @param {string} path */
async function findFile(path) {
  const place = join(pageFolder, path === '/' ? 'index.html' : path);
  // An encoded ".." survives the address's own normalisation.
  if (!place.startsWith(pageFolder) || place.endsWith(sep)) return null;
  const file = await stat(place).catch(() => null);
  return file?.isFile() ? { place, size: file.size } : null;
}
