/*
 * Runs Connectors against real MCP servers: a Node script started as a child process, and small
 * HTTP services on the loopback address that misbehave in chosen ways. A test mostly asks for the
 * tools of its servers with a task's settings, calls them, and compares the answers, the notices
 * and the lines for the agent. Counters and process ids in the answers show which process or
 * service has answered. All tests share the temporary folder that is made anew before each of
 * them, and they close what they start when they finish.
 */
import { randomUUID } from 'node:crypto';
import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { createServer, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { json } from 'node:stream/consumers';
import { setTimeout as sleep } from 'node:timers/promises';
import type { JSONRPCRequest } from '@modelcontextprotocol/sdk/types.js';
import { afterEach, beforeEach, expect, onTestFinished, test } from 'vitest';
import type { McpServer } from '#api/backend.ts';
import { listenOnLoopback } from '#loopback/listen.ts';
import type { RunChanges } from '../../../changes/run-changes.ts';
import type { Asker, Run } from '../../../runs/run.ts';
import type { Permissions } from '../../approvals/permissions.ts';
import { MadeFiles } from '../agents-own-files.ts';
import { LongTexts } from '../long-results.ts';
import { keepIn } from './connector-results.ts';
import { Connectors } from './connectors-of-account.ts';

/**
 * These are resolved here, because a script given with -e looks up bare package names from its
 * working folder, and the servers run in folders without any packages.
 */
const SDK = import.meta.resolve('@modelcontextprotocol/sdk/server/mcp.js');
const STDIO = import.meta.resolve('@modelcontextprotocol/sdk/server/stdio.js');
const ZOD = import.meta.resolve('zod');
/**
 * Variables choose how this script behaves. With FAILED it leaves a file and throws, so only the
 * first start fails; with GATE it waits until that file exists. The number of cups lives in the
 * process, so a count that goes on proves that the same process answered. KEY and SECRET turn up
 * in instructions, schemas, results and errors, where tests look for them.
 */
const SERVER = `
  import { existsSync, writeFileSync } from 'node:fs';
  // Fails at the first start, and later hangs until there is a file.
  const { FAILED, GATE, KEY, SECRET } = process.env;
  if (FAILED && !existsSync(FAILED)) {
    writeFileSync(FAILED, '');
    throw new Error('Unknown key ' + KEY);
  }
  while (GATE && !existsSync(GATE)) await new Promise((resolve) => setTimeout(resolve, 50));
  import { McpServer } from '${SDK}';
  import { StdioServerTransport } from '${STDIO}';
  import { z } from '${ZOD}';
  const server = new McpServer({ name: 'tea', title: 'Notebook', version: '1' }, { instructions: 'In "cents"\\n' + KEY });
  let cups = 0;
  const text = (text) => ({ content: [{ type: 'text', text }] });
  server.registerTool('brew tea', { description: 'Brews', inputSchema: { kind: SECRET ? z.string().describe('Not ' + SECRET) : z.string() }, annotations: { destructiveHint: false } }, ({ kind }) =>
    text(kind + ' ' + process.env.POT + ' ' + ++cups));
  server.registerTool('photograph', {}, () =>
    ({ content: [{ type: 'image', mimeType: 'image/jpeg', data: '/9j/' }, { type: 'text', text: 'x'.repeat(70000) + KEY }] }));
  server.registerTool('process', {}, () => text(String(process.pid)));
  const blob = Buffer.from('%PDF').toString('base64');
  const pdf = (uri) => ({ uri, mimeType: 'application/pdf', blob });
  server.registerResource('bill', 'tea://bills/7', {}, () => ({ contents: [pdf('tea://bills/7')] }));
  server.registerTool('bills', {}, () => ({ content: [
    { type: 'resource', resource: pdf('file:///tea/../.bill%20of%20May.pdf') },
    { type: 'resource', resource: pdf('file:///bill of May.pdf') },
    { type: 'audio', mimeType: 'audio/mpeg', data: blob },
    { type: 'resource_link', name: 'bill', uri: 'tea://bills/7' },
    { type: 'resource_link', name: 'shop', uri: 'https://tea.test/shop' },
  ] }));
  server.registerTool('look', { annotations: { readOnlyHint: true } }, () => ({ ...text('empty'), isError: true }));
  if (process.env.LEARNS) server.registerTool('learn', {}, () => {
    server.registerTool('bake', {}, () => text('cake'));
    writeFileSync('recipe.md', 'Flour');
    return text('learned');
  });
  await server.connect(new StdioServerTransport());
  // Keeps running after its input has ended.
  setInterval(() => {}, 1000);
`;

/** A busy machine takes long to start a server. */
const PATIENT = { atFirst: 60_000, afterFailure: 500 };

let folder: string;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quelix-mcp-'));
});
afterEach(() => rm(folder, { recursive: true }));

