/*
 * Cuts tasks short by a stop, by the end of their session or by killing the backend, and checks
 * what is left of them. Commands first leave a trace in a file and then sleep, so a test can wait
 * for the trace and be sure that the cut comes after the effect but before the end. The later
 * turns then show what the agent is told about the unfinished call, and the file shows whether
 * anything ran twice.
 */
import { existsSync } from 'node:fs';
import { expect, test, vi } from 'vitest';
import type { Chat } from '../chat.ts';
import { type Conversation, textOf } from '../model/conversation.ts';
import { call, say, slow, together } from '../model/recording.ts';
import {
  address,
  models,
  openChat,
  prepareTrialBackend,
  read,
  restart,
  results,
} from './trial-backend.ts';

prepareTrialBackend();

test('a task killed during a command continues without running the command again', async () => {
  const chat = openChat([
    call('run_command', { command: 'echo paid >> payments.txt; sleep 60' }),
    say('The payment had been made already.'),
  ]);
  await chat.send('Pay the bill');
  await chat.until('activate_toolkit');
  // Reading fails until the file exists, and waitFor then tries again. Killing the backend earlier
  // could hit the command before it had paid.
  await vi.waitFor(async () => expect(await read('payments.txt')).toBe('paid\n'));
  await restart();

  const ending = await chat.resume(address);
  expect(ending).toMatchObject({ step: 'end', text: expect.stringContaining('had been made') });
  expect(results()).toEqual([expect.stringContaining('may or may not have taken effect')]);
  expect(await read('payments.txt')).toBe('paid\n');
  // The file is listed although the command that wrote it was cut off with the killed backend.
  const manifest = chat.steps.find(({ step }) => step === 'artifact_manifest');
  expect(manifest?.data).toMatchObject({ artifacts: [{ relativePath: 'payments.txt' }] });
});

test.runIf(process.platform === 'linux')(
  'what an agent leaves running survives its task, but neither a stop nor the end of the session',
  async () => {
    // The shell writes down its own process id, and exec lets sleep take over that id, so ids.txt
    // names the programs that stay.
    const server = `sh -c 'echo $$ >> ids.txt; exec sleep 300' > log.txt 2>&1 &`;
    // The text ends in an ampersand, so two servers start in the background. The second gets a
    // session of its own through setsid, where a signal to the command's process group would not
    // reach it.
    const start = call('run_command', { command: `${server} setsid ${server}` });
    // The sleep in the foreground keeps this task busy until it is stopped.
    const startAndWait = call('run_command', { command: `setsid ${server} sleep 300` });
    const runningPrograms = async (count: number) => {
      const ids = await vi.waitFor(async () => {
        const lines = (await read('ids.txt')).trim().split('\n');
        expect(lines).toHaveLength(count);
        return lines;
      });
      // A process that has ended but was not yet collected by its parent still has a directory in
      // /proc, but its cwd link leads nowhere, so it does not count as running.
      return ids.filter((id) => existsSync(`/proc/${id}/cwd`));
    };
    const next = (sent: Conversation) =>
      sent.text.includes('Start another') ? startAndWait : say('They are running.');
    const chat = openChat([start, next, next]);
    await chat.ask('Start the servers');
    const servers = await runningPrograms(2);
    expect(servers).toHaveLength(2);

    await chat.send('Start another');
    await chat.until('activate_toolkit');
    expect(await runningPrograms(3)).toHaveLength(3);
    await chat.post(`/chat/${chat.projectId}/skip-task`, {});
    await chat.untilEnd();
    // Ids of ended programs stay in the file, so the count is still three. Only the server of the
    // stopped task is gone.
    await vi.waitFor(async () => expect(await runningPrograms(3)).toEqual(servers));

    await chat.endSession();
    await vi.waitFor(async () => expect(await runningPrograms(3)).toEqual([]));
  },
);

test('a task stops at once while the model is thinking, and cancels its request', async () => {
  const chat = openChat([slow(3_600_000, say('At last'))]);
  await chat.send('Think hard');
  // The stop has to come after the request has arrived, or there would be nothing to cancel.
  await vi.waitFor(() => expect(models.requestsTo('model')).toHaveLength(1));
  await chat.post(`/chat/${chat.projectId}/skip-task`, {});
  expect(await chat.untilEnd()).toMatchObject({ text: expect.stringContaining('stopped') });
  await vi.waitFor(() => expect(models.abandoned('model')).toBe(1));
});

test.each<[string, (chat: Chat) => Promise<void>]>([
  [
    'is stopped',
    async (chat) => {
      await chat.post(`/chat/${chat.projectId}/skip-task`, {});
      await chat.untilEnd();
    },
  ],
  ['ends with its session', (chat) => chat.leave()],
  [
    'is killed',
    async (chat) => {
      await restart();
      // The restarted backend may have another address, which the chat does not learn by itself.
      chat.moveTo(address);
    },
  ],
])(
  'after a task that %s, the agent knows what it did, and does none of it by itself',
  async (_, end) => {
    const pay = call('run_command', { command: 'echo paid >> payments.txt; sleep 60' });
    // Belongs to the same turn as the payment but has not begun when the task ends. If it ever
    // ran, "late" would appear in the file.
    const callLater = call('run_command', { command: 'echo late >> payments.txt' });
    const chat = openChat(
      [call('ask_user', { question: 'Which bill?' }), together(pay, callLater), say('It is paid.')],
      { reply: () => 'That of the water board' },
    );
    await chat.send('Pay the bill');
    await chat.until('ask');
    await chat.until('activate_toolkit');
    await vi.waitFor(async () => expect(await read('payments.txt')).toBe('paid\n'));
    await end(chat);
    expect(await chat.ask('Go on')).toMatchObject({ text: 'It is paid.' });
    // Each call of the cut turn still gets a result: the one that had begun is in doubt, the one
    // that had not is reported as stopped.
    expect(results()).toEqual([
      'That of the water board',
      expect.stringContaining('may or may not have taken effect'),
      expect.stringContaining('stopped before this was finished'),
    ]);
    const told = models
      .requestsTo('model')
      .at(-1)
      ?.messages.filter(({ role }) => role === 'user');
    // The note about the open rest and the new request arrive as one user message, not as two.
    expect(told?.map(textOf)).toEqual([
      expect.stringContaining('Pay the bill'),
      expect.stringMatching(/the rest is open[\s\S]*Go on/),
    ]);
    expect(await read('payments.txt')).toBe('paid\n');
  },
);
