import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { createServer } from 'node:http';
import { getRequestListener } from '@hono/node-server';
import { Hono } from 'hono';
import { bearerAuth } from 'hono/bearer-auth';
import { bodyLimit } from 'hono/body-limit';
import { HTTPException } from 'hono/http-exception';
import { isLoopbackHost } from '#api/loopback.ts';
import { listenOnLoopback } from '#loopback/listen.ts';
import type { SecretVault } from './secrets/index.ts';
import type { Subscription } from './subscription/index.ts';

const MAXIMUM_BODY_BYTES = 64 * 1024;

export interface Broker {
  url: string;
  /** Gives access to the user's secrets, so only the backend may have it. */
  capability: string;
  stop(): Promise<void>;
}

/** Answers the backend's requests for secrets and the subscription's token while agents work. */
export async function openBroker(
  vault: Pick<SecretVault, 'resolve' | 'forgetSpace'>,
  subscription: Pick<Subscription, 'accessToken'>,
): Promise<Broker> {
  const capability = randomBytes(32).toString('base64url');
  const app = new Hono();

  // Any web page can send requests here, and can make a domain name point to this computer.
  app.use(async ({ req, json }, next) => {
    if (req.header('origin') !== undefined) return json({ error: 'Not for web pages' }, 403);
    if (!isLoopbackHost(req.header('host') ?? '')) return json({ error: 'Unknown host' }, 403);
    await next();
  });
  app.use(bearerAuth({ token: capability }));
  app.use(bodyLimit({ maxSize: MAXIMUM_BODY_BYTES }));

  app.post('/workspace-secrets/status', async ({ req, json }) => {
    const { state } = await vault.resolve(await readRecord(req.raw));
    return json({ state });
  });
  app.post('/workspace-secrets/resolve', async ({ req, json }) => {
    const secret = await vault.resolve(await readRecord(req.raw));
    if (secret.state === 'available') return json({ value: secret.value });
    return json({ error: secret.state }, secret.state === 'missing' ? 404 : 409);
  });
  app.post('/workspace-secrets/forget-space', async ({ req, json }) => {
    const { space_id } = await readRecord(req.raw);
    if (typeof space_id !== 'string') return json({ error: 'Which Space?' }, 400);
    await vault.forgetSpace(space_id);
    return json({});
  });
  app.post('/subscription-token', async ({ req, json }) => {
    const { email, refused_token } = await readRecord(req.raw);
    const refused = typeof refused_token === 'string' ? refused_token : undefined;
    const token = typeof email === 'string' ? await subscription.accessToken(email, refused) : null;
    return token ? json(token) : json({ error: 'not_connected' }, 404);
  });
  app.onError((error, { json }) =>
    error instanceof HTTPException ? error.getResponse() : json({ error: error.message }, 503),
  );

  const server = createServer(getRequestListener(app.fetch));
  const port = await listenOnLoopback(server);
  return {
    url: `http://127.0.0.1:${port}`,
    capability,
    async stop() {
      server.close();
      server.closeAllConnections();
      await once(server, 'close');
    },
  };
}

async function readRecord(request: Request): Promise<Record<string, unknown>> {
  const body = await request.json().catch(() => null);
  if (typeof body === 'object' && body) return body;
  throw new HTTPException(400, { message: 'The body must be a JSON object' });
}
