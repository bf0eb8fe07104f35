/*
 * Checks how a subscription model gets its token for each question and what it does when the
 * service refuses one. A single local server plays both the host that hands out tokens and the
 * service that answers questions, told apart by path. Tests replace `host` and `service` to choose
 * the replies, then read in `asked` which requests came in what order. The service never answers
 * successfully, so each question ends in an error whose text or fields are compared.
 */
import { createServer, type Server } from 'node:http';
import { text } from 'node:stream/consumers';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { listenOnLoopback } from '#loopback/listen.ts';
import { plainRequest } from '../../trial-tasks/plain-request.ts';
import { subscriptionModel } from './subscription-model.ts';

type Reply = [status: number, body: object];

let server: Server;
/** The token in each request, and what was sent to the host. */
let asked: string[];
/**
 * The server looks these up at each request, so a test can change a reply between two questions to
 * the same model.
 */
let host: (body: { email: string; refused_token?: string }) => Reply;
let service: (token: string) => Reply;
let ask: () => Promise<unknown>;

beforeEach(async () => {
  asked = [];
  service = () => [400, {}];
  server = createServer(async (request, response) => {
    const token = request.headers.authorization?.replace('Bearer ', '') ?? '';
    const body = await text(request);
    const isForHost = request.url === '/subscription-token';
    asked.push(isForHost ? `${token} ${body}` : token);
    const isForModel = request.url === '/v1/responses';
    const [status, answer] = isForHost
      ? host(JSON.parse(body))
      : isForModel
        ? service(token)
        : [404, {}];
    response.writeHead(status).end(JSON.stringify(answer));
  });
  const url = `http://127.0.0.1:${await listenOnLoopback(server)}`;
  const request = plainRequest({ email: 'ann@example.test', model_platform: 'openai' });
  const broker = { url, capability: 'known' };
  const model = subscriptionModel(request, { broker, subscriptionApiUrl: url });
  ask = async () =>
    model?.ask({
      instructions: 'Be kind',
      messages: [{ role: 'user', content: 'Hi' }],
      tools: {},
      signal: new AbortController().signal,
    });
});
afterEach(() => {
  server.close();
  // `fetch` keeps connections open for reuse, and `close` alone would leave those in use running.
  server.closeAllConnections();
});

test("each question uses the host's current token", async () => {
  host = () => [200, { access_token: 'first' }];
  await expect(ask()).rejects.toThrow('failed');
  host = () => [200, { access_token: 'second' }];
  await expect(ask()).rejects.toThrow('failed');
  // `JSON.stringify` drops an undefined `refused_token`, so an ordinary request for a token
  // carries only the email.
  const request = 'known {"email":"ann@example.test"}';
  expect(asked).toEqual([request, 'first', request, 'second']);

  host = () => [404, {}];
  await expect(ask()).rejects.toThrow('Sign in again');
  // The internet is gone for a while, for example.
  host = () => [503, {}];
  await expect(ask()).rejects.toMatchObject({ repeat: 'a few times' });
});

// Columns: case, the service's status for the new token, the host's reply to the renewal, expected
// message. In the last row no new token exists, so its 400 is never sent.
test.each<[string, number, Reply, string]>([
  ['the new one works', 400, [200, { access_token: 'new' }], 'failed'],
  ['the new one is refused as well', 401, [200, { access_token: 'new' }], 'Sign in again'],
  ['the subscription lacks the model', 403, [200, { access_token: 'new' }], 'failed: Not yours'],
  ['there is no new one', 400, [404, {}], 'Sign in again'],
])('a revoked token is renewed once: %s', async (_, status, renewal, message) => {
  // The first request names no refused token and gets `revoked`, which the service answers with
  // 401. The model then reports that token and receives `renewal`. A second 401 must not lead to a
  // third try.
  host = ({ refused_token }) =>
    refused_token === 'revoked' ? renewal : [200, { access_token: 'revoked' }];
  service = (token) => [token === 'revoked' ? 401 : status, { error: { message: 'Not yours' } }];
  await expect(ask()).rejects.toThrow(message);
  // Requests to the host include a JSON body and thus a brace, so what remains are the tokens that
  // the service saw.
  expect(asked.filter((one) => !one.includes('{'))).toEqual(
    renewal[0] === 200 ? ['revoked', 'new'] : ['revoked'],
  );
});
