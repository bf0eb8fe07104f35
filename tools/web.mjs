import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { createReadStream } from 'node:fs';
import { mkdir, readFile, rename, stat, writeFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import { homedir } from 'node:os';
import { dirname, join, resolve, sep } from 'node:path';
import { fileURLToPath } from 'node:url';
import { parseArgs } from 'node:util';
import { reportFrame } from '../page/files/html-report/report-frame.mjs';
import { provideBuild } from './current-build.mjs';
import { endWithNpm } from './npm-shell.mjs';
import { startServices } from './services.mjs';
import { setUp } from './setup.mjs';

const pageFolder = fileURLToPath(new URL('../dist/page/', import.meta.url));

/** Unknown addresses of services must fail instead of returning the page. */
const serviceAddress = /^\/(api|health|__control)(\/|$)/;

const COOKIE_RULES = 'HttpOnly; SameSite=Lax; Path=/; Max-Age=31536000';

const SECRET = /^[\w-]{32}$/;

const options = readOptions();
let port = options.port;
endWithNpm();
await setUp('packages');
await provideBuild();
// Imported late, because on a new machine it has only just been installed.
const { default: mime } = await import('mime');
const connections = new URL('../dist/host/connection-owner.js', import.meta.url).href;
/** @type {typeof import('../loopback/connection-owner.ts')} */
const { isOwnProgram } = await import(connections);

/** @type {typeof import('../loopback/folder-lock.ts')} */
const { findHolder } = await import(new URL('../dist/host/folder-lock.js', import.meta.url).href);

const secret = await keepSecret(join(options.data, 'page-secret'));
const running = await findHolder(join(options.data, 'cloud'));
if (running) {
  console.error(`Quelix is already running with this data. Open ${running}/${secret}`);
  process.exit(1);
}
// Kept, so that tabs which are still open go on after a restart.
const capability = await keepSecret(join(options.data, 'backend-capability'));

const seeding = new URL('../dist/host/example-skills.js', import.meta.url).href;
/** @type {typeof import('../host/services/example-skills.ts')} */
const { seedExampleSkills } = await import(seeding);
await seedExampleSkills(
  { folders: { skills: join(options.data, 'home/skills') }, log: console },
  fileURLToPath(new URL('../resources/example-skills', import.meta.url)),
);

const server = createServer((request, response) => {
  // A build may be replacing the page's files at the moment.
  answer(request, response).catch(() => response.destroy());
});
server.on('error', (error) => {
  const taken = /** @type {NodeJS.ErrnoException} */ (error).code === 'EADDRINUSE';
  console.error(taken ? `Port ${port} is in use: choose another with --port.` : error.message);
  process.exit(1);
});
server.listen(port, '127.0.0.1');
await once(server, 'listening');
const address = server.address();
if (address && typeof address === 'object') port = address.port;

const starting = startServices({
  origins: [`http://127.0.0.1:${port}`, `http://localhost:${port}`],
  firstPort: options.port && options.port + 1,
  folder: options.data,
  capability,
});
const services = await starting.catch((error) => {
  console.error(error.message);
  process.exit(1);
});
for (const signal of ['SIGINT', 'SIGTERM']) {
  process.on(signal, async () => {
    server.close();
    server.closeAllConnections();
    await services.end();
  });
}
const { backend, cloud } = services;
console.log(JSON.stringify({ page: `http://127.0.0.1:${port}/${secret}`, backend, cloud }));

/**
 * @param {import('node:http').IncomingMessage} request
 * @param {import('node:http').ServerResponse} response
 */
async function answer(request, response) {
  /** @param {number} status */
  const refuse = (status) => response.writeHead(status, { 'Content-Length': 0 }).end();

  // A foreign site could make its own name point to this computer, and then read the answers.
  if (![`127.0.0.1:${port}`, `localhost:${port}`].includes(request.headers.host ?? '')) {
    return refuse(403);
  }
  if (request.method !== 'GET' && request.method !== 'HEAD') return refuse(405);

  const path = readPath(request.url ?? '/');
  if (path === null) return refuse(400);
  if (path === `/${secret}` || path.startsWith(`/${secret}/`)) {
    const rest = request.url?.slice(secret.length + 1).replace(/^[\\/]*/, '/');
    response.setHeader('Set-Cookie', `${cookieName()}=${secret}; ${COOKIE_RULES}`);
    return response.writeHead(303, { Location: rest }).end();
  }
  if (path === '/report-frame') {
    const { headers, html } = reportFrame(new URL(request.url ?? '', 'http://page').searchParams);
    return response.writeHead(200, headers).end(html);
  }
  const found = await findFile(path);
  const wantsPage = request.headers.accept?.includes('text/html') && !serviceAddress.test(path);
  const file = found ?? (wantsPage ? await findFile('/index.html') : null);
  if (!file) return refuse(404);

  if (path === '/' || file !== found) {
    if (await isOwner(request)) return answerWithPage(request, response, file.place);
    response.writeHead(403, { 'Content-Type': 'text/plain; charset=utf-8' });
    return response.end('Open the address that "npm run web" has printed.\n');
  }
  const type = mime.getType(file.place) ?? 'application/octet-stream';
  response.writeHead(200, {
    'Content-Type': type.startsWith('text/') ? `${type}; charset=utf-8` : type,
    'Content-Length': file.size,
    // The names of files in assets/ change with their content.
    'Cache-Control': path.startsWith('/assets/') ? 'max-age=31536000, immutable' : 'no-cache',
    'X-Content-Type-Options': 'nosniff',
  });
  if (request.method === 'HEAD') return response.end();
  createReadStream(file.place)
    .on('error', () => response.destroy())
    .pipe(response);
}

/**
 * The page can do anything on this computer that its user can, but other users can request it, too.
 * So the printed address contains a secret, which the browser then keeps in a cookie. The secret
 * never changes, so that bookmarks keep working.
 * @param {string} file
 */
async function keepSecret(file) {
  try {
    const known = await readFile(file, 'utf8').catch((error) => {
      if (error.code === 'ENOENT') return '';
      throw error;
    });
    if (SECRET.test(known)) return known;
    if (known) await rename(file, `${file}.damaged-${Date.now()}`);
    const made = randomBytes(24).toString('base64url');
    await mkdir(dirname(file), { recursive: true, mode: 0o700 });
    // Without flushing, a power cut could leave NUL bytes.
    await writeFile(file, made, { mode: 0o600, flush: true });
    return made;
  } catch (error) {
    console.error(`${file} can't be used: ${error instanceof Error ? error.message : error}`);
    process.exit(1);
  }
}

/** Browsers send cookies to all ports of a host, so the name contains the port. */
function cookieName() {
  return `quelix-${port}`;
}

/**
 * Browsers also send the cookie to other users' servers on this computer, which could misuse it.
 * @param {import('node:http').IncomingMessage} request
 */
async function isOwner({ headers, socket }) {
  const hasCookie = (headers.cookie ?? '').split('; ').includes(`${cookieName()}=${secret}`);
  return hasCookie && (await isOwnProgram(socket));
}

/**
 * Sends the page with the addresses of its services.
 * @param {import('node:http').IncomingMessage} request
 * @param {import('node:http').ServerResponse} response
 * @param {string} place
 */
async function answerWithPage(request, response, place) {
  // A tab that is still open may request the page before the services are ready.
  const { backend, cloud } = await starting;
  const settings = JSON.stringify({
    cloudBaseUrl: cloud,
    localBackendEndpoint: backend,
    localCapability: capability,
    websiteBaseUrl: process.env.QUELIX_WEBSITE_URL ?? '',
  });
  const html = (await readFile(place, 'utf8')).replace(
    '<head>',
    `<head><script>globalThis.quelixSettings = ${settings};</script>`,
  );
  response.writeHead(200, {
    'Content-Type': 'text/html; charset=utf-8',
    'Content-Length': Buffer.byteLength(html),
    'Cache-Control': 'no-cache',
    'X-Content-Type-Options': 'nosniff',
    // The host names of links could reveal what the user is reading.
    'X-DNS-Prefetch-Control': 'off',
    'Content-Security-Policy': "frame-ancestors 'self'",
  });
  response.end(request.method === 'HEAD' ? undefined : html);
}

/** Port 0 means any free port. The services use the next two. */
function readOptions() {
  try {
    const { values } = parseArgs({
      options: {
        port: { type: 'string', default: '4300' },
        data: { type: 'string', default: join(homedir(), '.quelix', 'web') },
      },
    });
    const port = Number(values.port);
    if (Number.isInteger(port) && port >= 0 && port < 65_534) {
      return { port, data: resolve(values.data) };
    }
    console.error(`Not a port: ${values.port}`);
  } catch (error) {
    console.error(error instanceof Error ? error.message : error);
  }
  process.exit(1);
}

/**
 * Returns the decoded path, or null if it can't be the name of a file.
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
  // An encoded ".." isn't removed when the address is parsed.
  if (!place.startsWith(pageFolder) || place.endsWith(sep)) return null;
  const file = await stat(place).catch(() => null);
  return file?.isFile() ? { place, size: file.size } : null;
}