/**
 * Gives the whole script as an argument, so a server needs no file of its own. The variables in
 * env are what sets one server apart from another.
 */
function serverWith(env: Record<string, string>) {
  return { command: process.execPath, args: ['--input-type=module', '-e', SERVER], env };
}

type ServerUse = Parameters<Connectors['tools']>[1];

/** A task that expects no problems with its servers. */
function taskWith(more: Partial<ServerUse> = {}): ServerUse {
  // The functions that throw when called are the defaults, so a test has to pass its own ones
  // where it expects a notice or a file. What it passes comes last and wins.
  return {
    session: 'one',
    longTexts: new LongTexts(folder, []),
    keepFile: expect.unreachable,
    isOurs: () => false,
    tell: expect.unreachable,
    ...more,
  };
}

// One long run through the life of a server, whose steps build on each other: the cups go on
// counting, and notices pile up in failures, which is why later checks look at the last one.
test('the tools of working servers are offered, and the servers run until the backend closes them', async () => {
  const connectors = new Connectors({}, PATIENT);
  const failures: string[] = [];
  const servers = {
    'my tea': serverWith({ POT: 'blue', KEY: 'sk-123' }),
    broken: { command: 'there-is-no-such-program' },
  };
  // Emptied by each search, while failures is not, so it holds just the lines of the latest one.
  let about: string[] = [];
  // Every search passes the same definitions, as the tasks of one user would. Only the trust in
  // the servers and the room for their tools differ.
  const find = (isOurs = false, tokens = Number.POSITIVE_INFINITY) => {
    about = [];
    return connectors.tools(servers, {
      limit: { tokens, tell: (notice) => failures.push(notice) },
      explain: (line) => about.push(line),
      session: 'one',
      longTexts: new LongTexts(folder, ['sk-123']),
      keepFile: expect.unreachable,
      isOurs: () => isOurs,
      tell: (notice) => failures.push(notice),
    });
  };
  const tools = await find();
  // Sorted, so it doesn't matter which server is done first. The instructions are quoted on one
  // line, and the key at their end is hidden.
  expect(about.sort()).toEqual([
    `- broken doesn't work: "there-is-no-such-program isn't installed."`,
    String.raw`- my tea says: "In \"cents\"\n•••"`,
  ]);
  // The space in "my tea" and in "brew tea" becomes an underscore. Nothing else is lost, so the
  // names end without a mark.
  expect(Object.keys(tools)).toEqual(
    ['brew_tea', 'photograph', 'process', 'bills', 'look'].map((name) => `my_tea__${name}`),
  );
  expect(failures).toEqual([expect.stringMatching(/broken doesn't work: .* isn't installed/)]);

  // With room for 40 tokens just the first tool fits. Both the agent and the user read the names
  // of the other four.
  expect(Object.keys(await find(false, 40))).toHaveLength(1);
  expect(about.at(-1)).toMatch(/no room .* my tea: "photograph, process, bills, look"$/);
  expect(failures.at(-1)).toMatch(/get 1 of them. Left out: photograph, process, bills, look$/);

  const how = { signal: new AbortController().signal, print() {}, wrote() {} };
  const brew = tools.my_tea__brew_tea;
  // The first kind is an argument of the tool, the last one that of the approval. The tool claims
  // to destroy nothing, but the server isn't ours, so the claim is ignored and it stays "act"
  // instead of "step".
  expect(await brew?.approval?.({ kind: 'green' })).toMatchObject({
    question: 'Use my tea: brew tea?',
    details: expect.stringContaining('"kind": "green"'),
    kind: 'act',
  });
  // The server calls itself Notebook, yet the name that the user gave it is shown. It contains
  // neither "mcp" nor "connector", so " MCP" is added.
  expect(brew?.label?.({}).kit).toBe('my tea MCP');
  // The answer is made of the argument, the variable POT and the number of cups so far.
  expect(await brew?.use({ kind: 'green' }, how)).toBe('green blue 1');
  // The second cup shows that another search finds the same process and doesn't start a new one.
  expect(await (await find()).my_tea__brew_tea?.use({ kind: 'black' }, how)).toBe('black blue 2');
  // Any server can say that it destroys or changes nothing.
  expect(await tools.my_tea__look?.approval?.({})).toMatchObject({ isAboutOther: true });
  // The same server, now taken for one of ours: its word that the tool only reads is believed, and
  // nobody is asked.
  expect(await (await find(true)).my_tea__look?.approval?.({})).toBeNull();
  // A result marked as an error is thrown with its text, so the agent learns that the call failed.
  await expect(tools.my_tea__look?.use({}, how)).rejects.toThrow('empty');
  const photo = (await tools.my_tea__photograph?.use({}, how)) as { text: string; picture: string };
  // The path of the picture is the first line and the 70,000 letters are the second, so reading
  // goes on at offset 2. The column depends on how much was shown.
  const [, path = ''] =
    /^Picture: .*\.jpe?g\nx+\n… \d+ more characters\. Go on with read_file: path (.*), offset 2, column \d+\.$/.exec(
      photo.text,
    ) ?? [];
  // The key comes after all the letters, far behind what the agent was shown, so only the saved
  // file can prove that it was hidden before the text was cut.
  expect((await readFile(path, 'utf8')).slice(-5)).toBe('xx•••');
  // The data "/9j/" stands for exactly these three bytes in base64.
  expect(await readFile(photo.picture)).toEqual(Buffer.of(0xff, 0xd8, 0xff));

  const id = Number(await tools.my_tea__process?.use({}, how));
  // Signal 0 is not delivered. It only checks that the process exists, and throws otherwise.
  expect(process.kill(id, 0)).toBe(true);
  // The script keeps a timer running, so the end of its input alone would not stop it. The process
  // may take a moment to go, hence the polling.
  await connectors.close();
  await expect.poll(() => isRunning(id)).toBe(false);
});

