/*
 * Runs teams in which a coordinator plans tasks and workers carry them out, and checks how
 * results, failures, questions and interruptions pass between them. A recording can have one list
 * of turns for the coordinator and one for each task, found by the task's content, so workers can
 * run side by side without taking each other's turns. The coordinator's turn after a plan receives
 * the collected results, and many tests simply let it repeat them to make them visible in the
 * answer.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import type { ChatRunRequest } from '#api/backend.ts';
import { textOf } from '../model/conversation.ts';
import { call, type Recording, refused, say, slow } from '../model/recording.ts';
import {
  address,
  folder,
  models,
  openChat,
  prepareTrialBackend,
  read,
  restart,
} from './trial-backend.ts';

prepareTrialBackend();

/**
 * Each task is given as its id, its content and then the ids that it depends on: ['3', 'Make tea',
 * '1', '2'] waits for tasks 1 and 2.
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

/**
 * The mode comes last in the request, so no test can override it by accident.
 */
const openTeam = (recording: Recording, request: Partial<ChatRunRequest> = {}) =>
  openChat(recording, {}, { ...request, session_mode: 'workforce' });

test('results go to the tasks that need them, and a failed task is planned again', async () => {
  const chat = openTeam({
    coordinator: [
      plan(['1', 'Boil water'], ['2', 'Buy milk'], ['3', 'Make tea', '1', '2']),
      (sent) => {
        // Task 3 has no turns in the recording. It fails without being worked on, because task 2,
        // which it needs, has failed.
        expect(sent.result).toMatch(
          /^\*\*1\*\*\n[\s\S]*\*\*2 \(failed\)\*\*[\s\S]*\*\*3 \(failed\)/,
        );
        // The new task reuses the id 1 and also depends on 1, which means the finished task of the
        // first plan. That is how the 95 degrees reach it.
        return plan(['1', 'Make black tea', '1']);
      },
      (sent) => say(`Served: ${sent.result}`),
    ],
    'Boil water': [say('The water is at 95 degrees.')],
    'Buy milk': [refused(400, 'No money')],
    'Make black tea': [(sent) => say(`Black tea of ${sent.find(/at (\d+) degrees/)}`)],
  });
  const { text } = await chat.ask('Make breakfast');
  expect(text).toContain('Black tea of 95');
  const states = chat.steps.flatMap(({ step, data }) =>
    step === 'task_state' ? [`${data.task_id} ${data.state}`] : [],
  );
  // The second task called 1 is reported as 1-2, so that it is not taken for the first. Sorting
  // makes the check independent of which task ends first.
  expect(states.sort()).toEqual(['1 DONE', '1-2 DONE', '2 FAILED', '3 FAILED']);
});

test('a team that writes ten files and needs a command twice asks two questions', async () => {
  // Markdown would print the underscores as bold type, and HTML would hide everything between the
  // comment marks, including the touch. The user has to see all of it.
  const command = 'echo __init__; <!-- ; touch secret.txt ; --> end\n# comment';
  const write = (name: string) => [
    ...[1, 2, 3, 4, 5].map((number) =>
      call('write_file', { path: `${name}-${number}.md`, content: name }),
    ),
    call('run_command', { command, purpose: `Praises\n${name}` }),
    say('Done'),
  ];
  const asked: string[] = [];
  const chat = openChat(
    {
      coordinator: [plan(['1', 'Praise tea'], ['2', 'Praise milk']), say('Done')],
      'Praise tea': write('tea'),
      'Praise milk': write('milk'),
    },
    {
      scope: 'run',
      allows({ question, purpose, process_task_id }) {
        expect(process_task_id).toMatch(/^[12]$/);
        // Questions about files come without a purpose. The line break in "Praises\ntea" must have
        // become a space, so that a purpose cannot look like several lines of the question.
        if (purpose) expect(purpose).toMatch(/^Praises (tea|milk)$/);
        asked.push(question);
        return true;
      },
    },
    { session_mode: 'workforce' },
  );
  await chat.ask('Praise breakfast');
  // Ten files and two equal commands lead to one question each, so an answer given to one worker
  // also holds for the other.
  expect(asked).toEqual([
    expect.stringMatching(/^Create .*\n.*all files that it creates/),
    expect.stringMatching(/^Run this command\?\n"Allow for this task" allows exactly this command/),
  ]);
  // A blank line separates the explanation from the command, which follows unchanged up to its
  // last line.
  expect(asked[1]?.split('\n\n')).toEqual([expect.any(String), command]);
  expect(await read('milk-5.md')).toBe('milk');
});

test('a team has no agent for web pages if there is no browser', async () => {
  const chat = openTeam([say('Hello!')]);
  await chat.ask('Hello');
  const agents = chat.steps.flatMap(({ step, data }) =>
    step === 'create_agent' ? [data.agent_name] : [],
  );
  expect(agents).toEqual(['developer_agent', 'document_agent']);
  // The first message holds the coordinator's instructions. An agent named there could be given
  // tasks that nobody would do.
  expect(textOf(models.requestsTo('model')[0]?.messages[0])).not.toContain('browser_agent');
});

