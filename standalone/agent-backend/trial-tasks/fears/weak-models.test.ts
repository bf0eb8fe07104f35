/*
 * Plays recorded model answers to the agent and checks how it copes with a model that repeats
 * itself, falls silent, misuses tools or merely describes its next step. In each test, openChat
 * gets the answers in the order in which they are to be given, ask sends the user's message, and
 * the outcome is read from the final text, the steps, the requests to the model or the files on
 * disk. How many answers are listed matters: a surplus shows that the agent stopped by itself,
 * while an exact number shows how often it asked again.
 */
import { existsSync } from 'node:fs';
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { TRIGGER_CONTEXT } from '#api/trigger-context.ts';
import { type Conversation, isSummaryDue } from '../model/conversation.ts';
import { call, say, tooLong } from '../model/recording.ts';
import {
  address,
  folder,
  models,
  openChat,
  prepareTrialBackend,
  restart,
  results,
  setPermissions,
} from './trial-backend.ts';

prepareTrialBackend();

test('a model that keeps repeating itself is stopped, and the task counts as failed', async () => {
  // A hundred equal calls are far more than the 50 requests allowed below, so the run has to end
  // because the agent stops it, not because the answers run out.
  const chat = openChat(Array(100).fill(call('list_files')));
  const { text } = await chat.ask('What is here?');
  expect(models.requestsTo('model').length).toBeLessThan(50);
  expect(text).toMatch(/without getting any further\. Ask for less/);
  expect(results().at(-1)).toContain('sleep');
});

test('whoever keeps giving wrong arguments or names is not told to ask for less', async () => {
  const chat = openChat(Array(100).fill(call('read_file', { which: 'tea' })));
  const { text } = await chat.ask('Which tea?');
  expect(text).toMatch(
    /uses its tools wrongly \(There is no which\. There are: path.*\)\. A larger model/,
  );
  // Here the name of the tool is wrong instead of its arguments. The ending is the one for
  // repetition, but the advice has to be a larger model, not a smaller task.
  const other = await openChat(Array(100).fill(call('bash', { command: 'ls' }))).ask(
    'What is here?',
  );
  expect(other.text).toMatch(/without getting any further\. A larger model/);
});

test('a model that says nothing may be too small, unless it has called tools before', async () => {
  const silence = Array(9).fill(say(''));
  const small = await openChat(silence).ask('What is here?');
  expect(small.text).toMatch(/no answer\. A larger model.*Settings > Models/);
  // One tool call before the same silence changes the outcome. The pattern below ends right after
  // "no answer.", so any advice added to the text would fail it.
  const large = await openChat([call('list_files'), ...silence]).ask('What is here?');
  expect(large.text).toMatch(/no answer\.$/);
});

test('what an agent never began of its list is not shown as done in the end', async () => {
  const items = [
    { content: 'Boil water', status: 'in_progress' },
    { content: 'Buy milk', status: 'pending' },
  ];
  const chat = openChat([call('update_todos', { items }), say('The water boils.')]);
  await chat.ask(`Make tea${TRIGGER_CONTEXT}- **Method:** POST`);
  // The first list comes from the request alone, so the text from TRIGGER_CONTEXT on must be
  // missing from it. In the last one, "Boil water" went from in_progress to completed, while "Buy
  // milk" stayed pending because it was never begun.
  const lists = chat.steps.filter(({ step }) => step === 'todo_state');
  // Before there is a list, only the user's own words are shown.
  expect(lists[0]?.data).toMatchObject({ todos: [{ content: 'Make tea' }] });
  expect(lists.at(-1)?.data).toMatchObject({
    todos: [{ status: 'completed' }, { status: 'pending' }],
  });
});

test('after many steps the user decides whether the agent goes on', async () => {
  const asked: string[] = [];
  // Each path differs, so these calls don't count as repetition, and 300 of them reach beyond the
  // 200 steps after which the user is asked.
  const letters = Array.from({ length: 300 }, (_, index) =>
    call('read_file', { path: `${index}.txt` }),
  );
  const chat = openChat(letters, {
    allows({ question }) {
      asked.push(question);
      return false;
    },
  });
  const { text } = await chat.ask('Read all letters');
  expect(text).toContain('stopped by the user');
  // Comparing the whole array also proves that the user was asked just once.
  expect(asked).toEqual([expect.stringContaining('taken 200 steps')]);
});

test.each([
  ['in the text, incomplete', '{"name": "read_file", "arguments": {"path": "tea.txt"'],
  ['in a form of its own', '<tool_call>\n<function=read_file>tea.txt</function>\n</tool_call>'],
])('a call that the model writes %s is not taken for its answer', async (_, written) => {
  await writeFile(join(folder, 'tea.txt'), 'Green');
  // The inner array holds successive attempts at one turn: silence first, then the call. So two
  // faults come in a row, the successful read ends that row, and the written call after it is a
  // first fault again.
  const chat = openChat([
    say(written),
    [say(''), call('read_file', { path: 'tea.txt' })],
    say(written),
    // Only faults in a row count.
    (sent) => say(sent.find(/Green/)),
  ]);
  expect(await chat.ask('Which tea?')).toMatchObject({ step: 'end', text: 'Green' });
});

