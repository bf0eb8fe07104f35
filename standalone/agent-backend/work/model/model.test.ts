import { createServer, type IncomingMessage, type Server } from 'node:http';
import { json } from 'node:stream/consumers';
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { ChatRunRequest, ModelConfig } from '#api/backend.ts';
import { listenOnLoopback } from '#loopback/listen.ts';
import { connectModel, type Question } from './model.ts';

let server: Server;
let origin: string;
let asked: IncomingMessage[];
let bodies: unknown[];
interface Reply {
  status: number;
  body: string;
  type?: string;
  rest?: Promise<string>;
}
let answer: Reply;
/** What comes before it. */
let refusals: Reply[];

beforeEach(async () => {
  asked = [];
  bodies = [];
  refusals = [];
  server = createServer(async (request, response) => {
    asked.push(request);
    bodies.push(await json(request));
    const { status, body, type = 'application/json', rest } = refusals.shift() ?? answer;
    response.writeHead(status, { 'Content-Type': type }).write(body);
    response.end(await rest);
  });
  const port = await listenOnLoopback(server);
  origin = `http://127.0.0.1:${port}`;
});
afterEach(() => server.close());

async function ask(
  config: Partial<ChatRunRequest>,
  how: Pick<Question, 'onText' | 'isQuick'> = {},
): Promise<string> {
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
    ...how,
  };
  if (!model) return 'none';
  return model.ask(question).then(
    ({ text, calls }) => text || JSON.stringify(calls),
    (error: Error) => error.message,
  );
}

