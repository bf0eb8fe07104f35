import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync } from 'node:fs';
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { type IncomingMessage, type RequestOptions, request } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { text } from 'node:stream/consumers';
import { fileURLToPath } from 'node:url';
import { afterAll, beforeAll, expect, test } from 'vitest';

let server: ChildProcess;
let address: string;
let port: number;
let services: string[];
/** The cookie of a browser that has opened the printed address. */
let cookie: string;
let data: string;

beforeAll(async () => {
  const script = fileURLToPath(new URL('web.mjs', import.meta.url));
  data = await mkdtemp(join(tmpdir(), 'quelix-web-'));
  // As after a power cut: the address must open the page all the same.
  await writeFile(join(data, 'page-secret'), '\0'.repeat(32));
  const started = spawn(process.execPath, [script, '--port', '0', '--data', data], {
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  server = started;
  const [line] = await once(createInterface(started.stdout), 'line');
  const { page, backend, cloud } = JSON.parse(line);
  address = page;
  port = Number(new URL(page).port);
  // The page may use both.
  const { origin } = new URL(page);
  services = [backend, cloud];
  for (const service of services) {
    const answer = await fetch(`${service}/health`, { headers: { Origin: origin } });
    expect(answer.headers.get('access-control-allow-origin')).toBe(origin);
  }
});

afterAll(async () => {
  const gone = once(server, 'exit');
  server.kill('SIGTERM');
  expect(await gone).toEqual([0, null]);
  await rm(data, { recursive: true, maxRetries: 10 });
});

test('a second start on the same data names the address of the first', async () => {
  const script = fileURLToPath(new URL('web.mjs', import.meta.url));
  const second = spawn(process.execPath, [script, '--port', '0', '--data', data], {
    stdio: ['ignore', 'ignore', 'pipe'],
  });
  const [told, [code]] = await Promise.all([text(second.stderr), once(second, 'exit')]);
  expect(told).toContain(address);
  expect(code).toBe(1);
});

async function ask(asked: RequestOptions): Promise<IncomingMessage> {
  const sent = request({ host: '127.0.0.1', port, ...asked }).end();
  const [answer] = await once(sent, 'response');
  return answer;
}

test('only the printed address opens the page, which can then use the backend', async () => {
  const { pathname } = new URL(address);
  const first = await ask({ path: `${pathname}/some/route?a=1` });
  expect(first.statusCode).toBe(303);
  expect(first.headers.location).toBe('/some/route?a=1');
  cookie = first.headers['set-cookie']?.[0]?.split(';')[0] ?? '';
  const page = await ask({ path: '/', headers: { cookie } });
  const [, settings = ''] = /quelixSettings = (.*?);<\/script>/.exec(await text(page)) ?? [];
  const { localBackendEndpoint, localCapability } = JSON.parse(settings);

  const headers = { Origin: new URL(address).origin };
  const runs = `${localBackendEndpoint}/runs`;
  expect((await fetch(runs, { headers })).status).toBe(401);
  const known = { ...headers, 'X-Quelix-Local-Capability': localCapability };
  expect((await fetch(runs, { headers: known })).status).toBe(200);
});

// Only root can run programs as another user.
test.runIf(process.getuid?.() === 0)('another user gains nothing from the cookie', async () => {
  const script = `const headers = { cookie: ${JSON.stringify(cookie)} };
    fetch('http://127.0.0.1:${port}/', { headers }).then(({ status }) => console.log(String(status)));`;
  const stranger = spawn(process.execPath, ['--eval', script], { uid: 65_534, cwd: '/' });
  expect(await text(stranger.stdout)).toBe('403\n');
});

const browser = { accept: 'text/html,*/*;q=0.8' };

test.each([
  { path: '/', isOwner: true, status: 200, type: 'text/html; charset=utf-8' },
  {
    path: '/some/route',
    headers: browser,
    isOwner: true,
    status: 200,
    type: 'text/html; charset=utf-8',
  },
  { path: '/', status: 403, type: 'text/plain; charset=utf-8' },
  { path: '/some/route', headers: browser, status: 403, type: 'text/plain; charset=utf-8' },
  { path: '/some/route', status: 404 },
  { path: '/health', headers: browser, status: 404 },
  { path: '/api/v1/unknown', headers: browser, status: 404 },
  { path: '/../host/main.js', status: 404 },
  { path: '/..%2fhost%2fmain.js', status: 404 },
  { path: '/%ff', status: 400 },
  { path: '/', headers: { host: 'foreign.test' }, status: 403 },
  { path: '/', method: 'POST', status: 405 },
])(
  '$method $path $headers is answered with $status',
  async ({ status, type, isOwner, ...asked }) => {
    const headers = { ...asked.headers, ...(isOwner && { cookie }) };
    const answer = await ask({ ...asked, headers });
    answer.resume();
    expect(answer.statusCode).toBe(status);
    expect(answer.headers['content-type']).toBe(type);
  },
);

test.skipIf(process.platform !== 'linux')('a service that crashes is started again', async () => {
  const { pid } = server;
  const children = await readFile(`/proc/${pid}/task/${pid}/children`, 'utf8');
  const ids = children.trim().split(' ').map(Number);
  expect(ids).toHaveLength(services.length);
  for (const id of ids) process.kill(id, 'SIGKILL');
  const areGone = () => ids.every((id) => !existsSync(`/proc/${id}/cwd`));
  await expect.poll(areGone, { timeout: 30_000 }).toBe(true);
  for (const service of services) {
    const isWell = () =>
      fetch(`${service}/health`).then(
        ({ ok }) => ok,
        () => false,
      );
    await expect.poll(isWell, { timeout: 60_000 }).toBe(true);
  }
});
