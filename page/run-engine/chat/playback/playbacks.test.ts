/*
 * Tests how past runs are told again from the local journal, from the cloud and through a shared
 * link. A test starts a playback through a chat store, writes events by hand into the stream that
 * the faked services hold open, and then looks at the task's messages and state. The playback
 * reaches its request over several awaited steps, so settle() comes between starting it and taking
 * its stream. Its promise is awaited only after the stream has been closed or told that it caught
 * up.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import {
  type OpenStream,
  PROJECT,
  type RunServices,
  startRunServices,
} from '#page/testing/runs.ts';
import { refusal, settle } from '#page/testing/services.ts';
import { createChatStore } from '../chat-store.ts';

const JOURNAL = '/runs/run-1/stream';
const CLOUD = '/api/v1/chat/steps/playback/run-1';

let services: RunServices;

beforeEach(() => {
  // The code under test logs fallbacks and failures, which some of these tests bring about.
  for (const method of ['log', 'warn', 'error'] as const) {
    vi.spyOn(console, method).mockImplementation(() => {});
  }
  services = startRunServices();
});

afterEach(() => services.stop());

function replay(more: object = {}, chat = services.chat) {
  return chat.getState().replay('run-1', {
    question: 'Compare apps|and more',
    projectId: PROJECT,
    source: 'local_durable',
    ...more,
  });
}

function writeEvent(stream: OpenStream, sequence: number, event: object): Promise<void> {
  // The event is spread last, so a test can replace the id that is made from the sequence.
  const whole = { event_id: `e${sequence}`, run_id: 'run-1', sequence, payload: {}, ...event };
  return stream.write(`event: run_event\nid: ${sequence}\ndata: ${JSON.stringify(whole)}\n\n`);
}

const said = (content: string) => ({
  event_type: 'legacy.agent_end',
  legacy_step: 'agent_end',
  payload: { content },
});

const contents = () => services.task('run-1').messages.map(({ content }) => content);

test('a finished run is told again from the journal, each event once', async () => {
  const replayed = replay();
  await settle();
  const stream = services.lastStream(JOURNAL);
  await writeEvent(stream, 1, { event_type: 'run.attempt_started' });
  await writeEvent(stream, 2, said('One'));
  // This write repeats the event outright, and the next one has a new sequence but the old id
  // "e2". "One" must still appear once, so a repeat has to be recognised either way.
  await writeEvent(stream, 2, said('One'));
  await writeEvent(stream, 3, { ...said('One'), event_id: 'e2' });
  await stream.write('event: replay_caught_up\ndata: done\n\n');
  // Without detachAfterCatchUp the replay goes on past the mark until the stream closes, so this
  // event still counts. Its blank message gives no reason to show, and a general text takes its
  // place.
  await writeEvent(stream, 4, { event_type: 'run.failed', payload: { message: ' ' } });
  await stream.close();
  await replayed;
  expect(contents()).toEqual([
    'Compare apps',
    'One',
    '❌ **Error**: This task ended before Quelix sent a final reply.',
  ]);
  expect(services.task('run-1')).toMatchObject({ status: 'finished', type: 'replay' });
  // A playback is no run: nothing is told to the backend or the history.
  expect(services.asked.filter(({ method }) => method !== 'GET')).toEqual([]);
});

test('a run that goes on is followed once its journal has been read', async () => {
  const replayed = replay({ detachAfterCatchUp: true });
  await settle();
  const stream = services.lastStream(JOURNAL);
  await writeEvent(stream, 1, said('Before'));
  await stream.write('event: replay_caught_up\ndata: {}\n\n');
  // Resolves while the stream is still open, since only the mark is waited for. The next event
  // goes to the same stream and must still reach the task.
  await replayed;
  await writeEvent(stream, 2, said('After'));
  expect(contents()).toEqual(['Compare apps', 'Before', 'After']);

  // The session was built anew while the old stream was open: the new chat gets the run.
  const rebuilt = createChatStore();
  // Not awaited, because this second stream never says that it has caught up.
  void replay({ detachAfterCatchUp: true }, rebuilt);
  await settle();
  // One run has one stream: following it in the new chat closes the stream of the old one.
  expect(stream.signal?.aborted).toBe(true);
  await writeEvent(services.lastStream(JOURNAL), 1, said('Again'));
  expect(rebuilt.getState().tasks['run-1']?.messages.at(-1)?.content).toBe('Again');
});

const step = (name: string, payload: object) => ({
  event_type: `legacy.${name}`,
  legacy_step: name,
  payload,
});
const CAUGHT_UP = 'event: replay_caught_up\ndata: {}\n\n';

test.each(['after', 'before'])(
  'a plan that was made %s a reload waits for the user',
  async (when) => {
    const replayed = replay({ detachAfterCatchUp: true });
    await settle();
    const stream = services.lastStream(JOURNAL);
    await writeEvent(stream, 1, step('confirmed', {}));
    // The mark comes before the plan in one case and after it in the other, so the plan arrives
    // once as a fresh step and once as a replayed one.
    if (when === 'after') await stream.write(CAUGHT_UP);
    await writeEvent(
      stream,
      2,
      step('to_sub_tasks', {
        sub_tasks: [{ id: 's1', content: 'Look' }],
        summary_task: 'Apps|All',
      }),
    );
    if (when === 'before') await stream.write(CAUGHT_UP);
    await replayed;
    const { messages, autoConfirmDeadline } = services.task('run-1');
    expect(messages.at(-1)).toMatchObject({ step: 'to_sub_tasks', isConfirm: false });
    // The countdown must lie ahead after the reload, or the plan would be confirmed before the
    // user could look at it.
    expect(autoConfirmDeadline).toBeGreaterThan(Date.now());
    await services.chat.getState().handleConfirmTask(PROJECT, 'run-1');
    const told = services.asked.filter(({ path }) => path.startsWith('/task/'));
    // The list covers the whole test, so it also shows that the replay itself sent nothing to
    // these paths.
    expect(told.map(({ method }) => method)).toEqual(['PUT', 'POST']);
  },
);

test('a run at work can be stopped after a reload, and its end reaches the history', async () => {
  const replayed = replay({ detachAfterCatchUp: true, historyId: '5' });
  await settle();
  const stream = services.lastStream(JOURNAL);
  // The agent is needed: a replayed task with nobody assigned isn't marked as running.
  await writeEvent(
    stream,
    1,
    step('create_agent', { agent_id: 'a', agent_name: 'developer_agent' }),
  );
  await stream.write(CAUGHT_UP);
  await replayed;
  expect(services.task('run-1').status).toBe('running');
  await writeEvent(stream, 2, step('end', { message: 'Done' }));
  expect(services.task('run-1').status).toBe('finished');
  // The 5 in the path is the historyId handed to replay(), so the end is written to the entry the
  // run already had.
  expect(services.requestsTo('PUT /api/v1/chat/history/5').at(-1)?.body).toMatchObject({
    status: 2,
  });
});

test('what the journal lacks comes from the cloud', async () => {
  const replayed = replay();
  await settle();
  // The journal closes without a single step. That counts as a failure, and the same task is asked
  // for from the cloud.
  await services.lastStream(JOURNAL).close();
  const stream = services.lastStream(CLOUD);
  // This time is in seconds since 1970 and the next one is text, five seconds later. Both forms
  // must be understood to reach the 5000 milliseconds below.
  await stream.send('agent_end', { content: 'One' }, { timestamp: 1_766_600_000 });
  await stream.send('end', { message: 'Done' }, { created_at: '2025-12-24T18:13:25Z' });
  await stream.close();
  await replayed;
  expect(contents()).toEqual(['Compare apps', 'One', 'Done']);
  expect(services.task('run-1').elapsed).toBe(5000);
});

test('a task that nobody can tell again says so once', async () => {
  services.answer(`GET ${CLOUD}`, () => refusal('Gone', 404));
  // With the cloud as the source there is nothing left to fall back on, so the error reaches the
  // caller as well as the chat.
  await expect(replay({ source: 'cloud' })).rejects.toThrow('Gone');
  expect(services.task('run-1')).toMatchObject({ status: 'finished', isPending: false });
  expect(contents().at(-1)).toMatch(/^Unable to replay this legacy task/);
});

test('a shared task is played without the user, and its token stays one part of the address', async () => {
  const chat = services.chat.getState();
  chat.create('shared', 'share');
  // For a share this resolves without waiting for the stream to end, so the test can go on to
  // write to it.
  await chat.startTask('shared', { type: 'share', shareToken: 'a/../b?c', delay: 0.1 });
  await settle();
  // Left as they are, the slashes and the question mark of the token would change the path and
  // begin the query too early.
  expect(services.asked.at(-1)?.path).toBe(
    '/api/v1/chat/share/playback/a%2F..%2Fb%3Fc?delay_time=0.1',
  );
  await services.streams.at(-1)?.send('confirmed', { question: 'Shared' });
  // The request was accepted and the error comes inside the stream; it must finish the task just
  // as a refusal would.
  await services.streams.at(-1)?.write('data: {"error": "Expired"}\n\n');
  expect(services.task('shared')).toMatchObject({ status: 'finished' });
  expect(services.task('shared').messages.at(-1)?.content).toBe('Expired');
});
