import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { request } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { fileURLToPath } from 'node:url';
import { afterAll, beforeAll, expect, test } from 'vitest';

let server: ChildProcess;
let port: number;
let data: string;

beforeAll(async () => {
  const script = fileURLToPath(new URL('web.mjs', import.meta.url));
  data = await mkdtemp(join(tmpdir(), 'quelix-web-'));
  const started = spawn(process.execPath, [script, '--port', '0', '--data', data], {
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  server = started;
  const [line] = await once(createInterface(started.stdout), 'line');
  const { page, backend, cloud } = JSON.parse(line);
  port = Number(new URL(page).port);
  // The page may use both, and knows where they are.
  expect(await (await fetch(page)).text()).toContain(`"cloudBaseUrl":"${cloud}"`);
  for (const service of [backend, cloud]) {
    const answer = await fetch(`${service}/health`, { headers: { Origin: page } });
    expect(answer.headers.get('access-control-allow-origin')).toBe(page);
  }
});

afterAll(async () => {
  const gone = once(server, 'exit');
  server.kill('SIGTERM');
  expect(await gone).toEqual([0, null]);
  await rm(data, { recursive: true });
});

const browser = { accept: 'text/html,*/*;q=0.8' };

test.each([
  { path: '/', status: 200, type: 'text/html; charset=utf-8' },
  { path: '/some/route', headers: browser, status: 200, type: 'text/html; charset=utf-8' },
  { path: '/some/route', status: 404 },
  { path: '/health', headers: browser, status: 404 },
  { path: '/api/v1/unknown', headers: browser, status: 404 },
  { path: '/../host/main.js', status: 404 },
  { path: '/..%2fhost%2fmain.js', status: 404 },
  { path: '/%ff', status: 400 },
  { path: '/', headers: { host: 'foreign.test' }, status: 403 },
  { path: '/', method: 'POST', status: 405 },
])('$method $path $headers is answered with $status', async ({ status, type, ...asked }) => {
  const sent = request({ host: '127.0.0.1', port, ...asked }).end();
  const [answer] = await once(sent, 'response');
  answer.resume();
  expect(answer.statusCode).toBe(status);
  expect(answer.headers['content-type']).toBe(type);
});
