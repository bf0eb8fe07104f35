/*
 * Builds an application whose catch-all route answers 200 to whatever gets past the access
 * middleware, and sends it requests in memory. The table of cases varies the address and headers
 * and expects 200, 401 or 403. The middleware itself only refuses with 401, so the 403 cases rest
 * on what createService has set up before it. A separate test checks the answer to a browser's
 * preflight.
 */
import type { Hono } from 'hono';
import { expect, test } from 'vitest';
import { createService } from '../http/service.ts';
import { requireAccess } from './access.ts';

const PAGE = 'https://page.test';

function service(): Hono {
  const app = createService({ origins: [PAGE], control: null });
  app.use(requireAccess([PAGE], 'secret'));
  return app.all('*', (context) => context.text('in'));
}
const app = service();

const page = { Origin: PAGE };
const known = { 'X-Quelix-Local-Capability': 'secret' };
const wrong = { 'X-Quelix-Local-Capability': 'guess' };
const foreign = { Origin: 'https://evil.test' };
const local = 'http://localhost:5001';

// A given capability is compared on every path, so a guess fails even on /health, which is free
// without one. With neither Referer nor Origin, a picture has no page to vouch for it and gets
// 401.
test.each([
  ['the page', `${local}/runs`, { ...page, ...known }, 200],
  ['the host', 'http://127.0.0.1:5001/runs', known, 200],
  ['a name below localhost', 'http://s1.localhost:5001/runs', known, 200],
  ['nobody known', `${local}/runs`, page, 401],
  ['a guess', `${local}/runs`, wrong, 401],
  ['another page', `${local}/runs`, { ...foreign, ...known }, 403],
  ['a foreign name', 'http://localhost.evil.test:5001/runs', known, 403],
  ['a look for the backend', `${local}/health`, page, 200],
  ["another application's look", `${local}/health`, wrong, 401],
  ["another page's look", `${local}/health`, foreign, 403],
  ['a picture of the page', `${local}/files/stream?path=a`, { Referer: `${PAGE}/` }, 200],
  ['a picture elsewhere', `${local}/files/stream?path=a`, { Referer: 'https://evil.test/' }, 401],
  ['a picture of nobody', `${local}/files/stream?path=a`, {}, 401],
])('%s gets the right answer', async (_who, address, headers, status) => {
  const { host } = new URL(address);
  // No connection is made, so the Host header must be set by hand to match the address.
  const response = await app.request(address, {
    headers: { ...headers, Host: host } as HeadersInit,
  });
  expect(response.status).toBe(status);
});

test('the page may send its own headers, but no others', async () => {
  const answer = await app.request(`${local}/runs`, {
    method: 'OPTIONS',
    headers: {
      ...page,
      Host: 'localhost:5001',
      'Access-Control-Request-Method': 'PATCH',
      'Access-Control-Request-Headers': 'authorization,x-other',
    },
  });
  expect(answer.status).toBe(204);
  const allowed = answer.headers.get('access-control-allow-headers');
  expect(allowed).toContain('X-Quelix-Local-Capability');
  // An answer that merely echoed the requested headers would contain x-other and fail here.
  expect(allowed).not.toMatch(/\*|x-other/i);
  expect(answer.headers.get('access-control-allow-methods')).toContain('PATCH');
});