// The same five parts are returned twice, once with writing allowed and once with it refused.
// Names and order must be the same in both folders.
test.each(['work', 'results'])(
  'files that a server returns land in the folder "%s"',
  async (place) => {
    const connectors = new Connectors({}, PATIENT);
    onTestFinished(() => connectors.close());
    // Stands in for the whole approval. When it throws, and the signal isn't aborted, keepIn turns
    // to the results folder.
    const obtain = async () => {
      if (place === 'results') throw new Error('This Space may only be read.');
    };
    const signal = new AbortController().signal;
    const results = join(folder, 'results');
    // Only this folder must exist beforehand, because keepIn makes the results folder when it
    // needs it.
    await mkdir(join(folder, 'work'));
    const tools = await connectors.tools(
      { tea: serverWith({}) },
      {
        session: 'one',
        longTexts: new LongTexts(results, []),
        keepFile: keepIn({
          ...{
            run: { signal } as Run,
            asker: {} as Asker,
            programs: [],
            prepared: { noteWrittenBy() {} },
            madeFiles: new MadeFiles(),
          },
          ...{ folder: join(folder, 'work'), results },
          permissions: { obtain } as unknown as Permissions,
          changes: { during: (act) => act() } as RunChanges,
        }),
        isOurs: () => false,
        tell: expect.unreachable,
      },
    );
    const wrote: string[] = [];
    const how = { signal, print() {}, wrote: (path: string) => void wrote.push(path) };
    const files = ['bill of May.pdf', 'bill of May (2).pdf', 'bills.mp3', '7.pdf'].map((name) =>
      join(folder, place, name),
    );
    // The agent can open the https address itself, so that link stays as it is.
    expect(await tools.tea__bills?.use({}, how)).toBe(
      [...files.map((path) => `File: ${path}`), 'https://tea.test/shop'].join('\n'),
    );
    // Each path is reported once, in the order of the parts, after the file has been written.
    expect(wrote).toEqual(files);
    for (const path of files) expect(await readFile(path, 'utf8')).toBe('%PDF');
  },
);