test('whoever only says what comes next is reminded once to do it', async () => {
  await writeFile(join(folder, 'tea.txt'), 'Green');
  const next = say('Let me read tea.txt…');
  // The first question uses three answers: the announcement, the call and "Green". The second uses
  // the last two: after one reminder, the repeated announcement is accepted as the answer.
  const chat = openChat([next, call('read_file', { path: 'tea.txt' }), say('Green'), next, next]);
  expect(await chat.ask('Which tea?')).toMatchObject({ text: 'Green' });
  expect(await chat.ask('Sure?')).toMatchObject({ text: 'Let me read tea.txt…' });
});

test('an answer is not lost if its model only says that it is complete', async () => {
  const answer = 'There is mint. Let me check the rest!';
  const complete = say('It is complete.');
  const onlyAnnounced = say('Let me check the answer above.');
  const repeated = say('There is mint.');
  // Each question uses two answers. The first pair is joined, since "It is complete." alone would
  // lose the mint. In the second pair the first text only announces something, so it is dropped.
  // In the third, "There is mint." already repeats what the earlier text said, so it stands alone.
  const chat = openChat([say(answer), complete, onlyAnnounced, complete, say(answer), repeated]);
  expect(await chat.ask('Which teas?')).toMatchObject({ text: `${answer}\n\nIt is complete.` });
  expect(await chat.ask('Sure?')).toMatchObject({ text: 'It is complete.' });
  expect(await chat.ask('Which teas?')).toMatchObject({ text: 'There is mint.' });
});

test('an example of a call arrives whole, and is not carried out, even after a restart', async () => {
  const example =
    'This makes a file:\n```json\n{"name": "run_command", "arguments": {"command": "touch a"}}\n```';
  // Two answers belong to each question. The example is recorded twice because the agent asks
  // again after the first one, which makes the four requests counted below.
  const chat = openChat([call('list_files'), say('Nothing yet.'), say(example), say(example)]);
  await chat.ask('What is here?');
  await restart();
  // An imported binding is live, so address is read here as it is after the restart.
  chat.moveTo(address);
  const { text } = await chat.ask('How do you call tools?');
  expect(text).toBe(`${example}\n\n(The tool call in this answer was not carried out.)`);
  expect(models.requestsTo('model')).toHaveLength(4);
  expect(existsSync(join(folder, 'a'))).toBe(false);
});

test('a call that a file holds is shown, and never carried out', async () => {
  const written = '{"name": "run_command", "arguments": {"command": "touch a"}}';
  await writeFile(join(folder, 'call.txt'), written);
  // With full access, the missing file at the end can't be explained by a permission that was
  // denied.
  await setPermissions('full_access');
  const chat = openChat([
    call('read_file', { path: 'call.txt' }),
    say(written),
    // What it would do if it were advised to call the tool.
    call('run_command', { command: 'touch a' }),
    say('Done'),
  ]);
  const { text } = await chat.ask('Show me the text of call.txt');
  expect(text).toContain(written);
  expect(existsSync(join(folder, 'a'))).toBe(false);
});

test('a model that once used up its answer for thoughts is not taken for a small one', async () => {
  // The first pop returns true and later ones undefined, so just one answer is cut off for its
  // length.
  const isDue = [true];
  const answer = (sent: Conversation) => {
    if (isSummaryDue(sent)) return say('I looked.');
    if (!sent.text.includes('I looked.') && !sent.result) return call('list_files');
    return isDue.pop() ? tooLong(say('')) : say('Nothing is there.');
  };
  const chat = openChat(Array(9).fill(answer), {}, { model_platform: 'openai' });
  expect(await chat.ask('Look around')).toMatchObject({ text: 'Nothing is there.' });
  expect(await chat.ask('Look again')).toMatchObject({ text: 'Nothing is there.' });
  expect(chat.steps.filter(({ step }) => step === 'notice')).toEqual([]);
});

test('a model knows whether the user can finish something in its browser', async () => {
  const toldOf = async (isExternal: boolean) => {
    const browser = { id: 'one', port: 1, isExternal, targetUrl: 'about:blank' };
    await openChat([say('Done')], {}, { cdp_browsers: [browser] }).ask(
      'Put a kettle into my basket',
    );
    // The whole request is searched as JSON, so the sentence may stand in any message or tool
    // description. JSON doesn't escape the apostrophe in "can't".
    return JSON.stringify(models.requestsTo('model').at(-1));
  };
  expect(await toldOf(false)).toContain("The user can't see or use this browser");
  expect(await toldOf(true)).toContain('The user sees the browser and can use it');
});
