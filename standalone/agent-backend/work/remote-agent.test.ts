import { createServer, type Server } from 'node:http';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { listenOnLoopback } from '#loopback/listen.ts';
import { askRemoteAgent, tryRemoteAgent } from './remote-agent.ts';

let server: Server;
let asked: string[];
let answers: Record<string, [status: number, body: object]>;
let access: { api_key: string; base_url: string; agent_name: string };

beforeEach(async () => {
  asked = [];
  answers = {
    'POST /v1/interactions': [200, { id: 'i1', status: 'in_progress' }],
    'POST /v1/interactions/i1/cancel': [200, { id: 'i1', status: 'cancelled' }],
  };
  server = createServer((request, response) => {
    const name = `${request.method} ${request.url}`;
    asked.push(name);
    const [status, body] = answers[name] ?? [404, {}];
    response.writeHead(status).end(JSON.stringify(body));
  });
  const port = await listenOnLoopback(server);
  access = { api_key: 'sk-secret', base_url: `http://127.0.0.1:${port}/v1/`, agent_name: 'Scout' };
});
afterEach(() => {
  server.close();
  server.closeAllConnections();
});

const ask = (max_wall_time_seconds: number) =>
  askRemoteAgent(
    { ...access, max_wall_time_seconds, poll_interval_seconds: 0.01 },
    'Look around',
    new AbortController().signal,
  );

test('the answer is returned as soon as it is there', async () => {
  const outputs = [{ type: 'text', text: 'All quiet' }];
  answers['GET /v1/interactions/i1'] = [200, { id: 'i1', status: 'completed', outputs }];
  expect(await ask(10)).toBe('All quiet');
});

test('a task that takes too long is also stopped on the remote service', async () => {
  answers['GET /v1/interactions/i1'] = [200, { id: 'i1', status: 'in_progress' }];
  await expect(ask(0.1)).rejects.toThrow('not done within 0.1 seconds');
  expect(asked.at(-1)).toBe('POST /v1/interactions/i1/cancel');
});

test("a trial leaves no task behind, and its error doesn't contain the key", async () => {
  const { signal } = new AbortController();
  await tryRemoteAgent(access, signal);
  expect(asked).toEqual(['POST /v1/interactions', 'POST /v1/interactions/i1/cancel']);
  answers['POST /v1/interactions'] = [400, { error: { message: 'API key sk-secret not valid' } }];
  await expect(tryRemoteAgent(access, signal)).rejects.toThrow(/API key … not valid$/);
  await expect(tryRemoteAgent({ ...access, base_url: 'x' }, signal)).rejects.toThrow('address');
});
