/*
 * Plays a team through a backend process: the coordinator makes a plan, agents work on its tasks,
 * and the coordinator answers with what came of them. Each key of a recording is a text found only
 * in one agent's messages, so `Boil water` scripts the agent that has this task. The chat and the
 * list of questions are shared by the hooks and tests. Every test has to call openChat, because
 * afterEach closes the chat.
 */
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import type { Ask } from '#api/run-stream.ts';
import { type BackendProcess, bundleBackend } from './backend-process.ts';
import { Chat } from './chat.ts';
import { type ModelServer, startModelServer } from './model/model-server.ts';
import { call, type Recording, refused, say } from './model/recording.ts';

let program: Awaited<ReturnType<typeof bundleBackend>>;
let models: ModelServer;
let backend: BackendProcess;
let folder: string;
let chat: Chat;
let asked: Ask[];

beforeAll(async () => {
  [program, models] = await Promise.all([bundleBackend(), startModelServer()]);
});
afterAll(async () => {
  models?.close();
  await program?.remove();
});
beforeEach(async () => {
  // The last test counts the questions, so none may be left from the test before.
  asked = [];
  folder = await mkdtemp(join(tmpdir(), 'quelix-team-'));
  backend = await program.start(join(folder, '.backend'));
});
afterEach(async () => {
  chat.close();
  await backend.kill();
  await rm(folder, { recursive: true, maxRetries: 10 });
});

function openChat(recording: Recording): void {
  chat = new Chat(
    backend.address,
    {
      api_url: models.play('model', recording),
      space_root_path: folder,
      session_mode: 'workforce',
    },
    {
      reply: () => '',
      allows(ask) {
        asked.push(ask);
        return true;
      },
    },
  );
}

/**
 * What follows the content are the ids that a task waits for: `['3', 'Make tea', '1', '2']` is
 * task 3, which needs tasks 1 and 2.
 */
const plan = (...tasks: [id: string, content: string, ...depends_on: string[]][]) =>
  call('make_plan', {
    title: 'Breakfast',
    tasks: tasks.map(([id, content, ...depends_on]) => ({
      id,
      content,
      agent: 'developer_agent',
      depends_on,
    })),
  });

test('results go to those who need them, and a failed task is planned anew', async () => {
  openChat({
    coordinator: [
      plan(['1', 'Boil water'], ['2', 'Buy milk'], ['3', 'Make tea', '1', '2']),
      (sent) => {
        // Only the milk is refused by the model. The tea needs it and so fails too, which is why
        // no recording exists for `Make tea`.
        expect(sent.result).toMatch(/Buy milk \(failed\)[\s\S]*Make tea \(failed\)/);
        // The new task reuses the id 1 and also depends on 1. That has to mean the boiled water of
        // the first plan, not the task itself.
        return plan(['1', 'Make black tea', '1']);
      },
      (sent) => say(`Served: ${sent.result}`),
    ],
    'Boil water': [say('The water is at 95 degrees.')],
    'Buy milk': [refused(400, 'No money')],
    'Make black tea': [(sent) => say(`Black tea of ${sent.find(/at (\d+) degrees/)}`)],
  });
  const { text } = await chat.ask('Make breakfast');
  // The number 95 occurs only in the first task's answer, so it must have been handed on to the
  // agent of the new plan.
  expect(text).toContain('Black tea of 95');
  const states = chat.steps.flatMap(({ step, data }) =>
    step === 'task_state' ? [`${data.task_id} ${data.state}`] : [],
  );
  // Sorted, because tasks that don't wait for each other may end in any order. `1-2` is the second
  // plan's task 1, kept apart from the first.
  expect(states.sort()).toEqual(['1 DONE', '1-2 DONE', '2 FAILED', '3 FAILED']);
});

test('killed in the middle, the team neither plans anew nor repeats what was done', async () => {
  openChat({
    coordinator: [plan(['1', 'Boil water'], ['2', 'Make tea', '1']), say('Tea is ready.')],
    'Boil water': [call('run_command', { command: 'echo boiled >> log.txt' }), say('Boiled.')],
    'Make tea': [
      call('run_command', { command: 'echo made >> log.txt; sleep 20' }),
      (sent) => say(sent.result),
    ],
  });
  await chat.send('Make tea');
  while ((await chat.next()).step !== 'terminal' && asked.length < 2);
  // By now task 1 has written its line, and the command of task 2 has written its own but sleeps
  // for 20 seconds. The kill falls into that sleep.
  await expect.poll(() => readFile(join(folder, 'log.txt'), 'utf8')).toBe('boiled\nmade\n');
  await backend.kill();
  backend = await program.start(join(folder, '.backend'));

  // Only steps after the restart are checked, since those before it belong to the first plan.
  const before = chat.steps.length;
  expect(await chat.resume(backend.address)).toMatchObject({ text: 'Tea is ready.' });
  const steps = chat.steps.slice(before);
  expect(steps.map(({ step }) => step)).not.toContain('to_sub_tasks');
  // The recorded agent for `Make tea` repeats the result it was given, which brings the warning
  // into the steps.
  expect(JSON.stringify(steps)).toContain('may or may not have taken effect');
  expect(await readFile(join(folder, 'log.txt'), 'utf8')).toBe('boiled\nmade\n');
  // Two commands needed two questions, and the restart added none.
  expect(asked).toHaveLength(2);
});
