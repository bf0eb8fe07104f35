/*
 * Checks that the address and region of a request agree, and that a service which refuses cache
 * marks is asked without them from then on. The first test calls `findRegion` alone. The second
 * sends questions through `connectModel` to a local server that records each body, so the order of
 * `bodies` shows what was tried when.
 */
import { createServer } from 'node:http';
import { text } from 'node:stream/consumers';
import { expect, onTestFinished, test } from 'vitest';
import { listenOnLoopback } from '#loopback/listen.ts';
import { connectModel } from './model.ts';
import { findRegion } from './service-address.ts';

const at = (region: string) => `https://bedrock-runtime.${region}.amazonaws.com`;
const inside = 'https://vpce-1.bedrock-runtime.us-west-2.vpce.amazonaws.com';
const proxy = 'https://proxy.example/bedrock';

// Columns: name, entered address, chosen region, expected region, expected address. A region named
// in a Bedrock address wins over the chosen one, so `ap-south-1` beats `us-east-1`. The suggested
// address instead takes on the chosen region, and its trailing slash must go before the two are
// compared.
test.each([
  ['the suggested address', at('us-east-1'), 'eu-central-1', 'eu-central-1', at('eu-central-1')],
  ['no address', '', 'eu-central-1', 'eu-central-1', at('eu-central-1')],
  ['no region', `${at('us-east-1')}/`, '', 'us-east-1', at('us-east-1')],
  ['an address in another region', at('ap-south-1'), 'us-east-1', 'ap-south-1', at('ap-south-1')],
  ['an address within a network', inside, 'us-east-1', 'us-west-2', inside],
  ['a proxy', proxy, 'eu-central-1', 'eu-central-1', proxy],
])(
  'with %s, requests go to the region that they are signed for',
  (_, address, chosen, ...found) => {
    const { region, baseURL } = findRegion(address, chosen);
    expect([region, baseURL]).toEqual(found);
  },
);

test('the service keeps questions, unless it says that the model has no cache', async () => {
  const bodies: string[] = [];
  const service = createServer(async (request, response) => {
    const body = await text(request);
    bodies.push(body);
    // Both replies are failures, so the message that `ask` rejects with tells which of the
    // requests it comes from.
    const message = body.includes('cachePoint')
      ? 'You invoked an unsupported model or your request did not allow prompt caching.'
      : 'Too many cups';
    response.writeHead(body.includes('cachePoint') ? 403 : 400).end(JSON.stringify({ message }));
  });
  const port = await listenOnLoopback(service);
  onTestFinished(() => void service.close());
  const config = {
    model_platform: 'aws-bedrock-converse',
    model_type: 'tea',
    api_key: 'k',
    api_url: `http://127.0.0.1:${port}`,
  };
  for (const _ of ['one task', 'another task']) {
    const model = await connectModel(config);
    const answer = model?.ask({
      instructions: 'Be kind',
      messages: [{ role: 'user', content: 'Hi' }],
      tools: {},
      signal: new AbortController().signal,
    });
    await expect(answer).rejects.toThrow('Too many cups');
  }

  const cachePoint = { cachePoint: { type: 'default' } };
  // Three bodies must arrive: the first task's marked request, its repetition without marks, and
  // the second task's single request. That task connects anew, so the knowledge has to outlive the
  // model object.
  const [marked, ...plain] = bodies.map((body) => JSON.parse(body));
  expect(marked).toMatchObject({
    system: [{ text: 'Be kind' }, cachePoint],
    messages: [{ content: [{ text: 'Hi' }, cachePoint] }],
  });
  expect(plain).toHaveLength(2);
  expect(JSON.stringify(plain)).not.toContain('cachePoint');
});
