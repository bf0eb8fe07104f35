/*
 * Checks how a task is handed to a remote agent, polled, and stopped, against a local server. Each
 * test puts answers into `answers`, and the server records every request in `asked`, so that tests
 * can check which requests were made and in what order. `beforeEach` renews this shared state
 * together with the server and a folder for long answers, and `afterEach` removes both.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { createServer, type Server } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { listenOnLoopback } from '#loopback/listen.ts';
import { Conversation } from '../../conversation.ts';
import { readDocument } from '../documents/read-document.ts';
import { fileTools } from '../files/file-tools.ts';
import { LongTexts } from '../long-results.ts';
import { askRemoteAgent, tryRemoteAgent } from './remote-agent.ts';

let server: Server;
let results: string;
let asked: string[];
type Answer = [status: number, body: object];
/**
 * The keys are method and path, such as "GET /v1/interactions/i1". A function is called for each
 * request, so it can answer differently each time.
 */
let answers: Record<string, Answer | (() => Answer | undefined)>;
let access: { api_key: string; base_url: string; agent_name: string };

beforeEach(async () => {
  results = await mkdtemp(join(tmpdir(), 'quelix-remote-agent-'));
  asked = [];
  answers = {
    'POST /v1/interactions': [200, { id: 'i1', status: 'in_progress' }],
    'POST /v1/interactions/i1/cancel': [200, { id: 'i1', status: 'cancelled' }],
  };
  server = createServer((request, response) => {
    const name = `${request.method} ${request.url}`;
    asked.push(name);
    const answer = answers[name];
    // A request without a prepared answer gets 404, also when a function returns undefined.
    const [status, body] = (typeof answer === 'function' ? answer() : answer) ?? [404, {}];
    response.writeHead(status).end(JSON.stringify(body));
  });
  const port = await listenOnLoopback(server);
  // The address ends with a slash to show that the paths are still joined with a single one.
  access = { api_key: 'sk-secret', base_url: `http://127.0.0.1:${port}/v1/`, agent_name: 'Scout' };
});
afterEach(async () => {
  server.close();
  // `close` only stops new connections. Those still open would keep the server running.
  server.closeAllConnections();
  await rm(results, { recursive: true });
});

/**
 * Polls every 10 milliseconds, so that the tests don't have to wait long.
 */
const ask = (max_wall_time_seconds: number) =>
  askRemoteAgent({ ...access, max_wall_time_seconds, poll_interval_seconds: 0.01 }, 'Look around', {
    longTexts: new LongTexts(results, []),
    signal: new AbortController().signal,
  });

test('the answer is returned as soon as it is there', async () => {
  const outputs = [{ type: 'text', text: 'All quiet' }];
  answers['GET /v1/interactions/i1'] = [200, { id: 'i1', status: 'completed', outputs }];
  expect(await ask(10)).toBe('All quiet');
});

test.each([
  ['completed', {}, 'All quiet'],
  [
    'failed',
    { errors: [{ message: 'No credit' }] },
    'The remote agent failed: No credit\nAll quiet',
  ],
  ['budget_exceeded', {}, 'The remote agent failed: budget_exceeded\nAll quiet'],
])('a task that was queued and %s is told without the task itself', async (status, more, told) => {
  // There are no `outputs` here, so the text is taken from the steps. Only `model_output` counts,
  // which keeps the task out of the answer.
  const steps = [
    { type: 'user_input', content: [{ type: 'text', text: 'Look around' }] },
    { type: 'model_output', content: [{ type: 'text', text: 'All quiet' }] },
  ];
  answers['POST /v1/interactions'] = [200, { id: 'i1', status: 'queued' }];
  answers['GET /v1/interactions/i1'] = [200, { id: 'i1', status, steps, ...more }];
  // Turns a rejection into its message, so that success and failure can be compared in the same
  // way.
  expect(await ask(10).catch(({ message }) => message)).toBe(told);
});