test('a large team asks its service four questions at once, and waits visibly while it is busy', async () => {
  // The full stop keeps one name from being part of another: "Cup 1" would also be found in "Cup
  // 12".
  const names = Array.from({ length: 12 }, (_, index) => `Cup ${index + 1}.`);
  // Each answer takes a moment, so that requests overlap and the highest number at once can be
  // measured.
  const tea = slow(200, say('Filled.'));
  const chat = openTeam({
    coordinator: [
      [refused(429, 'Slow down'), plan(...names.map((name): [string, string] => [name, name]))],
      say('Tea for all.'),
    ],
    ...Object.fromEntries(names.map((name) => [name, [tea]])),
  });
  expect(await chat.ask('Fill twelve cups')).toMatchObject({ text: 'Tea for all.' });
  expect(models.mostAtOnce('model')).toBeLessThan(5);
  // The refusal comes before there is a plan, so the notice belongs to no task and its id is
  // empty.
  expect(chat.steps).toContainEqual({
    step: 'notice',
    data: { process_task_id: '', notice: expect.stringMatching(/Slow down.*goes on by itself/) },
  });
});

test('a team killed during its work neither plans again nor repeats finished tasks', async () => {
  const chat = openTeam({
    coordinator: [plan(['1', 'Boil water'], ['2', 'Make tea', '1']), say('Tea is ready.')],
    'Boil water': [call('run_command', { command: 'echo boiled >> log.txt' }), say('Boiled.')],
    'Make tea': [
      call('run_command', { command: 'echo made >> log.txt; sleep 60' }),
      (sent) => say(sent.result),
    ],
  });
  await chat.send('Make tea');
  await chat.until('activate_toolkit');
  // The first wait is for the command that boils, the second for the one that makes tea. Only then
  // is one task finished and the other under way.
  await chat.until('activate_toolkit');
  await vi.waitFor(async () => expect(await read('log.txt')).toBe('boiled\nmade\n'));
  await restart();

  // The earlier steps include the original plan, so only those after the restart may be searched
  // for another one.
  const before = chat.steps.length;
  expect(await chat.resume(address)).toMatchObject({ text: 'Tea is ready.' });
  const steps = chat.steps.slice(before);
  expect(steps.map(({ step }) => step)).not.toContain('to_sub_tasks');
  expect(JSON.stringify(steps)).toContain('may or may not have taken effect');
  expect(await read('log.txt')).toBe('boiled\nmade\n');
});

test('a team that was stopped goes on with the results that it had', async () => {
  const chat = openTeam({
    coordinator: [plan(['1', 'Boil water'], ['2', 'Make tea', '1']), (sent) => say(sent.result)],
    'Boil water': [say('The water is at 95 degrees.')],
    'Make tea': [call('run_command', { command: 'echo made >> log.txt; sleep 60' })],
  });
  await chat.send('Make tea');
  // Boiling water uses no tool here, so the first tool to start belongs to the second task, and
  // the first result is already there.
  await chat.until('activate_toolkit');
  await chat.leave();
  const { text } = await chat.ask('Go on');
  expect(text).toContain('The water is at 95 degrees.');
  // For the unfinished task, the coordinator learns which agent had started which command.
  expect(text).toContain('developer_agent: run_command: echo made >> log.txt');
});

test('what an agent had finished when its team was stopped counts as done', async () => {
  // The folder is still being looked through when the stop comes.
  for (let cup = 0; cup < 1000; cup++) writeFileSync(join(folder, `${cup}.txt`), '');
  const command = 'echo boiled > log.txt';
  const chat = openTeam({
    coordinator: [plan(['1', 'Boil water']), (sent) => say(sent.result)],
    'Boil water': [call('run_command', { command }), slow(60_000, say('Boiled.'))],
  });
  await chat.send('Boil water');
  await chat.until('deactivate_toolkit');
  await chat.leave();
  // The dollar sign demands that the text ends with the command, so no remark that it may not have
  // taken effect can follow.
  expect((await chat.ask('Go on')).text).toMatch(new RegExp(`run_command: ${command}$`));
});

test('a worker added by the user works with its own model, and only with its own tools', async () => {
  // The scribe's model is a separate recording, so its requests can be told from those of the
  // coordinator. Its first turn calls a tool that this worker was not given.
  const api_url = models.play('scribe', [
    call('run_command', { command: 'mail bank' }),
    (sent) => say(`Dear bank: ${sent.result}`),
  ]);
  const scribe = {
    name: 'Scribe',
    description: 'Writes letters',
    tools: [],
    mcp_tools: { mcpServers: { stamps: { command: 'no-such-program' } } },
    custom_model_config: { model_platform: 'openai', model_type: 'quill', api_url },
  };
  // Written out by hand because the helper above gives every task to developer_agent.
  const tasks = [{ id: 1, content: 'Write to the bank', agent: 'Scribe' }];
  const chat = openTeam(
    { coordinator: [call('make_plan', { title: 'Letter', tasks }), (sent) => say(sent.result)] },
    { new_agents: [scribe] },
  );
  const { text } = await chat.ask('Write to the bank');
  expect(text).toContain('Dear bank: Error: There is no tool run_command');
  expect(models.requestsTo('scribe')[0]?.model).toBe('quill');
  const [instructions] = models.requestsTo('model')[0]?.messages ?? [];
  expect(textOf(instructions)).toContain('- Scribe: Writes letters (connectors: stamps)\n');
  const created = chat.steps.flatMap(({ step, data }) => (step === 'create_agent' ? data : []));
  // The connector is listed although its program does not exist, and the worker does its task all
  // the same.
  expect(created.at(-1)).toMatchObject({ agent_name: 'Scribe', tools: ['stamps'] });
});
