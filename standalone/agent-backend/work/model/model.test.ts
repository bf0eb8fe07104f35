import { createServer, type IncomingMessage, type Server } from 'node:http';
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { ModelConfig } from '#api/backend.ts';
import { listenOnLoopback } from '#loopback/listen.ts';
import { connectModel, type Question } from './model.ts';

let server: Server;
let origin: string;
let asked: IncomingMessage[];
let answer: { status: number; body: string };

beforeEach(async () => {
  asked = [];
  server = createServer((request, response) => {
    asked.push(request);
    response.writeHead(answer.status, { 'Content-Type': 'application/json' }).end(answer.body);
  });
  const port = await listenOnLoopback(server);
  origin = `http://127.0.0.1:${port}`;
});
afterEach(() => server.close());

async function ask(config: Partial<ModelConfig>): Promise<string> {
  const model = await connectModel({
    model_platform: 'openai',
    model_type: 'tea-1',
    api_key: 'sk-1',
    api_url: origin,
    ...config,
  });
  const question: Question = {
    instructions: 'Be kind',
    messages: [{ role: 'user', content: 'Hi' }],
    tools: {},
    signal: new AbortController().signal,
  };
  if (!model) return 'none';
  return model.ask(question).then(
    () => 'answered',
    (error: Error) => error.message,
  );
}

test.each<[Partial<ModelConfig> & { path?: string }, string, object]>([
  [{}, '/v1/chat/completions', { authorization: 'Bearer sk-1' }],
  [{ path: '/api/v3/' }, '/api/v3/chat/completions', {}],
  [{ model_platform: 'anthropic' }, '/v1/messages', { 'x-api-key': 'sk-1' }],
  [{ model_platform: 'azure' }, '/openai/v1/chat/completions', { 'api-key': 'sk-1' }],
  [
    {
      model_platform: 'azure',
      extra_params: { api_version: '2024-10-21', azure_deployment_name: 'mine' },
    },
    '/openai/deployments/mine/chat/completions?api-version=2024-10-21',
    {},
  ],
  [
    { model_platform: 'aws-bedrock-converse' },
    '/model/tea-1/converse-stream',
    { authorization: 'Bearer sk-1' },
  ],
])('asks the service of %o at %s', async ({ path = '', ...config }, expected, headers) => {
  answer = { status: 401, body: '{"error":{"message":"wrong key"}}' };
  const said = await ask({ api_url: origin + path, ...config });
  expect(asked).toMatchObject([{ url: expected, headers }]);
  expect(said).toContain('refused the key');
  expect(said).toContain('Settings > Models');
});

test("an unknown model is reported, and a model without an address isn't connected", async () => {
  answer = { status: 404, body: '{"error":{"message":"no such model"}}' };
  expect(await ask({})).toContain("doesn't know tea-1 (no such model)");
  expect(await ask({ api_url: '' })).toBe('none');
});
