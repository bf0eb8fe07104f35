import { request } from 'node:http';
import { text } from 'node:stream/consumers';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type Broker, openBroker } from './secret-broker.ts';
import type { ResolvedSecret } from './secrets/index.ts';

let broker: Broker;
const resolve = vi.fn(async (): Promise<ResolvedSecret> => ({ state: 'missing' }));
const forgetSpace = vi.fn(async () => {});
const accessToken = vi.fn(async (email: string, _refused?: string) =>
  email === 'ada@example.com' ? { access_token: 'access', expires_at: null } : null,
);

beforeEach(async () => {
  broker = await openBroker({ resolve, forgetSpace }, { accessToken });
});
afterEach(async () => {
  await broker.stop();
  vi.clearAllMocks();
});

/** `fetch` wouldn't let the test choose Host and Origin. */
async function post(path: string, body: unknown, headers: Record<string, string> = {}) {
  const sent = request(`${broker.url}${path}`, {
    method: 'POST',
    headers: { authorization: `Bearer ${broker.capability}`, ...headers },
  });
  const answered = new Promise<{ status?: number; body: string }>((resolve, reject) => {
    sent.on('error', reject);
    sent.on('response', async (response) =>
      resolve({ status: response.statusCode, body: await text(response) }),
    );
  });
  sent.end(typeof body === 'string' ? body : JSON.stringify(body));
  return answered;
}

test.each<[string, Record<string, string>, number]>([
  ['a web page', { origin: 'https://evil.example' }, 403],
  ['a page without an origin of its own', { origin: 'null' }, 403],
  ['a page of this computer', { origin: 'http://localhost:3000' }, 403],
  ['a foreign name that leads here', { host: 'evil.example' }, 403],
  ['a name that only begins like this computer', { host: 'localhost.evil.example' }, 403],
  ['a program without the secret', { authorization: '' }, 401],
  ['a program with another secret', { authorization: `Bearer ${'x'.repeat(43)}` }, 401],
])('%s gets no secret', async (_, headers, status) => {
  const answer = await post('/workspace-secrets/resolve', {}, headers);
  expect(answer.status).toBe(status);
  expect(resolve).not.toHaveBeenCalled();
});

test.each<[ResolvedSecret, number, object]>([
  [{ state: 'available', value: 'hunter2' }, 200, { value: 'hunter2' }],
  [{ state: 'missing' }, 404, { error: 'missing' }],
  [{ state: 'needs_rebind' }, 409, { error: 'needs_rebind' }],
])('the backend resolves a secret: %o', async (secret, status, body) => {
  resolve.mockResolvedValue(secret);
  const binding = { secret_ref: 'wsvault_x', slot_id: 'KEY' };
  const resolved = await post('/workspace-secrets/resolve', binding, { host: 'localhost' });
  expect({ ...resolved, body: JSON.parse(resolved.body) }).toEqual({ status, body });
  expect(resolve).toHaveBeenCalledWith(binding);
  const asked = await post('/workspace-secrets/status', binding);
  expect(JSON.parse(asked.body)).toEqual({ state: secret.state });
});

test('the backend can delete the secrets of a deleted Space', async () => {
  expect((await post('/workspace-secrets/forget-space', {})).status).toBe(400);
  expect(forgetSpace).not.toHaveBeenCalled();
  expect((await post('/workspace-secrets/forget-space', { space_id: 's1' })).status).toBe(200);
  expect(forgetSpace).toHaveBeenCalledWith('s1');
});

test('the backend gets the subscription’s token of a connected user', async () => {
  const connected = await post('/subscription-token', { email: 'ada@example.com' });
  expect(JSON.parse(connected.body)).toEqual({ access_token: 'access', expires_at: null });
  await post('/subscription-token', { email: 'ada@example.com', refused_token: 'old' });
  expect(accessToken).toHaveBeenLastCalledWith('ada@example.com', 'old');
  expect((await post('/subscription-token', { email: 'bob@example.com' })).status).toBe(404);
  accessToken.mockRejectedValueOnce(new Error('The keyring is locked'));
  expect((await post('/subscription-token', { email: 'ada@example.com' })).status).toBe(503);
});

test('a body that is too large or no record is refused', async () => {
  expect((await post('/subscription-token', { email: 'x'.repeat(70_000) })).status).toBe(413);
  for (const body of ['', '{', 'null']) {
    expect((await post('/subscription-token', body)).status).toBe(400);
  }
  expect(accessToken).not.toHaveBeenCalled();
});