// The schemas lack a type, and the names contain what model services refuse. Such a server must
// not cost the user its tools, nor may two of its tools end up under one name.
test('every tool of a careless server can be used', async () => {
  const long = 'x'.repeat(70);
  // The first two lose all their characters, and the next two differ only beyond the 64th, so
  // without the mark made from the whole name each pair would become one.
  const names = ['创建', '删除', `${long}1`, `${long}2`, 'find.all'];
  const calls: unknown[] = [];
  const server = await serve({
    'tools/list': () => ({
      tools: names.map((name) => ({ name, inputSchema: { anyOf: [{}] }, outputSchema: {} })),
    }),
    'tools/call': (params) => ({ content: [{ type: 'text', text: `${calls.push(params)}` }] }),
  });
  const connectors = new Connectors({}, PATIENT);
  onTestFinished(() => connectors.close());
  const tools = await connectors.tools({ '12306': server }, taskWith());

  expect(Object.keys(tools)).toHaveLength(names.length);
  // The dot becomes an underscore, and one is put before the leading digit. All is ASCII and
  // short, so there is no mark.
  expect(Object.keys(tools).at(-1)).toBe('_12306__find_all');
  for (const name of Object.keys(tools)) expect(name).toMatch(/^[a-z_][\w-]{0,63}$/i);
  const how = { signal: new AbortController().signal, print() {}, wrote() {} };
  // These arguments need not suit any schema. They are passed on as they are, and judging them is
  // left to the server.
  const given = { anyOf: null, more: [1] };
  for (const tool of Object.values(tools)) await tool.use(given, how);
  // Calls reach the server under its own names, not under the fitted ones that models use.
  expect(calls).toMatchObject(names.map((name) => ({ name, arguments: given })));
});

