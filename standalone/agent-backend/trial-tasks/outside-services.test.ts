import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { startCloud } from '../../cloud/server.ts';
import { findOutsideServices } from '../outside-services.ts';
import { startBackend } from './backend-in-process.ts';
import { Chat } from './chat.ts';
import { textOf } from './model/conversation.ts';
import { startModelServer } from './model/model-server.ts';
import { call, say } from './model/recording.ts';
import { type OutsideStandIn, startOutsideServices } from './outside-stand-in.ts';

const endings: (() => unknown)[] = [];
let folder: string;
let outside: OutsideStandIn;

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quelix-outside-'));
  // Querit is refused here, so the search for tea has to fall back on Google. The test expects
  // both requests, in that order.
  outside = await startOutsideServices({ '/v1/search': [503, { error_msg: 'Busy' }] });
  endings.push(outside.close);
});
afterEach(async () => {
  // The last thing started ends first, so the chat closes before the backend, and the backend
  // before the servers it talks to. `splice(0)` also empties the list for the next test.
  for (const end of endings.splice(0).reverse()) await end();
  await rm(folder, { recursive: true, maxRetries: 10 });
});

async function startAccount() {
  const cloud = await startCloud({
    folder: join(folder, 'cloud'),
    port: 0,
    origins: [],
    controlled: false,
  });
  endings.push(cloud.close);
  const base = `http://127.0.0.1:${cloud.port}/api/v1`;
  const user = { email: 'ann@example.test', password: 'long enough' };
  const signUp = await fetch(`${base}/user/sign-up`, {
    method: 'POST',
    body: JSON.stringify(user),
  });
  const { token } = await signUp.json();
  const headers = { Authorization: `Bearer ${token}` };
  return {
    base,
    headers,
    async send(method: string, path: string, body: object): Promise<void> {
      const sent = { method, headers, body: JSON.stringify(body) };
      // A refused set-up request fails right here, instead of surfacing later as a missing key.
      expect((await fetch(base + path, sent)).ok).toBe(true);
    },
  };
}

test("agents use the services that the user has connected, with the user's keys and latest login", async () => {
  const cloud = await startAccount();
  const models = await startModelServer();
  endings.push(models.close);
  for (const [config_name, config_value] of [
    ['EXA_API_KEY', 'exa-key'],
    ['LARK_APP_ID', 'app'],
    ['LARK_APP_SECRET', 'lark-key'],
  ]) {
    await cloud.send('POST', '/configs', { config_group: 'Any', config_name, config_value });
  }
  await cloud.send('PUT', '/connectors/connections/notice_board', {
    auth_type: 'api_key',
    values: { apiKey: 'a key of ours' },
  });

  // The first entry answers the greeting. The five calls and the closing text belong to the second
  // question.
  const recording = [
    say('Hello'),
    call('search_web', { query: 'tea' }),
    call('exa_search', { query: 'coffee' }),
    call('lark_send_message', { chat_id: 'c1', text: 'Tea is ready' }),
    call('connector_gateway__notice_board_post_notice', { text: 'Tea at four' }),
    call('connector_gateway__notice_board_read_notices'),
    say('Done'),
  ];
  const search_config = {
    QUERIT_ENABLED: 'true',
    QUERIT_API_KEY: 'querit-key',
    GOOGLE_API_KEY: 'google-key',
    SEARCH_ENGINE_ID: 'engine',
  };
  const backend = await startBackend(folder, { services: findOutsideServices(outside.env) });
  endings.push(backend.close);
  // The chat begins with a login that is no longer good. The gateway further down has the valid
  // headers from the start.
  const headers = { Authorization: 'Bearer expired' };
  const gateway = { url: `${cloud.base}/connectors/mcp`, headers: cloud.headers };
  const chat = new Chat(
    backend.address,
    {
      api_url: models.play('model', recording),
      server_url: cloud.base,
      search_config,
      installed_mcp: { mcpServers: { connector_gateway: gateway } },
    },
    { reply: () => '', allows: () => true },
    headers,
  );
  endings.push(() => chat.close());
  await chat.ask('Good morning');
  // The object is changed in place, because the chat was given this very object. A new one would
  // leave it with the expired login.
  Object.assign(headers, cloud.headers);
  expect(await chat.ask('Find tea')).toEqual({ step: 'end', text: 'Done' });

  // The last request carries the whole conversation, so the results of all five calls can be read
  // from it, in the order of the calls.
  const last = models.requestsTo('model').at(-1);
  const told = last?.messages.filter(({ role }) => role === 'tool').map(textOf);
  expect(told).toEqual([
    'Tea\nhttps://tea.test\nIs hot.',
    'Coffee\nhttps://coffee.test\nIs black.',
    'Sent.',
    'Written as number 1.',
    expect.stringContaining('Tea at four'),
  ]);
  // The length of the list counts too: two requests for the first search, one for Exa, and two for
  // Lark, which hands out a token before it takes the message. The notice board calls go through
  // the cloud and leave no trace here.
  expect(outside.seen).toMatchObject([
    { path: '/v1/search', key: 'Bearer querit-key', body: expect.stringContaining('"tea"') },
    { path: '/customsearch/v1?cx=engine&q=tea&num=10', key: 'google-key' },
    { path: '/search', key: 'exa-key' },
    { path: expect.stringContaining('/internal'), body: expect.stringContaining('lark-key') },
    {
      path: '/open-apis/im/v1/messages?receive_id_type=chat_id',
      key: 'Bearer tenant',
      body: expect.stringContaining('Tea is ready'),
    },
  ]);
  // Other steps turn into an empty list, which `flatMap` drops. One name per call remains, so the
  // search that fell back on Google still counts once.
  const kits = chat.steps.flatMap(({ step, data }) =>
    step === 'activate_toolkit' ? data.toolkit_name : [],
  );
  expect(kits).toEqual([
    'Search Toolkit',
    'Search Toolkit',
    'Lark Toolkit',
    'Connectors',
    'Connectors',
  ]);
});