test.each<[Partial<ModelConfig> & { path?: string }, string, object]>([
  [{}, '/v1/chat/completions', { authorization: 'Bearer sk-1' }],
  [{ path: '/api/v3/' }, '/api/v3/chat/completions', {}],
  [{ path: '/api/v3/chat/completions' }, '/api/v3/chat/completions', {}],
  [{ path: '/v1/responses/' }, '/v1/chat/completions', {}],
  [{ model_platform: 'anthropic' }, '/v1/messages', { 'x-api-key': 'sk-1' }],
  [{ model_platform: 'anthropic', path: '/v1/messages' }, '/v1/messages', {}],
  [{ model_platform: 'anthropic', path: '/anthropic' }, '/anthropic/v1/messages', {}],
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

test("Anthropic's protocol is also found right below the address that the user has entered", async () => {
  const config = { model_platform: 'anthropic', api_url: `${origin}/anthropic` };
  const page = { status: 200, type: 'text/html', body: '<title>Home</title>' };
  refusals = [page];
  answer = { status: 401, body: '{"error":{"message":"wrong key"}}' };
  expect(await ask(config)).toContain('wrong key');
  expect(asked.map(({ url }) => url)).toEqual(['/anthropic/v1/messages', '/anthropic/messages']);
  refusals = [{ status: 404, body: '{"error":{"message":"no such model"}}' }, page];
  expect(await ask(config)).toContain('no such model');
});

test("an unknown model is reported, and a model without an address isn't connected", async () => {
  answer = { status: 404, body: '{"error":{"message":"no such model"}}' };
  expect(await ask({})).toContain("doesn't know tea-1 (no such model)");
  expect(await ask({ api_url: '' })).toBe('none');
});

const chunk = (delta: object, finish_reason: string | null = null) =>
  `data: ${JSON.stringify({ choices: [{ index: 0, delta, finish_reason }] })}\n\n`;
const half = chunk({ content: 'The tea' });
const read = { name: 'read_file', arguments: '{"path":"tea.txt"}' };
const call = chunk({ tool_calls: [{ index: 0, id: '1', type: 'function', function: read }] });

test.each([
  [`${half}data: {"error":{"message":"Out of memory"}}\n\n`, 'broke off its answer: Out of memory'],
  [`${half}data: {"error":"Out of memory"}\n\n`, 'broke off its answer: Out of memory'],
  [`data: {"error":{"code":429,"message":"Slow down"}}\n\n`, 'no more requests now (Slow down)'],
  [half + chunk({}, 'content_filter'), 'The tea\n\n(The service withheld the rest'],
  [half + chunk({}, 'sensitive'), 'The tea\n\n(The service withheld the rest'],
  [half + chunk({}, 'insufficient_system_resource'), 'broke off its answer: insufficient_system'],
  [half + chunk({}, 'eos_token'), /^The tea$/],
  [call, 'broke off its answer.'],
  [call + chunk({}, 'network_error'), 'broke off its answer: network_error'],
  [call + chunk({}, 'stop'), 'read_file'],
  [call + chunk({}, 'whatever'), 'read_file'],
  [chunk({ refusal: 'I may not' }, 'stop'), /^I may not$/],
])('an answer with the stream %s is told in plain words', async (body, expected) => {
  answer = { status: 200, type: 'text/event-stream', body };
  expect(await ask({})).toMatch(expected);
});

const event = (type: string, more: object) =>
  `event: ${type}\ndata: ${JSON.stringify({ type, ...more })}\n\n`;
const text = (delta: string) =>
  event('content_block_delta', { index: 0, delta: { type: 'text_delta', text: delta } });
const usage = { input_tokens: 1, output_tokens: 1 };

test.each([
  ['openai', half, chunk({ content: ' is ready' }) + chunk({}, 'stop')],
  ['azure', half, chunk({ content: ' is ready' }) + chunk({}, 'stop')],
  [
    'anthropic',
    event('message_start', { message: { id: 'm', model: 'tea-1', content: [], usage } }) +
      event('content_block_start', { index: 0, content_block: { type: 'text', text: '' } }) +
      text('The tea'),
    text(' is ready') +
      event('content_block_stop', { index: 0 }) +
      event('message_delta', { delta: { stop_reason: 'end_turn' }, usage }) +
      event('message_stop', {}),
  ],
])('the answer of %s can be read before it is whole', async (model_platform, body, rest) => {
  let goOn = (_: string) => {};
  const later = new Promise<string>((resolve) => {
    goOn = resolve;
  });
  answer = { status: 200, type: 'text/event-stream', body, rest: later };
  const seen: string[] = [];
  const whole = await ask(
    { model_platform },
    {
      onText: (soFar) => {
        seen.push(soFar());
        goOn(rest);
      },
    },
  );
  expect(whole).toBe('The tea is ready');
  expect(seen).toEqual(['The tea', whole]);

  // Half of it is no answer.
  answer.rest = undefined;
  expect(await ask({ model_platform })).toBe('tea-1 broke off its answer.');
});

test('a service that answers whole, although it was asked for a stream, is understood', async () => {
  const tool_calls = [{ id: '1', type: 'function', function: read }];
  const choices = [{ index: 0, message: { role: 'assistant', content: null, tool_calls } }];
  answer = { status: 200, body: JSON.stringify({ choices }) };
  expect(JSON.parse(await ask({}))).toMatchObject([{ name: 'read_file' }]);
  answer.body = '{"error":{"message":"Out of memory"}}';
  expect(await ask({})).toContain('Out of memory');
  answer.body = '{"base_resp":{"status_code":1008,"status_msg":"insufficient balance"}}';
  expect(await ask({})).toBe('tea-1 failed: insufficient balance');
});

test.each([
  ['openai', { reasoning_effort: 'high', temperature: 0.2, max_tokens: 99, seed: 7 }],
  ['ollama', { think: 'high', options: { temperature: 0.2, num_predict: 99, seed: 7 } }],
  [
    'anthropic',
    {
      output_config: { effort: 'high' },
      ...{ temperature: 0.2, max_tokens: 99, seed: 7 },
      system: [{ cache_control: { type: 'ephemeral' } }],
      messages: [{ content: [{ cache_control: { type: 'ephemeral' } }] }],
    },
  ],
  [
    'aws-bedrock-converse',
    {
      inferenceConfig: { temperature: 0.2, maxTokens: 99 },
      additionalModelRequestFields: { seed: 7, reasoningConfig: { maxReasoningEffort: 'high' } },
    },
  ],
])('%s gets the effort and the parameters that the user chose', async (model_platform, body) => {
  answer = { status: 400, body: '{"message":"No think value is supported for this model"}' };
  const parameters = { temperature: 0.2, max_tokens: 99, seed: 7 };
  await ask({ model_platform, thinking_effort: 'high', model_config_dict: parameters });
  expect(bodies).toMatchObject([body, {}]);
  // A model that refuses the effort is asked without one.
  expect(JSON.stringify(bodies[1])).not.toMatch(/effort|"think"/i);
});

test('the effort that was chosen for the session counts before the saved one', async () => {
  answer = { status: 401, body: '{}' };
  const model_config_dict = { reasoning_effort: 'low' };
  await ask({ thinking_effort: 'high', model_config_dict });
  await ask({ thinking_effort: '', model_config_dict });
  expect(bodies).toMatchObject([{ reasoning_effort: 'high' }, { reasoning_effort: 'low' }]);
});

test('a quick answer needs little thinking, or none where the user waits for their own computer', async () => {
  answer = { status: 401, body: '{}' };
  await ask({ thinking_effort: 'high' }, { isQuick: true });
  await ask({ thinking_effort: 'high', model_platform: 'ollama' }, { isQuick: true });
  expect(bodies).toMatchObject([{ reasoning_effort: 'low' }, { think: false }]);
});

const refusal = (status: number, message: string) => ({
  status,
  body: JSON.stringify({ error: { message } }),
});

test.each([
  ['max_tokens: 24000 > 8192, the maximum number of output tokens for tea-2', [8192]],
  ['Invalid max_tokens value', [4096]],
  ['max_tokens is too large: 24000. The context length is 16384, the input 900 tokens', [4096]],
  ['prompt and max_tokens exceed the context limit: 120000 + 24000 > 131072', []],
])(
  "models of other makers may write long files behind Anthropic's protocol, unless its service says: %s",
  async (reason, shorter) => {
    const config = { model_platform: 'anthropic', model_type: reason };
    answer = refusal(503, 'Busy');
    refusals = [refusal(400, reason)];
    await ask(config);
    await ask({ ...config, model_config_dict: { max_tokens: 99 } });
    await ask({ ...config, model_type: 'claude-3-haiku' });
    expect(bodies).toMatchObject(
      [24_000, ...shorter, 99, 4096].map((max_tokens) => ({ max_tokens })),
    );
  },
);

const TOO_MANY = 'max_tokens is too large: 99999. That includes reasoning (request id: 1';

test.each([
  ['a bad minute', 'Hello', [refusal(500, 'The reasoning engine has crashed')]],
  [
    'an address that only seemed to be meant',
    'Unknown parameter: seed',
    [
      refusal(400, 'Unknown parameter: seed. See docs.example/responses'),
      refusal(405, 'Method not allowed'),
    ],
  ],
  [
    'a setting that the user corrects',
    'max_tokens is too large',
    [refusal(400, `${TOO_MANY}a)`), refusal(400, `${TOO_MANY}b)`)],
  ],
])('%s changes nothing for the next questions', async (name, said, first) => {
  const config = { model_type: name, thinking_effort: 'high' };
  answer = { status: 200, body: '{"choices":[{"message":{"content":"Hello"}}]}' };
  refusals = [...first];
  expect(await ask(config)).toContain(said);
  expect(await ask(config)).toBe('Hello');
  expect(asked.at(-1)?.url).toBe('/v1/chat/completions');
  expect(bodies.at(-1)).toMatchObject({ reasoning_effort: 'high' });
});
