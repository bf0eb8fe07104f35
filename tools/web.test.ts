import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { request } from 'node:http';
import { createInterface } from 'node:readline';
import { fileURLToPath } from 'node:url';
import { afterAll, beforeAll, expect, test } from 'vitest';

let server: ChildProcess;
let port: number;

beforeAll(async () => {
  const script = fileURLToPath(new URL('web.mjs', import.meta.url));
  const started = spawn(process.execPath, [script, '--port', '0'], {
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  server = started;
  const [line] = await once(createInterface(started.stdout), 'line');
  port = Number(new URL(JSON.parse(line).page).port);
}, 60_000);

afterAll(async () => {
  const gone = once(server, 'exit');
  server.kill('SIGTERM');
  expect(await gone).toEqual([0, null]);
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