// First the server works, then each request for its list fails after a delay with HTTP 500.
test('a server that no longer answers is named, and its tools are left out', async () => {
  let isWell = true;
  const server = await serve({
    'tools/list': async () => {
      // 200 ms is longer than the 50 ms that a search waits here, so the failure isn't known yet
      // when the first search after it returns.
      if (!isWell) await sleep(200).then(() => Promise.reject());
      return { tools: [{ name: 'brew', inputSchema: {} }] };
    },
  });
  const connectors = new Connectors({}, { atFirst: 50, afterFailure: 0 });
  onTestFinished(() => connectors.close());
  const told: string[] = [];
  const find = async () => {
    const task = taskWith({ tell: (notice) => told.push(notice) });
    return Object.keys(await connectors.tools({ tea: server }, task));
  };
  // Polled, because even a working server may need more than 50 ms at the start.
  await expect.poll(find).toEqual(['tea__brew']);
  isWell = false;
  // Drops notices from the start, which may have been slow, so that the last check counts only
  // what the failure has caused.
  told.length = 0;
  // It may only be slow.
  expect(await find()).toEqual(['tea__brew']);
  // The tools go once the failure has arrived. However many searches that takes, the session is
  // told a single time.
  await expect.poll(find).toEqual([]);
  expect(told).toEqual([expect.stringMatching(/^The connector tea doesn't work: .* HTTP 500$/)]);
});

// The service breaks the connection in the middle of a call. The call has to fail then, and not
// wait for its limit of ten minutes.
test.each(['http', 'sse'])('a call ends with its connection (%s)', async (type) => {
  const send = (response: ServerResponse, event: string, data: string) =>
    response.write(`event: ${event}\ndata: ${data}\n\n`);
  let stream: ServerResponse | undefined;
  const service = createServer(async (request, response) => {
    // With SSE, one GET opens a stream that carries all answers, and requests are posted
    // elsewhere. With the newer transport, the reply to each POST is a stream of its own.
    const isStream = type === 'sse' ? request.method === 'GET' : request.method === 'POST';
    const body = request.method === 'POST' ? ((await json(request)) as JSONRPCRequest) : null;
    if (isStream && (type === 'sse' || body?.id !== undefined)) {
      stream = response.writeHead(200, { 'Content-Type': 'text/event-stream' });
      // Tells the client where to post its requests. Without this event it would not send any.
      if (type === 'sse') send(stream, 'endpoint', '/calls');
    } else response.writeHead(body ? 202 : 405).end();
    // Messages without an id are notifications, which get no answer beyond the status above.
    if (!body || body.id === undefined || !stream) return;
    if (body.method === 'tools/call') {
      // A line that begins with a colon is a comment in an event stream. The client sees the
      // stream alive, but gets no result before the socket ends.
      stream.write(': brewing\n\n');
      return stream.socket?.end();
    }
    const isNew = body.method === 'initialize';
    const result = isNew ? greeting(body.params) : { tools: [{ name: 'brew', inputSchema: {} }] };
    send(stream, 'message', JSON.stringify({ jsonrpc: '2.0', id: body.id, result }));
    // Here the stream belonged to this one request. With SSE it must stay open for the next
    // answers.
    if (type === 'http') stream.end();
  });
  const port = await listenOnLoopback(service);
  // Not awaited, since closing completes only when the last connection has ended.
  onTestFinished(() => void service.close());
  const connectors = new Connectors({}, PATIENT);
  onTestFinished(() => connectors.close());
  const server = { url: `http://127.0.0.1:${port}`, type };
  const { tea__brew: brew } = await connectors.tools({ tea: server }, taskWith());
  const how = { signal: new AbortController().signal, print() {}, wrote() {} };
  await expect(brew?.use({}, how)).rejects.toThrow('Connection closed');
});

// Three services follow each other at one address, and none knows the sessions of the one before.
// Each counts its own calls, so the number in "Cup 1" tells how many this service has received.
test('a server that was restarted is used again, and no call is sent twice', async () => {
  // Port 0 takes any free port, and the later services are given the port of the first. What is
  // passed as greet runs before a new client gets its answer, which holds up the connection.
  const begin = async (port = 0, greet = async () => {}) => {
    const sessions = new Set<string>();
    const calls: unknown[] = [];
    const service = createServer(async (request, response) => {
      if (request.method !== 'POST') return response.writeHead(405).end();
      const { id, method, params } = (await json(request)) as JSONRPCRequest;
      const isNew = method === 'initialize';
      if (isNew) await greet();
      const session = isNew ? randomUUID() : String(request.headers['mcp-session-id']);
      if (isNew) sessions.add(session);
      // A client that still uses the session of an earlier service is refused, as after a real
      // restart.
      if (!sessions.has(session)) return response.writeHead(400).end('No valid session');
      if (id === undefined) return response.writeHead(202).end();
      const result = isNew
        ? greeting(params)
        : method === 'tools/list'
          ? { tools: [{ name: 'brew', inputSchema: { type: 'object' } }] }
          : { content: [{ type: 'text', text: `Cup ${calls.push(params)}` }] };
      response.writeHead(200, { 'Content-Type': 'application/json', 'Mcp-Session-Id': session });
      response.end(JSON.stringify({ jsonrpc: '2.0', id, result }));
    });
    await new Promise<void>((resolve) => service.listen(port, '127.0.0.1', resolve));
    const end = async () => {
      // Connections that are kept alive would otherwise delay the closing, and the port would not
      // be free for the next service.
      service.closeAllConnections();
      await new Promise((resolve) => service.close(resolve));
    };
    return { calls, end, port: (service.address() as AddressInfo).port };
  };
  const first = await begin();
  const connectors = new Connectors({}, PATIENT);
  onTestFinished(() => connectors.close());
  const find = () =>
    connectors.tools({ tea: { url: `http://127.0.0.1:${first.port}` } }, taskWith());
  const how = { signal: new AbortController().signal, print() {}, wrote() {} };
  const { tea__brew: brew } = await find();
  expect(await brew?.use({}, how)).toBe('Cup 1');

  await first.end();
  const second = await begin(first.port);
  // The tool fails although a service is running again. It can't know whether the lost call had an
  // effect, so it leaves the decision to repeat it to the agent.
  await expect(brew?.use({}, how)).rejects.toThrow();
  expect(second.calls).toEqual([]);
  // The same tool object works again, over a new connection, without another search.
  expect(await brew?.use({}, how)).toBe('Cup 1');

  await second.end();
  // Another task calls it while the new connection is being made.
  let cup: unknown;
  // The search below makes the new connection, and the call starts in the middle of that. It must
  // wait for this connection and not fail or break it. The assignment happens once, so a second
  // greeting would not call again.
  const third = await begin(first.port, async () => {
    cup ??= brew?.use({}, how);
    await sleep(50);
  });
  onTestFinished(third.end);
  const { tea__brew: again } = await find();
  expect(await cup).toBe('Cup 1');
  // Both calls have reached the third service, each of them once.
  expect(await again?.use({}, how)).toBe('Cup 2');
});

// The third argument is the folder in which each server gets one of its own, named like the prefix
// of its tools.
test('a server saves files in a lasting folder of its own, and may add tools', async () => {
  const connectors = new Connectors({}, PATIENT, folder);
  onTestFinished(() => connectors.close());
  const about: string[] = [];
  const find = () =>
    connectors.tools(
      { 'my tea': serverWith({ LEARNS: 'yes' }) },
      taskWith({ explain: (line) => about.push(line) }),
    );
  const tools = await find();
  expect(tools.my_tea__bake).toBeUndefined();
  // A copy of the number before the call, to compare with afterwards. It grows when a server
  // changes its list of tools, and the next search then offers the new one.
  const { changes } = connectors;
  const how = { signal: new AbortController().signal, print() {}, wrote() {} };
  await tools.my_tea__learn?.use({}, how);
  expect(connectors.changes).toBeGreaterThan(changes);
  expect(await (await find()).my_tea__bake?.use({}, how)).toBe('cake');
  const place = join(folder, 'my_tea');
  expect(about.join('\n')).toContain(` ${place}\n`);
  // The server wrote to a relative path, so this also shows that it was started in that folder.
  expect(await readFile(join(place, 'recipe.md'), 'utf8')).toBe('Flour');
});

// KEY and POT only name the variable. For a server of the user its value is filled in, and must
// then be hidden wherever the server repeats it.
test("only the user's own server gets their variables, and nobody reads them in its words", async () => {
  const connectors = new Connectors({}, PATIENT);
  onTestFinished(() => connectors.close());
  // The backslashes keep the name in braces as text, so that this file doesn't fill it in itself.
  const server = serverWith({ SECRET: 'hunter2', KEY: `\${SECRET}`, POT: `\${SECRET}` });
  const how = { signal: new AbortController().signal, print() {}, wrote() {} };
  const brew = async (isUsers: boolean) => {
    const about: string[] = [];
    const task = taskWith({ isUsers: () => isUsers, explain: (line) => about.push(line) });
    const { tea__brew_tea: tool } = await connectors.tools({ tea: server }, task);
    const described = JSON.stringify(tool?.schema);
    // Puts together everything the agent can read: the schema, the instructions and the result.
    return [described, ...about, await tool?.use({ kind: 'green' }, how)].join('\n');
  };
  const words = await brew(true);
  expect(words).toMatch(/"Not •••"[\s\S]*•••"\ngreen ••• 1$/);
  expect(words).not.toContain('hunter2');
  // For a server that isn't the user's, the reference arrives unchanged, as plain text.
  expect(await brew(false)).toMatch(/\ngreen \$\{SECRET\} 1$/);
  const broken = { ...server, env: { ...server.env, FAILED: join(folder, 'failed') } };
  // The first start fails with the key in its message, so errors must be cleaned like results.
  await expect(connectors.describe('tea', broken)).rejects.toThrow('Unknown key •••\n');
});

test('a server that crashes during a task is started again for the next call', async () => {
  const connectors = new Connectors({}, PATIENT);
  onTestFinished(() => connectors.close());
  const tools = await connectors.tools({ tea: serverWith({ POT: 'blue' }) }, taskWith());
  const how = { signal: new AbortController().signal, print() {}, wrote() {} };
  const id = Number(await tools.tea__process?.use({}, how));
  process.kill(id, 'SIGKILL');
  // Only when the process is gone is it certain that the next call can't reach the old one.
  await expect.poll(() => isRunning(id)).toBe(false);
  expect(await tools.tea__brew_tea?.use({ kind: 'green' }, how)).toBe('green blue 1');
});

// Each row gives the wait for a first start in milliseconds, the variables, the sessions that are
// told, and the notice. In the first row no time is given at all. In the second the wait is ten
// minutes, but the first start fails at once, and later searches must not wait that long again.
test.each([
  // The user may not even have connected anything to ours.
  ['is slow', 0, {}, ['1', '2'], /^Connectors still starting: tea\./],
  [
    'has failed before',
    600_000,
    { FAILED: 'failed', KEY: 'sk-123456' },
    ['1', '2', 'ours'],
    /^The connector tea doesn't work: \S+ ended before it was ready\.$/,
  ],
])(
  'tasks go on without a server that %s, and get its tools when it has started',
  async (_, atFirst, files, toldSessions, problem) => {
    const connectors = new Connectors({}, { atFirst, afterFailure: 0 });
    onTestFinished(() => connectors.close());
    const told: string[] = [];
    // The names of both files are relative, so the working folder decides where the script looks
    // for them.
    const server = { ...serverWith({ GATE: 'gate', ...files }), cwd: folder };
    const find = async (session: string) => {
      const tell = (notice: string) => told.push(`${session}: ${notice}`);
      const task = taskWith({ session, isOurs: () => session === 'ours', tell });
      return Object.keys(await connectors.tools({ tea: server }, task));
    };

    // Session 1 asks three times but may be told only once. Our server is just "slow" in silence,
    // while its failure is reported too.
    for (const session of ['1', '1', '2', '1', 'ours']) expect(await find(session)).toEqual([]);
    expect(told.map((notice) => notice.split(': ')[0])).toEqual(toldSessions);
    // The pattern ends after the first sentence: what the server printed, with its key, is not
    // part of the notice.
    for (const notice of told) expect(notice.replace(/^\w+: /, '')).toMatch(problem);
    // Lets the waiting process go on. A later search of the same session then gets the tools
    // without a restart of the backend.
    await writeFile(join(folder, 'gate'), '');
    await expect.poll(() => find('1')).toContain('tea__look');
  },
);

// A script named npx plays the real one. It stays silent unless the variable is set by which npm
// shows the output of install scripts.
test('the user reads why npx could not install a server, which it only tells if asked', async () => {
  const command = join(folder, 'npx');
  // The reason comes first and is followed by lines that help nobody. The check below ends with
  // the reason, so those must be left out.
  const script = `#!/bin/sh
    if [ "$npm_config_foreground_scripts" ]; then
      echo 'gyp ERR! stack Error: not found: make' >&2
      for part in 'stack at async build' 'System Linux' 'cwd /tmp' 'node -v' 'node-gyp -v' 'not ok'; do
        echo "gyp ERR! $part" >&2
      done
    fi
    exit 1`;
  await writeFile(command, script, { mode: 0o700 });
  const connectors = new Connectors();
  onTestFinished(() => connectors.close());
  await expect(connectors.describe('tea', { command, args: ['-y', 'tea'] })).rejects.toThrow(
    /ended before it was ready\.\ngyp ERR! stack Error: not found: make$/,
  );
});

// The path decides how the service fails, and each failure must lead to advice that the user can
// follow.
test('failures of servers elsewhere are explained', async () => {
  const service = createServer(({ url }, response) => {
    if (url?.startsWith('/locked')) return response.writeHead(401).end('{"error": "no"}');
    if (url === '/forbidden') return response.writeHead(403).end('{"message": "Forbidden"}');
    // The query must not turn up in the message, which names only the address of the page.
    if (url === '/moved') return response.writeHead(302, { Location: '/sign-in?from=1' }).end();
    const status = url === '/blocked' ? 403 : 200;
    const page = '<html><title>Web filter</title></html>';
    response.writeHead(status, { 'Content-Type': 'text/html' }).end(page);
  });
  const port = await listenOnLoopback(service);
  onTestFinished(() => void service.close());
  const address = `http://127.0.0.1:${port}`;
  const connectors = new Connectors();
  // Turns the failure into its text. If a server were described after all, the comparison would
  // fail.
  const reasonFor = (server: McpServer) =>
    connectors.describe('tea', server).catch(({ message }) => message);

  const host = `127.0.0.1:${port}`;
  const locked = `${address}/locked`;
  expect(await reasonFor({ url: locked })).toBe(
    `${host} wants you to sign in. Add a local connector with this command instead: npx -y mcp-remote ${locked}`,
  );
  // Whoever sent a key, in whichever header or in the address, is told that it was refused, and
  // not to sign in.
  const key = { 'X-Shop': 'a1b2c3d4e5f6' };
  for (const server of [
    { url: locked, headers: { Authorization: 'Bearer old' } },
    { url: locked, headers: key },
    { url: `${address}/forbidden`, headers: key },
    { url: `${locked}?shopApiKey=1` },
  ]) {
    expect(await reasonFor(server)).toBe(
      `${host} refused the key. Delete the connector, and add it again with the new key.`,
    );
  }
  // This variable has a value, so the value must be wrong, and the advice names the variable to
  // change. Below, a variable without a value is named as missing instead.
  const envFile = join(folder, 'shop.env');
  await writeFile(envFile, 'OLD_TOKEN=old');
  const named = { Authorization: `Bearer \${OLD_TOKEN}` };
  expect(await reasonFor({ url: locked, headers: named, envFile })).toBe(
    `${host} refused the key. Change the value of \${OLD_TOKEN}, and start Quelix again.`,
  );
  const headers = { Authorization: `Bearer \${NO_SUCH_TOKEN}` };
  expect(await reasonFor({ url: locked, headers })).toBe(
    `${host} refused the request: HTTP 401\nThere is no value for \${NO_SUCH_TOKEN}.`,
  );
  // Anything after the question mark is left out, since it may hold a key.
  expect(await reasonFor({ url: `${address}/page?key=1` })).toBe(
    `"${address}/page" is not the address of a service.`,
  );
  // Each row gives the path, the transport and what the message calls the page: its title if it
  // has one, or the place that a redirect leads to.
  for (const [path, type, page] of [
    ['/blocked', undefined, 'Web filter'],
    ['/blocked', 'sse', 'Web filter'],
    ['/page', 'sse', 'Web filter'],
    ['/moved', undefined, `${address}/sign-in`],
  ]) {
    expect(await reasonFor({ url: address + path, type })).toBe(
      `"${page}" answered in place of ${host}. The address may be wrong, or a proxy may block it.`,
    );
  }
  expect(await reasonFor({ url: 'http://127.0.0.1:1' })).toBe("127.0.0.1:1 can't be reached.");
  expect(await reasonFor({ url: 'tea' })).toBe('"tea" is not the address of a service.');
  expect(await reasonFor({})).toBe('It names neither a command nor an address.');
  const command = process.execPath;
  // Node reports a missing folder and a missing program with the same code when it starts a
  // process. The program exists here, so the message has to blame the folder.
  expect(await reasonFor({ command, cwd: '/missing' })).toMatch(/^This folder .* \/missing$/);
});

/** How a server answers a new client. */
function greeting(params: JSONRPCRequest['params']): object {
  // The version that the client asked for is returned, so the two always agree. Without the tools
  // capability the client would not ask for a list.
  return {
    protocolVersion: params?.protocolVersion,
    capabilities: { tools: {} },
    serverInfo: { name: 'tea', version: '1' },
  };
}

/** A server at an address, which answers the given requests. */
async function serve(
  answers: Record<string, (params: JSONRPCRequest['params']) => object>,
): Promise<McpServer> {
  // A test can replace the greeting too, because its own answers come last.
  const results: typeof answers = { initialize: greeting, ...answers };
  const service = createServer(async (request, response) => {
    // Clients also try a GET to open a stream for messages from the server. This status tells them
    // that there is none.
    if (request.method !== 'POST') return response.writeHead(405).end();
    const { id, method, params } = (await json(request)) as JSONRPCRequest;
    if (id === undefined) return response.writeHead(202).end();
    try {
      const result = await results[method]?.(params);
      response.writeHead(200, { 'Content-Type': 'application/json' });
      response.end(JSON.stringify({ jsonrpc: '2.0', id, result }));
    } catch {
      // An answer that throws or rejects becomes HTTP 500, by which a test lets its server fail.
      response.writeHead(500).end();
    }
  });
  const port = await listenOnLoopback(service);
  onTestFinished(() => void service.close());
  return { url: `http://127.0.0.1:${port}` };
}

function isRunning(id: number): boolean {
  try {
    // Returns true or throws, so the result is false once the process is gone.
    return process.kill(id, 0);
  } catch {
    return false;
  }
}
