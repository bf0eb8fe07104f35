/*
 * Checks what a user can read of an answer while the model is still writing it, and what remains
 * when the task is stopped or paused. Each test opens a chat with scripted model replies, asks a
 * question and rebuilds the successive states of the text from the task's event journal. The
 * journal is fetched afresh on every reading, so a test can poll it until writing has begun, or
 * compare two moments.
 */
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import type { RunEvent } from '#api/run-stream.ts';
import { PAGE_HEADERS } from '../backend-process.ts';
import type { Chat } from '../chat.ts';
import { call, cut, gradual, say } from '../model/recording.ts';
import { address, folder, openChat, prepareTrialBackend } from './trial-backend.ts';

prepareTrialBackend();

/** Returns the events of the session's only task. */
async function journalOf({ projectId }: Chat): Promise<RunEvent[]> {
  const get = async (path: string) =>
    (await fetch(address + path, { headers: PAGE_HEADERS })).json();
  // Relies on one task per chat: only the first run is read, and an empty list would throw at
  // runs[0].
  const { runs } = await get(`/runs?project_id=${projectId}`);
  return (await get(`/runs/${runs[0].run_id}/events`)).events;
}

/** Returns what the user could read of a task's answers before they were whole, in each state. */
async function draftsIn(chat: Chat): Promise<string[]> {
  const states: string[] = [];
  for (const { event_type, legacy_step, payload } of await journalOf(chat)) {
    if (event_type === 'message.created') states.push(String(payload.content));
    // A delta carries only the added text, so it is joined to the last state: content '' followed
    // by 'It' and ' is' gives '', 'It', 'It is'.
    if (event_type === 'message.delta') states.push(`${states.at(-1)}${payload.delta}`);
    if (event_type === 'message.completed') states.push(`(${legacy_step})`);
  }
  return states;
}

test('an answer can be read while it is written, without what the model takes back', async () => {
  await writeFile(join(folder, 'tea.txt'), 'Green');
  const look = {
    ...call('read_file', { path: 'tea.txt' }),
    text: 'I look for the tea, and then I tell you.',
  };
  const answer = 'It is green tea, and there is more than enough of it for all of you.';
  const chat = openChat([
    [cut(gradual(say('Black tea, as always. '.repeat(9)))), gradual(look)],
    gradual(say(`<think>What did I read there?</think>${answer}`)),
  ]);
  expect(await chat.ask('Which tea?')).toMatchObject({ step: 'end', text: answer });
  const states = await draftsIn(chat);
  expect(states[0]).toMatch(/^Black tea/);
  // The empty state is where the text about black tea is withdrawn. Without one, indexOf gives -1
  // and slice keeps only the last entry; if that is '(end)', end - note is 0 - (-1) = 1 and the
  // check below fails.
  const rest = states.slice(states.indexOf(''));
  const [note, end] = [rest.indexOf('(notice)'), rest.indexOf('(end)')];
  for (const state of rest.slice(0, note)) expect(look.text).toContain(state);
  expect(end - note).toBeGreaterThan(2);
  // A state showing any of the think block would fail here, since the answer does not contain it.
  for (const state of rest.slice(note + 1, end)) expect(answer).toContain(state);
  expect(rest).toHaveLength(end + 1);
});

test('an answer stays while the model repeats it', async () => {
  const example = '{"name": "run_command", "arguments": {"command": "touch tea.txt"}}';
  const answer = say(`A call names the tool. Its arguments follow, as here:\n${example}`);
  const chat = openChat([gradual(answer), gradual(answer)]);
  await chat.ask('What does a call look like?');
  // Drops the closing step entry, which does not contain the text before it.
  const states = (await draftsIn(chat)).slice(0, -1);
  expect(states.length).toBeGreaterThan(1);
  // Text may grow but never shrink; the first state has no predecessor and is compared with ''.
  for (const [index, state] of states.entries()) expect(state).toContain(states[index - 1] ?? '');
});

test('what a stopped agent has written of its answer stays, marked as unfinished', async () => {
  const chat = openChat([gradual(say('Tea is a drink. '.repeat(1000)))]);
  await chat.send('What is tea?');
  // Stopping before any text exists would leave nothing to mark as unfinished.
  await vi.waitFor(async () => expect(await draftsIn(chat)).not.toEqual([]));
  await chat.post(`/chat/${chat.projectId}/skip-task`, {});
  const { data } = await chat.until('agent_summary_end');
  expect(data).toMatchObject({ content: expect.stringMatching(/^Tea is .* …$/) });
  expect(await chat.untilEnd()).toMatchObject({ text: expect.stringContaining('stopped') });
});

test('an answer stands still while its task is paused', async () => {
  const answer = 'Tea is a drink. '.repeat(20).trim();
  const chat = openChat([gradual(say(answer))]);
  await chat.send('What is tea?');
  await vi.waitFor(async () => expect(await draftsIn(chat)).not.toEqual([]));
  await chat.control('pause');
  const states = await draftsIn(chat);
  // The model has finished meanwhile.
  await chat.until('request_usage');
  // Equality counts only after the model has finished: earlier, unchanged text could just mean
  // that no more had arrived.
  expect(await draftsIn(chat)).toEqual(states);
  await chat.control('resume');
  expect(await chat.untilEnd()).toMatchObject({ text: answer });
});
