import { createServer, type IncomingMessage } from 'node:http';
import { text } from 'node:stream/consumers';
import { expect, test } from 'vitest';
import { listenOnLoopback } from '#loopback/listen.ts';
import { plainRequest } from '../../trial-tasks/plain-request.ts';
import { subscriptionModel } from './subscription-model.ts';

test("each question uses the host's current token", async () => {
  const asked: [IncomingMessage, string][] = [];
  let token: string | null = 'first';
  let refusal = 404;
  const server = createServer(async (request, response) => {
    asked.push([request, await text(request)]);
    if (request.url !== '/subscription-token') return response.writeHead(400).end('{}');
    response.writeHead(token ? 200 : refusal).end(JSON.stringify({ access_token: token }));
  });
  const port = await listenOnLoopback(server);
  const url = `http://127.0.0.1:${port}`;
  const request = plainRequest({ email: 'ann@example.test', model_platform: 'openai' });
  const broker = { url, capability: 'known' };
  const model = subscriptionModel(request, { broker, subscriptionApiUrl: url });
  const ask = () =>
    model?.ask({
      instructions: 'Be kind',
      messages: [{ role: 'user', content: 'Hi' }],
      tools: {},
      signal: new AbortController().signal,
    });

  await expect(ask()).rejects.toThrow('failed');
  token = 'second';
  await expect(ask()).rejects.toThrow('failed');
  expect(asked.map(([{ headers }]) => headers.authorization)).toEqual([
    'Bearer known',
    'Bearer first',
    'Bearer known',
    'Bearer second',
  ]);
  expect(asked[0]?.[1]).toBe('{"email":"ann@example.test"}');
  token = null;
  await expect(ask()).rejects.toThrow('Sign in again');
  // The internet is gone for a while, for example.
  refusal = 503;
  await expect(ask()).rejects.toMatchObject({ repeat: 'a few times' });
  server.close();
  server.closeAllConnections();
});
