/*
 * Tries models out against a local server with prepared answers, and checks both what the user is
 * told and what a trial leaves behind. Learned quirks and the mark of a tool caller are kept under
 * an id made of the model's name and its address, which the tests rebuild to look them up. Tests
 * about a wrong or dead address do without the prepared answers.
 */
import { createServer } from 'node:http';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { Table } from '#disk/records.ts';
import { listenOnLoopback } from '#loopback/listen.ts';
import { type ModelServer, startModelServer } from '../../trial-tasks/model/model-server.ts';
import { type Answer, call, refused, say, slow } from '../../trial-tasks/model/recording.ts';
import { quirksOf, remember } from './learned-from-refusals.ts';
import { tryModel } from './try-model.ts';
import { hasCalledTools, keepToolCallers, noteToolCaller } from './weak-model.ts';

let models: ModelServer;
beforeAll(async () => {
  models = await startModelServer();
});
afterAll(() => models.close());

const ready = call('report_ready', { word: 'ready' });
/**
 * A call as text still counts as calling tools, because the trial reads calls out of texts too.
 */
const inText = say('```json\n{"name": "report_ready", "arguments": {"word": "ready"}}\n```');

test.each<[string, Answer, { valid: boolean; tools: boolean; says: RegExp }]>([
  ['calls the tool', ready, { valid: true, tools: true, says: /^$/ }],
  ['writes its call down', inText, { valid: true, tools: true, says: /^$/ }],
  ['only talks', say('Ready!'), { valid: true, tools: false, says: /calls no tools/ }],
  [
    'refuses the key',
    refused(401, 'Incorrect key sk-secret'),
    {
      valid: false,
      tools: false,
      says: /^The service of tea refused the key \(Incorrect key …\)\.$/,
    },
  ],
  [
    'does not know the model',
    refused(404, 'No such model'),
    { valid: false, tools: false, says: /doesn't know tea/ },
  ],
  ['hangs', slow(60_000, ready), { valid: false, tools: false, says: /not answered within/ }],
  [
    'has a model without tools',
    refused(400, 'registry.ollama.ai/library/gemma3:4b does not support tools'),
    { valid: false, tools: false, says: /calls no tools.*choose another model/ },
  ],
  ['is busy', refused(503, 'Busy'), { valid: false, tools: false, says: /Busy/ }],
])('a service that %s', async (_, answer, { valid, tools, says }) => {
  const trial = {
    model_platform: 'openai-compatible-model',
    model_type: 'tea',
    api_key: 'sk-secret',
    url: models.play('tea', [answer]),
  };
  // An answer without `afterMs` makes this undefined, so the trial falls back on its own limit.
  // The one that takes 60 seconds is given up after one.
  const limitMs = answer.afterMs && 1000;
  const result = await tryModel(trial, new AbortController().signal, limitMs);
  expect(result).toEqual({
    is_valid: valid,
    is_tool_calls: tools,
    message: expect.stringMatching(says),
  });
  // A trial asks once, even if the service is busy: it doesn't wait and retry.
  expect(models.requestsTo('tea')).toHaveLength(1);
});

test('whoever saves a model again begins anew with it', async () => {
  const url = models.play('tea', [ready]);
  // Has to equal the id of the connected model, or the test would look at an entry that the trial
  // doesn't touch.
  const id = `tea ${url}`;
  remember(id, { contextWindow: 2000 });
  const trial = { model_platform: 'openai', model_type: 'tea', api_key: 'k', url };
  await tryModel(trial, new AbortController().signal);
  expect(quirksOf(id)).toEqual({});
});

test('only tasks show whether a model calls tools properly, and a trial that it no longer does', async () => {
  const known = new Map<string, true>();
  keepToolCallers({
    get: (key: string) => known.get(key),
    note: (key: string, value: true) => known.set(key, value),
    remove: (key: string) => known.delete(key),
  } as unknown as Table<true>);
  // One answer for each of the three trials. The first call sets no mark by itself; after
  // `noteToolCaller`, the second leaves the mark; the third answer has no call, so the mark is
  // removed.
  const url = models.play('tea', [[ready, ready, say('Ready!')]]);
  const id = `tea ${url}`;
  const trial = { model_platform: 'openai', model_type: 'tea', api_key: 'k', url };
  const isCallerAfterTrial = async () => {
    await tryModel(trial, new AbortController().signal);
    return hasCalledTools(id);
  };
  expect(await isCallerAfterTrial()).toBe(false);
  noteToolCaller(id);
  expect(await isCallerAfterTrial()).toBe(true);
  expect(await isCallerAfterTrial()).toBe(false);
});

test('an address that belongs to a web page', async () => {
  // Status 200 looks like success, so the trial has to notice by something else that this is no
  // model service.
  const site = createServer((_, response) => {
    response.writeHead(200, { 'Content-Type': 'text/html' }).end('<h1>Welcome</h1>');
  });
  const port = await listenOnLoopback(site);
  const url = `http://127.0.0.1:${port}`;
  const trial = { model_platform: 'openai', model_type: 'tea', api_key: 'k', url };
  const { message } = await tryModel(trial, new AbortController().signal);
  expect(message).toContain('The address of tea is that of a web page');
  site.close();
});

// The first is no address at all, so no question is asked. The second is well formed, but the test
// relies on nothing listening at that port.
test.each([
  ['nowhere', /not the address/],
  ['http://127.0.0.1:9', /can't be reached at 127\.0\.0\.1:9\.$/],
])('a service at %s', async (url, says) => {
  const trial = { model_platform: 'ollama', model_type: 'tea', api_key: null, url };
  const { is_valid, message } = await tryModel(trial, new AbortController().signal);
  expect(is_valid).toBe(false);
  expect(message).toMatch(says);
});

test.each([
  ['http://127.0.0.1:9', 10],
  ['https://127.0.0.1:9', 1.5],
])('a model at %s may take %d minutes', async (url, minutes) => {
  // The spy still calls the real function, so the trial runs as usual. 10 minutes are 600,000 ms
  // and 1.5 are 90,000; on the same host, `http` or `https` makes the difference.
  const limit = vi.spyOn(AbortSignal, 'timeout');
  const trial = { model_platform: 'openai', model_type: 'tea', api_key: null, url };
  await tryModel(trial, new AbortController().signal);
  expect(limit).toHaveBeenCalledWith(minutes * 60_000);
  limit.mockRestore();
});
