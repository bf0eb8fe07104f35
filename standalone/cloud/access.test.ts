import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { WebSocket } from 'ws';
import { startCloud } from './server.ts';

// Whoever asks here is another user of this computer.
vi.mock('#loopback/connection-owner.ts', () => ({ isOwnProgram: async () => false }));

let folder: string;
let cloud: Awaited<ReturnType<typeof startCloud>>;
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quelix-cloud-'));
  cloud = await startCloud({ folder, port: 0, origins: [], controlled: false, pageFolder: folder });
});
afterAll(async () => {
  cloud.close();
  await rm(folder, { recursive: true });
});

const user = JSON.stringify({ email: 'eve@example.test', password: 'correct horse' });

test.each([
  ['GET', '/health', 403],
  ['POST', '/api/v1/user/sign-up', 403],
  ['POST', '/api/v1/user/sign-in', 403],
  ['POST', '/api/v1/remote-control/sessions', 403],
  ['POST', '/api/v1/webhook/unknown', 404],
  ['GET', '/api/v1/remote-control/sessions/unknown', 404],
  ['GET', '/assets/unknown.js', 404],
])("another user's %s %s is answered with %i", async (method, path, status) => {
  const body = method === 'POST' ? user : undefined;
  const answer = await fetch(`http://127.0.0.1:${cloud.port}${path}`, { method, body });
  expect(answer.status).toBe(status);
});

test('another user can follow a link, but not subscribe for an account', async () => {
  const open = (path: string) => new WebSocket(`ws://127.0.0.1:${cloud.port}/api/v1${path}`);
  await once(open('/remote-control/sessions/unknown/events/subscribe'), 'open');
  const [error] = await once(open('/execution/subscribe'), 'error');
  expect(error.message).toContain('403');
});