test('of a long answer the agent gets the beginning, and can read on where that ends', async () => {
  const rows = Array.from({ length: 30_000 }, (_, row) => `row ${row}`);
  const outputs = [{ type: 'text', text: rows.join('\n') }];
  answers['GET /v1/interactions/i1'] = [200, { id: 'i1', status: 'completed', outputs }];
  const answer = await ask(10);
  expect(answer.length).toBeLessThan(41_000);
  // The end of the shortened answer tells where to read on. The test passes exactly these values
  // to `read_file`.
  const [, path = '', offset, column] =
    /path (.*), offset (\d+), column (\d+)\.$/.exec(answer) ?? [];
  const { read_file } = fileTools({
    folder: results,
    readable: [],
    progress: () => new Conversation(() => {}),
    results,
    readDocument,
  });
  const how = { signal: new AbortController().signal, print() {}, wrote() {} };
  const place = { path, offset: Number(offset), column: Number(column) };
  // `read_file` puts a number and a tab before each line, which the original rows don't have.
  const rest = String(await read_file?.use(place, how)).replace(/^\d+\t/gm, '');
  const [beginning = ''] = answer.split('\n…');
  // The two parts are joined without a line break, because the cut may be in the middle of a row.
  // The first 6000 rows have about 52,900 characters, more than the 41,000 that the answer may
  // have, so the comparison reaches beyond the cut.
  expect((beginning + rest).split('\n').slice(0, 6000)).toEqual(rows.slice(0, 6000));
});

test('only failures in a row end the task', async () => {
  // Four failures are one fewer than the limit of five. All eight would exceed it if the success
  // between them didn't reset the count.
  const outage = Array<Answer>(4).fill([503, {}]);
  const outputs = [{ type: 'text', text: 'All quiet' }];
  const given: Answer[] = [
    ...outage,
    [200, { id: 'i1', status: 'in_progress' }],
    ...outage,
    [200, { id: 'i1', status: 'completed', outputs }],
  ];
  answers['GET /v1/interactions/i1'] = () => given.shift();
  expect(await ask(60)).toBe('All quiet');
});

test('a task that takes too long is also stopped on the remote service', async () => {
  answers['GET /v1/interactions/i1'] = [200, { id: 'i1', status: 'in_progress' }];
  // The status is still `in_progress` at the deadline, so the task is cancelled before the error
  // is thrown.
  await expect(ask(0.1)).rejects.toThrow('not done within 0.1 seconds');
  expect(asked.at(-1)).toBe('POST /v1/interactions/i1/cancel');
});

test('a task that is stopped while it begins is also stopped on the remote service, once that knows it', async () => {
  const stop = 'POST /v1/interactions/i1/cancel';
  // The first attempt to cancel fails as if the service didn't know the task yet.
  answers[stop] = [404, {}];
  const run = new AbortController();
  const settings = { ...access, max_wall_time_seconds: 10, poll_interval_seconds: 5 };
  const asking = askRemoteAgent(settings, 'Look around', {
    longTexts: new LongTexts(results, []),
    signal: run.signal,
  });
  // The request that starts the task is already under way and isn't aborted, because its answer
  // brings the id needed for cancelling.
  run.abort();
  await expect.poll(() => asked).toContain(stop);
  // The next attempt comes after a pause of one second, which leaves time to change the answer.
  // That is why `stop` is expected twice.
  answers[stop] = [200, { id: 'i1', status: 'cancelled' }];
  await expect(asking).rejects.toThrow('aborted');
  expect(asked).toEqual(['POST /v1/interactions', stop, stop]);
});

test("a trial leaves no task behind, and its error doesn't contain the key", async () => {
  const { signal } = new AbortController();
  await tryRemoteAgent(access, signal);
  expect(asked).toEqual(['POST /v1/interactions', 'POST /v1/interactions/i1/cancel']);
  answers['POST /v1/interactions'] = [400, { error: { message: 'API key sk-secret not valid' } }];
  await expect(tryRemoteAgent(access, signal)).rejects.toThrow(/API key … not valid$/);
  // An address without http or https is rejected before anything is sent.
  await expect(tryRemoteAgent({ ...access, base_url: 'x' }, signal)).rejects.toThrow('address');
});
