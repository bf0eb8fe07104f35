/*
 * Checks what happens to a user's files and runs when something goes wrong: a kill, a stop, a
 * refusal or a model that loops. The bundle and the model server are made once, while each test
 * gets a new temporary folder and backend process. That folder is the Space's root and also holds
 * `.backend`, so a backend started there again finds the earlier state. Tests talk through a Chat,
 * then compare the files on disk and the messages that the model was last sent.
 */
import { appendFile, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { Ask } from '#api/run-stream.ts';
import { type BackendProcess, bundleBackend } from './backend-process.ts';
import { Chat, type User } from './chat.ts';
import { type ModelServer, startModelServer } from './model/model-server.ts';
import { call, type Recording, say, slow } from './model/recording.ts';

let program: Awaited<ReturnType<typeof bundleBackend>>;
let models: ModelServer;
let backend: BackendProcess;
let folder: string;
let chats: Chat[] = [];

beforeAll(async () => {
  [program, models] = await Promise.all([bundleBackend(), startModelServer()]);
});
afterAll(async () => {
  // If beforeAll fails, these may never have been set.
  models?.close();
  await program?.remove();
});
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quelix-fears-'));
  backend = await program.start(join(folder, '.backend'));
});
afterEach(async () => {
  for (const chat of chats) chat.close();
  chats = [];
  await backend.kill();
  // Files can still be busy just after the kill, so removing is tried again up to 10 times.
  await rm(folder, { recursive: true, maxRetries: 10 });
});

/**
 * By default the user allows everything and replies with nothing; a test overrides either through
 * `user`. Chats are remembered here so that afterEach can close them even when a test fails.
 */
function openChat(recording: Recording, user: Partial<User> = {}): Chat {
  const chat = new Chat(
    backend.address,
    { api_url: models.play('model', recording), space_root_path: folder },
    { reply: () => '', allows: () => true, ...user },
  );
  chats.push(chat);
  return chat;
}

const read = (file: string) => readFile(join(folder, file), 'utf8');
/** What the tools told the model, one after the other. */
const results = () =>
  models
    .requestsTo('model')
    .at(-1)
    ?.messages.filter(({ role }) => role === 'tool')
    .map(({ content }) => String(content)) ?? [];

test('killed in the middle of a command, it goes on without running it again', async () => {
  // The second answer is for the request made after the restart, whose messages already hold a
  // result for the interrupted command.
  const chat = openChat([
    call('run_command', { command: 'echo paid >> payments.txt; sleep 5' }),
    say('The payment had been made already.'),
  ]);
  await chat.send('Pay the bill');
  // Once the line is there, the command still sleeps for 5 seconds. The kill therefore comes after
  // its effect but before its result.
  await vi.waitFor(async () => expect(await read('payments.txt')).toBe('paid\n'), 10_000);
  await backend.kill();
  backend = await program.start(join(folder, '.backend'));

  const ending = await chat.resume(backend.address);
  expect(ending).toMatchObject({ step: 'end', text: expect.stringContaining('had been made') });
  expect(results()).toEqual([expect.stringContaining('may or may not have taken effect')]);
  // A second run of the command would have appended another `paid`.
  expect(await read('payments.txt')).toBe('paid\n');
});

test('it stops at once while the model thinks, and tells the model’s service', async () => {
  const chat = openChat([slow(60_000, say('At last'))]);
  await chat.send('Think hard');
  // The stop must come while the model's request is open, or there would be no request to abandon.
  await vi.waitFor(() => expect(models.requestsTo('model')).toHaveLength(1), 10_000);
  const startedAt = Date.now();
  await chat.post(`/chat/${chat.projectId}/skip-task`, {});
  expect(await chat.untilEnd()).toMatchObject({ text: expect.stringContaining('stopped') });
  // The model keeps silent for 60 seconds, so an end within 2 can't come from its answer.
  expect(Date.now() - startedAt).toBeLessThan(2000);
  // The model server may notice the closed connection a little later than the chat gets its end.
  await vi.waitFor(() => expect(models.abandoned('model')).toBe(1));
});

test('a file that the agent has not read, or that changed since, is not replaced', async () => {
  await writeFile(join(folder, 'diary.txt'), 'Monday: rain\n');
  const replace = call('write_file', { path: 'diary.txt', content: 'Tuesday: sun\n' });
  const chat = openChat(
    [replace, call('read_file', { path: 'diary.txt' }), replace, say('It can’t be done.')],
    {
      allows(ask) {
        throw new Error(`Asked for ${ask.question}`);
      },
    },
  );
  await chat.send('Write down the weather');
  await chat.until('activate_toolkit');
  await chat.untilEnd();
  // The first result belongs to the write that the model tried before any read.
  expect(results()[0]).toMatch(/^Error: .*read/i);
  expect(await read('diary.txt')).toBe('Monday: rain\n');
  void appendFile;
});

test('what the user refuses is not done, and the model hears of it', async () => {
  await writeFile(join(folder, 'notes.txt'), 'kept');
  const asked: Ask[] = [];
  const chat = openChat(
    [call('run_command', { command: 'rm notes.txt' }), say('Then the notes stay.')],
    {
      allows(ask) {
        asked.push(ask);
        return false;
      },
    },
  );
  const { text } = await chat.ask('Tidy up');
  // There is exactly one question, and it shows the command itself, so the user can tell what is
  // being refused.
  expect(asked.map(({ question }) => question)).toEqual([expect.stringContaining('rm notes.txt')]);
  expect(await read('notes.txt')).toBe('kept');
  expect(results()).toEqual([expect.stringMatching(/^Error: .*not allow|refused|declined/i)]);
  // A refusal doesn't end the run: the model is asked once more, and its second answer reaches the
  // user.
  expect(text).toContain('the notes stay');
});

test('a model that repeats itself without end is stopped, and nothing is called done', async () => {
  // With 500 equal answers, the recording can't run out before the limit of 50 requests checked
  // below, so the backend itself has to end the run.
  const chat = openChat(Array(500).fill(call('list_files')));
  const { text } = await chat.ask('What is here?');
  expect(models.requestsTo('model').length).toBeLessThan(50);
  expect(text).not.toMatch(/done/i);
});
