/*
 * Checks that a chat still ends with both files read when the model's first answers are malformed.
 * Each case lists raw event-stream bodies, which a small local server hands out one per question.
 * Once the list is used up, the server answers from what the conversation holds, so the final text
 * shows whether the file contents reached the model. Cases run concurrently and share one backend
 * and folder, while each has its own server, chat and list of faults.
 */
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { json } from 'node:stream/consumers';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { listenOnLoopback } from '#loopback/listen.ts';
import { type BackendInProcess, startBackend } from './backend-in-process.ts';
import { Chat } from './chat.ts';
import { type CompletionRequest, Conversation, findFault } from './model/conversation.ts';

let folder: string;
let backend: BackendInProcess;

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quelix-odd-'));
  await writeFile(join(folder, 'tea.txt'), 'Green tea');
  await writeFile(join(folder, 'milk.txt'), 'Cold milk');
  backend = await startBackend(join(folder, '.backend'));
});
afterAll(async () => {
  // The backend is still undefined if the set-up failed before starting it, and the folder must be
  // removed even then.
  backend?.close();
  await rm(folder, { recursive: true, maxRetries: 10 });
});

const event = (data: object) => `data: ${JSON.stringify(data)}\n\n`;
const piece = (delta: object, finish_reason: string | null = null) =>
  event({ choices: [{ index: 0, delta, finish_reason }] });
/**
 * `index` is the call's place in the answer, and the arguments travel as a JSON string within the
 * JSON. Leaving `index` out puts a call at place 0, which is how two calls come to share one
 * place.
 */
const read = (id: string, input: unknown, index = 0) => ({
  index,
  id,
  type: 'function',
  function: { name: 'read_file', arguments: JSON.stringify(input) },
});
const readFile = (written: string) =>
  calls({
    index: 0,
    id: 'a',
    type: 'function',
    function: { name: 'readFile', arguments: written },
  });
const named = (name: string) => ({ function: { name, arguments: JSON.stringify(tea) } });
/**
 * A streamed answer with calls takes two pieces: the calls themselves, then an empty delta that
 * carries the finish reason.
 */
const calls = (...tool_calls: object[]) => piece({ tool_calls }) + piece({}, 'tool_calls');
const tea = { path: 'tea.txt' };
const milk = { path: 'milk.txt' };
const both = calls(read('a', tea), read('b', milk, 1));

// Where the second answer reads only the milk, the odd first one must have been understood, or the
// tea never turns up. Where `both` follows, the odd answer only has to be survived.
test.concurrent.each([
  ['two calls with one id', [calls(read('a', tea), read('a', milk, 1))]],
  ['two calls in one place', [calls(read('a', tea), read('b', milk))]],
  ['the same id in the next answer', [calls(read('a', tea)), calls(read('a', milk))]],
  ['a list in place of arguments', [calls(read('a', [tea])), both]],
  [
    'a name in another form, and a comma',
    [readFile('{"path": "tea.txt",}'), calls(read('b', milk))],
  ],
  [
    'a call that is announced and never arrives',
    [piece({ content: 'I look' }, 'tool_calls'), both],
  ],
  [
    'arguments as an object',
    [
      calls({
        ...read('a', null),
        function: { name: 'read_file', arguments: { path: 'tea.txt' } },
      }),
      calls(read('b', milk)),
    ],
  ],
  [
    'a name with marks behind it',
    [
      calls({ ...read('a', null), ...named('read_file<|channel|>commentary') }),
      calls(read('b', milk)),
    ],
  ],
  [
    'a name from another program, with a number',
    [
      calls({ ...read('a', null), ...named('repo_browser.read_file') }),
      calls({
        ...read('b', null),
        function: { name: 'functions.read_file:0', arguments: JSON.stringify(milk) },
      }),
    ],
  ],
  ['an error in the middle', [piece({ content: 'I' }) + event({ error: { code: 502 } }), both]],
  ['half a piece', [`${piece({ content: 'I look' })}data: {"choi\n\n`, both]],
  ['nothing at all', ['', both]],
])('%s neither ends a task nor breaks a rule of the service', async (_, answers) => {
  const left = [...answers];
  const faults: (string | null)[] = [];
  const server = createServer(async (request, response) => {
    if (request.method !== 'POST') return response.writeHead(404).end();
    const question = (await json(request)) as CompletionRequest;
    // Every question is checked, so a malformed answer that is sent back in the history shows up
    // as a fault of the next question.
    faults.push(findFault(question));
    const { text } = new Conversation(question);
    // The file contents are found here only if the results of the calls have been sent to the
    // model.
    const isDone = text.includes('Green tea') && text.includes('Cold milk');
    response.setHeader('Content-Type', 'text/event-stream');
    // `??` and not `||`, because the empty string of the case with nothing at all has to be sent
    // as an answer of its own.
    response.end(left.shift() ?? piece({ content: isDone ? 'Both are there' : 'No idea' }, 'stop'));
  });
  const port = await listenOnLoopback(server);
  const chat = new Chat(
    backend.address,
    { api_url: `http://127.0.0.1:${port}/v1`, space_root_path: folder },
    { reply: () => '', allows: () => true },
  );
  expect(await chat.ask('What is there?')).toEqual({ step: 'end', text: 'Both are there' });
  expect(faults.filter(Boolean)).toEqual([]);
  chat.close();
  server.close();
  // Closing the server only stops new connections, so those that are kept alive are ended here.
  server.closeAllConnections();
});
